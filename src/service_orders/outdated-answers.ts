import type { AppDatabase } from '../core/database/database.ts';
import { hasRow, insertRow } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { formatQtyMilli, formatRupiah } from '../core/formats.ts';
import { stableTextId } from '../core/ids.ts';
import { openStatuses, statusesSql } from '../core/order-statuses.ts';
import { nowIso } from '../core/time.ts';
import { resolveMergedCustomer } from '../customers/merged-customers.ts';
import { latestApprovalsByLine, serviceOrderApprovals, withdrawApprovals } from './line-approvals.ts';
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
      const latest = latestApprovalsByLine(serviceOrderApprovals(database, line.order_id)).get(line.id);
      if (why !== null && latest?.id === line.answerId) askAgain(database, line, why);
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
