import type { AppDatabase } from '../core/database/database.ts';
import { hasRow, insertRow } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { formatQtyMilli, formatRupiah } from '../core/formats.ts';
import { stableTextId } from '../core/ids.ts';
import { nowIso } from '../core/time.ts';
import { latestApprovalsByLine, serviceOrderApprovals, withdrawApprovals } from './line-approvals.ts';
import type { OrderLine } from './order-records.ts';
import { openStatuses, statusesSql } from './order-statuses.ts';

/**
 * While a customer says yes to one price, another phone may just be writing a higher one, or more of it: who agreed to
 * less is asked again. Half of a line that two mechanics share costs no more than the whole. An answer that names no
 * price, of an earlier version, holds.
 */
export function withdrawOutdatedYes(database: AppDatabase): void {
  const dearer = database.selectAll<DearerLine>(
    `SELECT l.*, a.id AS approvalId, a.unit_price AS agreedPrice, a.qty_milli AS agreedQtyMilli
     FROM service_orders o JOIN service_order_lines l ON l.order_id = o.id
     JOIN service_order_approvals a ON a.order_id = o.id AND a.line_id = l.id
     WHERE o.status IN ${statusesSql(openStatuses)} AND a.decision = 'APPROVED' AND a.deleted_at IS NULL
       AND (l.unit_price > a.unit_price OR l.qty_milli > a.qty_milli)`,
  );
  if (dearer.length === 0) return;
  runInTransaction(database, () => {
    for (const line of dearer) {
      const latest = latestApprovalsByLine(serviceOrderApprovals(database, line.order_id)).get(line.id);
      if (latest?.id === line.approvalId) askAgain(database, line);
    }
  });
}

interface DearerLine extends OrderLine {
  approvalId: string;
  agreedPrice: number;
  agreedQtyMilli: number;
}

function askAgain(database: AppDatabase, line: DearerLine): void {
  const at = nowIso();
  withdrawApprovals(database, line.id, at);
  // Each phone finds the same: the history tells it once.
  const id = stableTextId(`ask-again|${line.approvalId}`);
  if (hasRow(database, 'service_order_events', id)) return;
  const { order_id, description, unit_price, qty_milli, agreedPrice, agreedQtyMilli } = line;
  const isOne = qty_milli === 1000 && agreedQtyMilli === 1000;
  const priceText = (price: number, quantity: number) =>
    `${isOne ? '' : `${formatQtyMilli(quantity)} × `}${formatRupiah(price)}`;
  const change = `disetujui ${priceText(agreedPrice, agreedQtyMilli)}, sekarang ${priceText(unit_price, qty_milli)}`;
  insertRow(database, 'service_order_events', { id, order_id, at, note: `Tanyakan lagi: "${description}" ${change}` });
}
