import { hasPermission } from '../core/access.ts';
import { isWalkInCustomer } from '../core/config/walk-in-customer.ts';
import { isInEstimate } from '../core/order-statuses.ts';
import type { RequestContext } from '../core/request-context.ts';
import { billableServiceOrderLines } from '../service_orders/bill/billable-lines.ts';
import { quoteEstimate } from '../service_orders/bill/estimate-bill.ts';
import { getServiceOrderDetail } from '../service_orders/order-detail.ts';
import { type CustomerPage, customerPage } from './order-road.ts';
import { queuePosition } from './queue.ts';

/** What the front desk tells the customer while the vehicle is taken away. */
export interface IntakeDone {
  number: string;
  plate: string;
  queueNo: string | null;
  /** Who comes before; null where nobody waits. */
  ahead: number | null;
  state: string;
  /** Null for those who take no money. */
  estimate: number | null;
  deposit: number;
  /** Where the work order can be sent. */
  phone: string | null;
  customerPage: CustomerPage | null;
}

export function loadIntakeDone(context: RequestContext, orderId: string): IntakeDone {
  const { database } = context;
  const { order, summary, lines } = getServiceOrderDetail(context, orderId);
  const { number, status, customerId, customerPhone, details } = summary;
  const hasPhone = hasPermission(context, 'customers.contact') && !isWalkInCustomer(customerId);
  const mayTakeMoney = hasPermission(context, 'sales.checkout');
  const estimate = quoteEstimate(context, order, lines, billableServiceOrderLines(database, order).summary);
  return {
    number,
    plate: details.plate,
    queueNo: details.queueNo,
    ahead: details.queueNo === null ? null : queuePosition(database, orderId),
    state: stateText(status, lines.length > 0),
    estimate: mayTakeMoney ? (estimate?.grandTotal ?? null) : null,
    deposit: mayTakeMoney ? order.deposit_amount : 0,
    phone: hasPhone ? customerPhone : null,
    customerPage: customerPage(context, order),
  };
}

function stateText(status: string, hasLines: boolean): string {
  if (!isInEstimate(status)) return 'Estimasi disetujui — siap dikerjakan';
  return hasLines ? 'Menunggu persetujuan pelanggan' : 'Estimasi belum diisi';
}
