import { writeAuditLog } from '../core/audit.ts';
import { isWalkInCustomer } from '../core/config/walk-in-customer.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import type { RequestContext } from '../core/request-context.ts';
import { trimOrNull } from '../core/texts.ts';
import { nowIso } from '../core/time.ts';
import { getLiveCustomer, requireNotWalkIn } from '../customers/customer-view.ts';
import { resolveMergedCustomer } from '../customers/merged-customers.ts';
import { addCustomerCredit, creditLeftOf } from '../customers/store-credit.ts';
import { dropUnsentMessages } from '../sync/outgoing-messages.ts';
import { watchDeposit } from './misplaced-deposits.ts';
import { isChangeableOrder, requireCashierRight, requireChangeableOrder } from './order-guards.ts';
import { orderCreditId } from './order-money.ts';
import { addServiceOrderEvent, getServiceOrderRow, ordersOfVehicle, type ServiceOrder } from './order-records.ts';
import { withdrawOutdatedAnswers } from './outdated-answers.ts';
import { markUntold } from './ready-notice.ts';
import { changeVehicle } from './vehicles/change-vehicle.ts';
import { findVehicleRow, type Vehicle } from './vehicles/vehicle-records.ts';
import { workshopDetails } from './workshop-details.ts';

/** Gives an order to the customer whose it is, with what was paid for it. Many begin without a name. */
export function changeOrderCustomer(context: RequestContext, orderId: string, customerId: string): void {
  const { database, session } = context;
  requireCashierRight(context, 'Mengganti pelanggan order');
  requireNotWalkIn(customerId);
  runInTransaction(database, () => {
    const order = getServiceOrderRow(database, orderId);
    requireChangeableOrder(context, order);
    const customer = getLiveCustomer(database, resolveMergedCustomer(database, customerId));
    if (customer.id === order.customer_id) return;
    const now = nowIso();
    moveDeposit(context, order, customer.id, now);
    updateWhere(database, 'service_orders', { customer_id: customer.id }, 'id = ?', [orderId]);
    dropUnsentMessages(database, orderId);
    // Nobody has heard yet that it can be fetched, or somebody else has.
    if (order.status === 'READY') markUntold(database, order, trimOrNull(customer.phone) !== null);
    const vehicle = findVehicleRow(database, workshopDetails(order).vehicleId ?? '');
    if (vehicle && isOwnerOf(database, vehicle, order)) changeVehicle(context, vehicle.id, { customerId: customer.id });
    addServiceOrderEvent(context, orderId, { at: now, note: `Pelanggan: ${customer.name}` });
    withdrawOutdatedAnswers(database, orderId);
    watchDeposit(database, orderId);
    writeAuditLog(database, session.userId, 'UPDATE', 'service_orders', {
      entityId: orderId,
      before: { customerId: order.customer_id },
      after: { customerId: customer.id },
    });
  });
}

/** Whose the order was owned the vehicle by this visit alone. For a later one somebody else may pay. */
function isOwnerOf(database: AppDatabase, { id, customer_id }: Vehicle, order: ServiceOrder): boolean {
  if (customer_id === null) return true;
  const isOnlyVisit = ordersOfVehicle(database, id).every((visit) => visit.id === order.id);
  return isOnlyVisit && customer_id === resolveMergedCustomer(database, order.customer_id);
}

/** It lies in the balance of whoever the order belonged to. */
function moveDeposit(context: RequestContext, order: ServiceOrder, customerId: string, at: string): void {
  const { database } = context;
  const { id: refId, number, customer_id: formerId, deposit_amount } = order;
  const amount = creditLeftOf(database, formerId, deposit_amount);
  if (amount < 1) return;
  const entry = { kind: 'ADJUST', refType: 'service_order', refId, note: `DP ${number} ganti pelanggan`, at } as const;
  // Two phones may name the same customer: the money moves once.
  const idOf = (owner: string) => orderCreditId(database, refId, `order-customer|${refId}|${owner}`);
  const [taken, given] = [idOf(formerId), idOf(customerId)];
  addCustomerCredit(context, { ...entry, id: taken, customerId: formerId, amount: -amount });
  addCustomerCredit(context, { ...entry, id: given, customerId, amount });
}

/** Orders of a vehicle that nobody has put a name to, and that its owner may have brought. */
export const namelessOrders = (context: RequestContext, vehicleId: string): Pick<ServiceOrder, 'id' | 'number'>[] =>
  ordersOfVehicle(context.database, vehicleId)
    .filter((order) => isWalkInCustomer(order.customer_id) && isChangeableOrder(context, order))
    .map(({ id, number }) => ({ id, number }));
