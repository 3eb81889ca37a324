import { hasPermission } from '../core/access.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { notFoundError } from '../core/errors.ts';
import { isClosed } from '../core/order-statuses.ts';
import { findLocation } from '../core/outlets.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { ServiceOrderPaymentState } from './bill/payment-state.ts';
import { serviceOrderPaymentState } from './bill/read-payment-state.ts';
import { getVisibleOrder, otherBranchNotice, pendingOrderTransfer } from './order-guards.ts';
import { type ServiceOrderListItem, selectListItems } from './order-list.ts';
import { type OrderLine, type ServiceOrder, serviceOrderLines } from './order-records.ts';
import { waysToEndTransfer } from './order-transfers.ts';

/** Everything that is known about one order. */
export interface ServiceOrderDetail {
  order: ServiceOrder;
  /** As lists show it. */
  summary: ServiceOrderListItem;
  customerAddress: string | null;
  assigneeName: string | null;
  payment: ServiceOrderPaymentState;
  lines: OrderLine[];
  /** The newest first. */
  events: OrderEventView[];
  pickupSale: OrderSale | null;
  prepaidSale: OrderSale | null;
  /** Why nothing of it can be changed at this outlet. */
  otherBranchNotice: string | null;
  pendingTransfer: {
    id: string;
    reason: string;
    target: string;
    canAccept: boolean;
    canCancel: boolean;
  } | null;
}

export interface OrderEventView {
  id: string;
  at: string;
  status: string | null;
  note: string | null;
  channel: string | null;
  userName: string | null;
}

export interface OrderSale {
  id: string;
  number: string;
  grandTotal: number;
  isVoided: boolean;
  /** The customer hasn't paid all of it yet. */
  hasDebt: boolean;
}

export function getServiceOrderDetail(context: RequestContext, orderId: string): ServiceOrderDetail {
  const { database } = context;
  const order = getVisibleOrder(context, orderId);
  const [summary] = selectListItems(context, 'o.id = ?', [orderId]);
  const people = database.selectOne<Pick<ServiceOrderDetail, 'customerAddress' | 'assigneeName'>>(
    `SELECT iif(? OR coalesce(c.address, '') = '', c.address, '•••') AS customerAddress, u.name AS assigneeName
     FROM customers c LEFT JOIN users u ON u.id = ? WHERE c.id = ?`,
    [hasPermission(context, 'customers.contact'), order.assignee_user_id, order.customer_id],
  );
  if (!summary || !people) throw notFoundError('Order layanan');
  // One that its customer fetched goes nowhere.
  const transfer = isClosed(order.status) ? null : pendingOrderTransfer(database, orderId);
  return {
    order,
    summary,
    ...people,
    payment: serviceOrderPaymentState(context, order),
    lines: serviceOrderLines(database, orderId),
    events: orderEvents(context, orderId),
    pickupSale: findOrderSale(database, order.sale_id),
    prepaidSale: findOrderSale(database, order.prepaid_sale_id),
    otherBranchNotice: otherBranchNotice(database, order.location_id),
    pendingTransfer: transfer && {
      id: transfer.id,
      reason: transfer.reason,
      target: findLocation(database, transfer.to_location_id)?.name ?? '-',
      ...waysToEndTransfer(context, transfer),
    },
  };
}

function orderEvents(context: RequestContext, orderId: string): OrderEventView[] {
  const events = context.database.selectAll<OrderEventView>(
    `SELECT e.id, e.at, e.status, e.note, e.channel, u.name AS userName
     FROM service_order_events e LEFT JOIN users u ON u.id = e.user_id WHERE e.order_id = ? ORDER BY e.at DESC, e.rowid DESC`,
    [orderId],
  );
  const seesPrices = hasPermission(context, 'sales.checkout');
  const seesPhones = seesPrices && hasPermission(context, 'customers.contact');
  return events.map(({ note, ...event }) => {
    const told = event.channel === 'WHATSAPP' && !seesPhones ? note && withoutPhone(note) : note;
    return { ...event, note: seesPrices ? told : told && withoutAmounts(told) };
  });
}

const withoutAmounts = (note: string): string => note.replace(/Rp ?\d[\d.]*/g, 'Rp•••');

/** What was sent to a customer ends with "ke" and the phone number, as somebody once typed it. */
const withoutPhone = (note: string): string => note.replace(/^(.* ke ).*$/s, '$1•••');

const findOrderSale = (database: AppDatabase, saleId: string | null): OrderSale | null =>
  database.selectOne(
    `SELECT id, number, grand_total AS grandTotal, status = 'VOIDED' AS isVoided, due_amount > 0 AS hasDebt
     FROM sales WHERE id = ?`,
    [saleId],
  );
