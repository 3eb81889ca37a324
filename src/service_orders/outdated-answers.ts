import type { AppDatabase } from '../core/database/database.ts';
import { hasRow, insertRow } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { formatQtyMilli, formatRupiah } from '../core/formats.ts';
import { stableTextId } from '../core/ids.ts';
import { openStatuses, statusesSql } from '../core/order-statuses.ts';
import { nowIso } from '../core/time.ts';
import { resolveMergedCustomer } from '../customers/merged-customers.ts';
import { type LineApproval, latestApprovalsByLine, standingAnswers, withdrawApprovals } from './line-approvals.ts';
import type { OrderLine } from './order-records.ts';

/**
 * Asks again what was answered about something else. While a customer says yes to one price, another phone may just be
 * writing a higher one, or more of it. And who answered on the order's page may not be the customer whose order it turns
 * out to be. Half of a line that two mechanics share costs no more than the whole; an answer of an earlier version, which
 * names neither price nor customer, holds.
 */
export function withdrawOutdatedAnswers(database: AppDatabase, orderId: string | null = null): void {
  const answered = database.selectAll<AnsweredLine>(
    `SELECT l.*, a.id AS answerId, a.unit_price AS toldPrice, a.qty_milli AS toldQtyMilli, a.customer_id AS answeredBy,
       o.customer_id AS customerId
     FROM service_orders o JOIN service_order_lines l ON l.order_id = o.id
     JOIN service_order_approvals a ON a.order_id = o.id AND a.line_id = l.id
     WHERE o.status IN ${statusesSql(openStatuses)} AND (?1 IS NULL OR o.id = ?1) AND a.deleted_at IS NULL
       AND (a.customer_id <> o.customer_id
         OR a.decision = 'APPROVED' AND (l.unit_price > a.unit_price OR l.qty_milli > a.qty_milli))`,
    [orderId],
  );
  if (answered.length === 0) return;
  runInTransaction(database, () => {
    for (const line of answered) {
      const why = whyOutdated(database, line);
      const latest = latestApprovalsByLine(standingAnswers(database, line.order_id)).get(line.id);
      if (why !== null && latest?.id === line.answerId) askAgain(database, line, why);
    }
  });
}

/**
 * What customers say about a line holds for both halves of it, also where another phone was just sharing it between two
 * mechanics. Halves are alike, and together as much as was asked about: whatever else is added is a question of its own.
 */
export function answerForHalves(database: AppDatabase): void {
  const isAlike = (one: string) =>
    `${one}.order_id = l.order_id AND ${one}.variant_id IS l.variant_id AND ${one}.description = l.description
       AND ${one}.unit_price = l.unit_price`;
  const answers = database.selectAll<LineApproval & { halfId: string }>(
    `SELECT a.*, half.id AS halfId
     FROM service_orders o JOIN service_order_approvals a ON a.order_id = o.id
     JOIN service_order_lines l ON l.id = a.line_id AND l.qty_milli < a.qty_milli AND l.unit_price = a.unit_price
     JOIN service_order_lines half ON ${isAlike('half')}
     WHERE o.status IN ${statusesSql(openStatuses)} AND a.deleted_at IS NULL
       AND NOT EXISTS (SELECT 1 FROM service_order_approvals WHERE order_id = o.id AND line_id = half.id)
       AND a.qty_milli = (SELECT sum(part.qty_milli) FROM service_order_lines part WHERE ${isAlike('part')})`,
  );
  if (answers.length === 0) return;
  runInTransaction(database, () => {
    for (const { halfId, ...answer } of answers) {
      // Each phone finds the same.
      const id = stableTextId(`half-answer|${answer.id}|${halfId}`);
      if (!hasRow(database, 'service_order_approvals', id)) {
        insertRow(database, 'service_order_approvals', { ...answer, id, line_id: halfId });
      }
    }
  });
}

interface AnsweredLine extends OrderLine {
  answerId: string;
  toldPrice: number | null;
  toldQtyMilli: number | null;
  answeredBy: string | null;
  customerId: string;
}

function whyOutdated(database: AppDatabase, line: AnsweredLine): string | null {
  const { unit_price, qty_milli, toldPrice, toldQtyMilli, answeredBy, customerId } = line;
  const isOthers =
    answeredBy !== null && resolveMergedCustomer(database, answeredBy) !== resolveMergedCustomer(database, customerId);
  if (isOthers) return 'dijawab pelanggan sebelumnya';
  if (toldPrice === null || toldQtyMilli === null || (unit_price <= toldPrice && qty_milli <= toldQtyMilli))
    return null;
  const isOne = qty_milli === 1000 && toldQtyMilli === 1000;
  const priceText = (price: number, quantity: number) =>
    `${isOne ? '' : `${formatQtyMilli(quantity)} × `}${formatRupiah(price)}`;
  return `disetujui ${priceText(toldPrice, toldQtyMilli)}, sekarang ${priceText(unit_price, qty_milli)}`;
}

function askAgain(database: AppDatabase, { id: lineId, order_id, description, answerId }: AnsweredLine, why: string) {
  const at = nowIso();
  withdrawApprovals(database, lineId, at);
  // Each phone finds the same: the history tells it once.
  const id = stableTextId(`ask-again|${answerId}`);
  if (hasRow(database, 'service_order_events', id)) return;
  insertRow(database, 'service_order_events', { id, order_id, at, note: `Tanyakan lagi: "${description}" ${why}` });
}
