import { walkInCustomer } from '../core/config/walk-in-customer.ts';
import { hasRow, insertRow } from '../core/database/rows.ts';
import { uuidV7 } from '../core/ids.ts';
import { currentLocationId } from '../core/location.ts';
import type { RowChange } from '../core/schema/contract.ts';
import { nowIso } from '../core/time.ts';
import type { PickupRequest } from '../service_orders/pickup/pick-up-order.ts';
import { addCustomer } from './test-customers.ts';
import type { TestStore } from './test-store.ts';

type OrderChange = RowChange<'service_orders'> & { details?: Record<string, unknown> };

/**
 * Adds an order as one that came from another device: nothing is checked, and nothing else happens. Without a change it
 * is a motorcycle that has just come in, of somebody who gave no name.
 */
export function addOrder(store: TestStore, { details = {}, ...change }: OrderChange = {}): string {
  const { database } = store;
  const id = uuidV7();
  const now = nowIso();
  if (!change.customer_id && !hasRow(database, 'customers', walkInCustomer.id)) {
    addCustomer(store, walkInCustomer.name, { id: walkInCustomer.id });
  }
  const { count } = database.selectOne('SELECT count(*) AS count FROM service_orders') as { count: number };
  insertRow(database, 'service_orders', {
    id,
    number: `WO-${count + 1}`,
    kind: 'WORKSHOP',
    customer_id: walkInCustomer.id,
    location_id: currentLocationId(database),
    received_at: now,
    details_json: JSON.stringify({ plate: 'B 1234 XYZ', vehicleType: 'MOTOR', complaint: 'Mesin kasar', ...details }),
    created_at: now,
    updated_at: now,
    ...change,
  });
  return id;
}

/** Adds a line and gives its id. Without a variant it is work that somebody wrote down. */
export function addOrderLine(
  { database }: TestStore,
  orderId: string,
  change: RowChange<'service_order_lines'> = {},
): string {
  const id = uuidV7();
  const now = nowIso();
  insertRow(database, 'service_order_lines', {
    id,
    order_id: orderId,
    description: 'Servis ringan',
    unit_price: 50_000,
    created_at: now,
    updated_at: now,
    ...change,
  });
  return id;
}

/** What the customer said about a line, without any check. */
export function addLineApproval(
  { database }: TestStore,
  lineId: string,
  decision: 'APPROVED' | 'DECLINED',
  change: RowChange<'service_order_approvals'> = {},
): void {
  const now = nowIso();
  const line = database.selectOne<{ order_id: string }>('SELECT order_id FROM service_order_lines WHERE id = ?', [
    lineId,
  ]);
  insertRow(database, 'service_order_approvals', {
    id: uuidV7(),
    order_id: String(line?.order_id),
    line_id: lineId,
    decision,
    channel: 'IN_STORE',
    at: now,
    created_at: now,
    updated_at: now,
    ...change,
  });
}

/** Whatever came after the order was ready is done, too. */
export async function finishNewWork({ call }: TestStore, orderId: string): Promise<void> {
  const work = await call.serviceOrders.loadNewWork(orderId);
  await call.serviceOrders.noteWorkDone(
    orderId,
    work.map(({ id }) => id),
  );
}

/** What is due is paid in cash, unless the change says otherwise. */
export const pickup = (amount: number, change: Partial<PickupRequest> = {}): PickupRequest => ({
  payments: [{ method: 'CASH', amount }],
  allowPayLater: false,
  discount: null,
  useQuota: true,
  excessMethod: 'CASH',
  idempotencyKey: uuidV7(),
  supervisorCredentials: null,
  ...change,
});
