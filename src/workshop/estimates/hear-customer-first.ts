import { AppError } from '../../core/errors.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { answerSummary, serviceOrderApprovals } from '../../service_orders/line-approvals.ts';
import { underClaims } from '../../sync/claims.ts';

/**
 * For operations that answer an estimate in a customer's name. They may have answered on the order's page a moment before:
 * that stands, and whoever is at the counter reads it before anything else is decided.
 */
export const hearCustomerFirst =
  <Args extends unknown[]>(answer: (context: RequestContext, orderId: string, ...args: Args) => void) =>
  (context: RequestContext, orderId: string, ...args: Args): Promise<void> => {
    const { database, services } = context;
    const known = new Set(serviceOrderApprovals(database, orderId).map(({ id }) => id));
    const refusal = (device: string) =>
      `Jawaban pelanggan sedang dicatat di perangkat ${device}. Coba lagi beberapa detik lagi.`;
    return underClaims(services, [{ key: `answer:${orderId}`, refusal }], () => {
      const news = serviceOrderApprovals(database, orderId).filter(({ id }) => !known.has(id));
      if (news.length > 0) {
        throw new AppError(
          'ANSWERED_MEANWHILE',
          `${answerSummary(news)}. Baru saja masuk: periksa dulu, lalu lanjutkan.`,
        );
      }
      answer(context, orderId, ...args);
    });
  };
