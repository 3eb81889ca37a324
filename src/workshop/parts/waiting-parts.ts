import type { AppDatabase, SqlValue } from '../../core/database/database.ts';
import { hasTable } from '../../core/database/rows.ts';
import { isNotClosedSql } from '../../core/order-statuses.ts';
import { keptLines } from '../../service_orders/kept-lines.ts';
import { isDeclinedSql } from '../../service_orders/line-approvals.ts';
import type { OrderLine } from '../../service_orders/order-records.ts';

/** A part that was ordered for a customer. */
export interface WaitingPart extends OrderLine {
  orderNumber: string;
  plate: string | null;
  supplierName: string | null;
  /** The vehicle is gone, and its owner has to come again. */
  isFetched: boolean;
}

/**
 * Those of the lines "l" of orders "o" that match, who has waited longest first. What a customer has declined, or got the
 * money back for, needn't come any more. Who has fetched the vehicle waits for what was said to be still owed.
 */
export const waitingParts = (database: AppDatabase, condition = 'true', params: SqlValue[] = []): WaitingPart[] =>
  orderedParts(
    database,
    `l.special_order = 1 AND l.part_arrived_at IS NULL
       AND (o.${isNotClosedSql} OR (o.status = 'PICKED_UP' AND l.part_owed = 1)) AND ${condition}`,
    params,
  );

/** What the customers of these orders have paid for, and taken their vehicles home without. */
export const owedParts = (database: AppDatabase, orderIds: readonly string[]): WaitingPart[] =>
  waitingParts(
    database,
    "l.part_owed = 1 AND +o.status = 'PICKED_UP' AND l.order_id IN (SELECT value FROM json_each(?))",
    [JSON.stringify(orderIds)],
  );

/** Whether one of them has paid for a part that is still to come. */
export const isOwedParts = (database: AppDatabase, customerIds: readonly string[]): boolean =>
  hasTable(database, 'service_order_approvals') &&
  waitingParts(database, "o.status = 'PICKED_UP' AND o.customer_id IN (SELECT value FROM json_each(?))", [
    JSON.stringify(customerIds),
  ]).length > 0;

/** The same of what came after the vehicle was fetched without it, as long as nobody has told the customer. */
export const untoldParts = (database: AppDatabase, condition = 'true', params: SqlValue[] = []): WaitingPart[] =>
  orderedParts(
    database,
    `l.part_owed = 1 AND l.part_untold = 1 AND l.part_arrived_at IS NOT NULL AND +o.status = 'PICKED_UP' AND ${condition}`,
    params,
  );

function orderedParts(database: AppDatabase, condition: string, params: SqlValue[]): WaitingPart[] {
  const lines = database.selectAll<WaitingPart>(
    `SELECT l.*, o.number AS orderNumber, json_extract(o.details_json, '$.plate') AS plate, s.name AS supplierName,
       o.status = 'PICKED_UP' AS isFetched
     FROM service_order_lines l JOIN service_orders o ON o.id = l.order_id LEFT JOIN suppliers s ON s.id = l.supplier_id
     WHERE ${condition} AND NOT ${isDeclinedSql}
     ORDER BY o.received_at, l.created_at, l.id`,
    params,
  );
  return keptLines(database, lines);
}
