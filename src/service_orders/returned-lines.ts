import { updateWhere } from '../core/database/rows.ts';
import type { RequestContext } from '../core/request-context.ts';
import { getSale } from '../sales/stored-sale.ts';
import { billableServiceOrderLines } from './bill/billable-lines.ts';
import { serviceOrderPaymentState } from './bill/read-payment-state.ts';
import { keepToldBill, toldBill } from './bill/told-bill.ts';
import { keptLines } from './kept-lines.ts';
import { allAnswers } from './line-approvals.ts';
import { type ServiceOrder, serviceOrderLines } from './order-records.ts';

/** For lines whose money went back. */
export const noWarranty = { warranty_until_date: null, warranty_until_km: null };

/** Who got the money back for a line has no warranty on it any more, and reads on the order's page what was left to pay. */
export function followReturn(context: RequestContext, order: ServiceOrder, saleId: string): void {
  const { database } = context;
  const { lines } = billableServiceOrderLines(database, order);
  const kept = keptLines(database, lines);
  for (const { id } of lines.filter((line) => !kept.includes(line))) {
    updateWhere(database, 'service_order_lines', noWarranty, 'id = ?', [id]);
  }
  const payment = serviceOrderPaymentState(context, order);
  const told = toldBill(order, serviceOrderLines(database, order.id), allAnswers(database, [order.id]));
  keepToldBill(database, order.id, {
    ...(told ?? payment),
    billedTotal: payment.billedTotal,
    returnedAmount: getSale(database, saleId).refunded_total,
    // What was paid beforehand, and what is owed, changes without the order.
    ...{ paidAmount: 0, dueAmount: 0, overpaidAmount: 0 },
  });
}
