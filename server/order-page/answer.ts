import { createHmac } from 'node:crypto';
import { uuidV7 } from '../../src/core/ids.ts';
import type { Row } from '../../src/core/schema/contract.ts';
import { nowIso } from '../../src/core/time.ts';
import { answerSummary } from '../../src/service_orders/line-approvals.ts';
import { workshopDetails } from '../../src/service_orders/order-details.ts';
import type { ServerContext } from '../context.ts';
import type { Queries } from '../database/database.ts';
import { tellOfAnswer } from '../push-messages/tell-devices.ts';
import { Refusal } from '../refusal.ts';
import { addRows } from '../sync/add-rows.ts';
import { lockLog } from '../sync/store-log.ts';
import { countTry, forgetTries } from './answer-tries.ts';
import { type FoundOrder, findOrder } from './find-order.ts';
import { shownEstimate } from './shown-estimate.ts';

/** What a customer has sent from the page of an order. */
export interface CustomerAnswer {
  /** The last four of the phone number. */
  digits: string;
  /** Of the estimate that the customer saw. */
  mark: string;
  /** The lines that may be done; the others are declined. */
  approved: readonly string[];
}

export interface Caller {
  address: string;
  browser: string | null;
}

/** Notes an answer as the counter would. A refusal says what the customer can do. */
export async function answerEstimate(
  server: ServerContext,
  trackCode: string,
  answer: CustomerAnswer,
  caller: Caller,
): Promise<void> {
  const { database, settings } = server;
  const found = await findOrder(database, trackCode);
  if (!found || shownEstimate(found).asked.length === 0) return;
  if (!found.isInTouch) {
    throw new Refusal(409, 'OUT_OF_TOUCH', 'Jawaban Anda belum sampai. Sampaikan langsung ke bengkel.');
  }
  await requireOwnPhone(database, found, answer.digits);
  const isNoted = await database.transaction(async (queries) => {
    await lockLog(queries, found.storeId);
    const current = await findOrder(queries, trackCode);
    if (!current) return false;
    const { asked, mark } = shownEstimate(current);
    // Sent twice, by a second tap, it finds nothing left to answer.
    if (asked.length === 0) return false;
    if (mark !== answer.mark) {
      throw new Refusal(
        409,
        'ESTIMATE_CHANGED',
        'Estimasi sudah berubah sejak halaman ini dibuka. Periksa lagi, lalu kirim jawaban Anda.',
      );
    }
    await noteAnswer(queries, current, answer, {
      mark,
      ip_hash: settings.secretKey && createHmac('sha256', settings.secretKey).update(caller.address).digest('hex'),
      user_agent: caller.browser?.slice(0, 300) ?? null,
    });
    return true;
  });
  if (isNoted) void tellOfAnswer(server, { storeId: found.storeId, orderId: found.order.id });
}

async function requireOwnPhone(
  database: ServerContext['database'],
  { storeId, order, customer }: FoundOrder,
  digits: string,
): Promise<void> {
  const triesLeft = await countTry(database, storeId, order.id);
  if (triesLeft === null) {
    throw new Refusal(
      429,
      'TOO_MANY_TRIES',
      'Terlalu banyak percobaan. Coba lagi satu jam lagi, atau hubungi bengkel.',
    );
  }
  const own = lastDigits(customer?.phone);
  if (own === null || digits.replace(/\D/g, '') !== own) {
    const left = triesLeft > 0 ? `Sisa ${triesLeft} percobaan.` : 'Coba lagi satu jam lagi, atau hubungi bengkel.';
    throw new Refusal(403, 'WRONG_DIGITS', `4 angka itu tidak cocok dengan nomor HP Anda di bengkel. ${left}`);
  }
  await forgetTries(database, storeId, order.id);
}

/** Null where the shop knows no number to ask for. */
export const lastDigits = (phone: string | null | undefined): string | null =>
  /\d{4}$/.exec((phone ?? '').replace(/\D/g, ''))?.[0] ?? null;

async function noteAnswer(
  queries: Queries,
  found: FoundOrder,
  { approved }: CustomerAnswer,
  { mark, ...origin }: { mark: string; ip_hash: string | null; user_agent: string | null },
): Promise<void> {
  const { storeId, order, customer } = found;
  const { asked } = shownEstimate(found);
  const at = nowIso();
  const approvals = asked.map(
    ({ id, unit_price, qty_milli }): Row<'service_order_approvals'> => ({
      id: uuidV7(),
      order_id: order.id,
      line_id: id,
      decision: approved.includes(id) ? 'APPROVED' : 'DECLINED',
      channel: 'LINK',
      estimate_rev: workshopDetails(order).estimateRev,
      decided_by_user_id: null,
      customer_name: customer?.name ?? null,
      reason: null,
      ...origin,
      at,
      created_at: at,
      updated_at: at,
      deleted_at: null,
      version: 1,
      subject: null,
      text_hash: mark,
      unit_price,
      qty_milli,
    }),
  );
  const event: Row<'service_order_events'> = {
    id: uuidV7(),
    order_id: order.id,
    at,
    status: null,
    note: answerSummary(approvals),
    channel: null,
    user_id: null,
  };
  await addRows(queries, storeId, [
    ...approvals.map((data) => ({ table: 'service_order_approvals', data })),
    { table: 'service_order_events', data: event },
  ]);
}
