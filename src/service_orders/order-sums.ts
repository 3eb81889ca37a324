import { estimateStatuses, statusesSql } from '../core/order-statuses.ts';
import { columnSums } from '../sync/stored-sums.ts';

const isPaidBy = (column: string, status: string): string =>
  `EXISTS (SELECT 1 FROM sales WHERE id = service_orders.${column} AND status = '${status}')`;

/**
 * What was handed over has left the workshop, though a phone that hasn't heard has changed the order since. Where nothing
 * was left to be paid at the pickup, there is no sale that says so.
 */
const isGone = `(${isPaidBy('sale_id', 'COMPLETED')} OR status <> 'CANCELLED' AND picked_up_at IS NOT NULL
  AND sale_id IS NULL AND NOT ${isPaidBy('prepaid_sale_id', 'VOIDED')})`;
/** Only what left: whoever hears late that the payment was voided must not undo what was done with the order since. */
const isReturned = `status = 'PICKED_UP' AND (${isPaidBy('sale_id', 'VOIDED')} OR ${isPaidBy('prepaid_sale_id', 'VOIDED')})`;

/** Its sale comes with the next rows, and then it is gone. */
const isAwaited = 'sale_id IS NOT NULL AND sale_id NOT IN (SELECT id FROM sales WHERE id = sale_id)';

/** What an order keeps of its lines, of its deposits, and of the sales that paid for it. */
export const orderSums = columnSums(
  'service_orders',
  {
    estimate_total: `iif(status IN ${statusesSql(estimateStatuses)}, (
      SELECT coalesce(sum(CAST(round(unit_price * qty_milli / 1000.0) AS INTEGER)), 0)
      FROM service_order_lines WHERE order_id = service_orders.id), estimate_total)`,
    deposit_amount: `(SELECT coalesce(sum(amount), 0) FROM customer_credits
      WHERE ref_type = 'service_order' AND ref_id = service_orders.id)`,
    status: `CASE WHEN ${isGone} THEN 'PICKED_UP' WHEN ${isReturned} THEN 'READY' ELSE status END`,
    picked_up_at: `iif(NOT ${isGone} AND (${isReturned} OR status <> 'PICKED_UP' AND NOT (${isAwaited})), NULL, picked_up_at)`,
    sale_id: `iif(${isPaidBy('sale_id', 'VOIDED')}, NULL, sale_id)`,
    prepaid_sale_id: `iif(${isPaidBy('prepaid_sale_id', 'VOIDED')}, NULL, prepaid_sale_id)`,
    paid_full_at: `iif(${isPaidBy('prepaid_sale_id', 'VOIDED')}, NULL, paid_full_at)`,
  },
  {
    service_order_lines: ['order_id'],
    customer_credits: ["iif(ref_type = 'service_order', ref_id, NULL)"],
    sales: [
      '(SELECT id FROM service_orders WHERE sale_id = sales.id)',
      '(SELECT id FROM service_orders WHERE prepaid_sale_id = sales.id)',
    ],
  },
);
