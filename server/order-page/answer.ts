import { createHmac } from 'node:crypto';
import { uuidV7 } from '../../src/core/ids.ts';
import type { Row } from '../../src/core/schema/contract.ts';
import { nowIso } from '../../src/core/time.ts';
import { answerSummary, latestApprovalsByLine } from '../../src/service_orders/line-approvals.ts';
import { doneUnasked, yesToDone } from '../../src/service_orders/lines-to-ask.ts';
import { workshopDetails } from '../../src/service_orders/workshop-details.ts';
import type { ServerContext } from '../context.ts';
import type { Queries } from '../database/database.ts';
import { tellOfAnswer } from '../push-messages/tell-devices.ts';
import { Refusal } from '../refusal.ts';
import { addRows } from '../sync/add-rows.ts';
import { lockLog } from '../sync/store-log.ts';
import { countTry, forgetTries } from './answer-tries.ts';
import { type FoundOrder, findOrder } from './find-order.ts';
import { linesOfMark, markOf, shownEstimate, wholeWork } from './shown-estimate.ts';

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
  if (!found || isKnown(found, answer)) return;
  if (!found.isInTouch) {
    throw new Refusal(409, 'OUT_OF_TOUCH', 'Jawaban Anda belum sampai. Sampaikan langsung ke bengkel.');
  }
  await requireOwnPhone(database, found, answer.digits);
  const isNoted = await database.transaction(async (queries) => {
    await lockLog(queries, found.storeId);
    const current = await findOrder(queries, trackCode);
    if (!current || isKnown(current, answer)) return false;
    if (shownEstimate(current).mark !== answer.mark) {
      throw new Refusal(
        409,
        'ESTIMATE_CHANGED',
        'Estimasi sudah berubah sejak halaman ini dibuka. Periksa lagi, lalu kirim jawaban Anda.',
      );
    }
    await noteAnswer(queries, current, answer, {
      ip_hash: settings.secretKey && createHmac('sha256', settings.secretKey).update(caller.address).digest('hex'),
      user_agent: caller.browser?.slice(0, 300) ?? null,
    });
    return true;
  });
  if (isNoted) void tellOfAnswer(server, { storeId: found.storeId, orderId: found.order.id });
}

/**
 * Whether the shop knows this answer: a second tap says the same again, and so does who has told the counter. What somebody
 * else has answered otherwise stays, and whoever comes later must know.
 */
function isKnown(found: FoundOrder, { mark, approved }: CustomerAnswer): boolean {
  const latest = latestApprovalsByLine(found.approvals);
  const earlier = linesOfMark(found.lines, mark).map(({ id }) => {
    const decision = latest.get(id)?.decision;
    return decision && decision === (approved.includes(id) ? 'APPROVED' : 'DECLINED') ? 'same' : decision && 'other';
  });
  if (earlier.length > 0 && earlier.every((answer) => answer === 'same')) return true;
  if (earlier.includes('other') || shownEstimate(found).asked.length === 0) {
    throw new Refusal(
      409,
      'ANSWERED_BEFORE',
      'Jawaban Anda tidak dihitung, karena sudah ada jawaban lain atau order sudah ditutup. Untuk mengubahnya, telepon bengkel.',
    );
  }
  return false;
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
  origin: { ip_hash: string | null; user_agent: string | null },
): Promise<void> {
  const { storeId, order, customer } = found;
  const { asked } = shownEstimate(found);
  const at = nowIso();
  type Answer = Row<'service_order_approvals'>;
  const approvalOf = (line: (typeof asked)[number], answer: Pick<Answer, 'decision'> & Partial<Answer>) => ({
    id: uuidV7(),
    order_id: order.id,
    line_id: line.id,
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
    text_hash: markOf(line),
    unit_price: line.unit_price,
    qty_milli: line.qty_milli,
    customer_id: order.customer_id,
    ...answer,
  });
  const done = doneUnasked(order, found.lines, found.approvals).map((line) => approvalOf(line, yesToDone(line, at)));
  const said = wholeWork(asked).flatMap(({ id, halves }) => {
    const decision = approved.includes(id) ? 'APPROVED' : 'DECLINED';
    return halves.map((line) => approvalOf(line, { decision }));
  });
  const approvals = [...done, ...said];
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
