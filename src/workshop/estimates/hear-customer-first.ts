import type { AppDatabase } from '../../core/database/database.ts';
import { AppError } from '../../core/errors.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { answerSummary, standingAnswers } from '../../service_orders/line-approvals.ts';
import { serviceOrderLines } from '../../service_orders/order-records.ts';
import { underClaims } from '../../sync/claims.ts';

/**
 * For operations that answer an estimate in a customer's name. They may have answered on the order's page a moment before,
 * or a colleague has just added work that they know nothing of: whoever is at the counter reads it before anything is
 * decided.
 */
export const hearCustomerFirst =
  <Args extends unknown[], Result>(answer: (context: RequestContext, orderId: string, ...args: Args) => Result) =>
  (context: RequestContext, orderId: string, ...args: Args): Promise<Result> => {
    const { database, services } = context;
    const known = new Set(standingAnswers(database, orderId).map(({ id }) => id));
    const told = pricesOf(database, orderId);
    const refusal = (device: string) =>
      `Jawaban pelanggan sedang dicatat di perangkat ${device}. Coba lagi beberapa detik lagi.`;
    return underClaims(services, [{ key: `answer:${orderId}`, refusal }], () => {
      const news = standingAnswers(database, orderId).filter(({ id }) => !known.has(id));
      if (news.length > 0) {
        throw new AppError(
          'ANSWERED_MEANWHILE',
          `${answerSummary(news)}. Baru saja masuk: periksa dulu, lalu lanjutkan.`,
        );
      }
      if (pricesOf(database, orderId) !== told) {
        throw new AppError(
          'ESTIMATE_CHANGED',
          'Estimasi baru saja diubah di HP lain. Sampaikan dulu ke pelanggan, lalu lanjutkan.',
        );
      }
      return answer(context, orderId, ...args);
    });
  };

/** What a customer is asked to pay for: another price makes another text. */
const pricesOf = (database: AppDatabase, orderId: string): string =>
  JSON.stringify(
    serviceOrderLines(database, orderId)
      .filter(({ unit_price }) => unit_price > 0)
      .map(({ id, qty_milli, unit_price }) => [id, qty_milli, unit_price]),
  );
