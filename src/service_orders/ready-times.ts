import type { AppDatabase } from '../core/database/database.ts';
import { groupBy } from '../core/group-by.ts';
import type { ServiceOrder } from './order-records.ts';

export interface ReadyTime {
  from: string;
  /** Null while it still stands there. */
  until: string | null;
}

/** An order's status became another one, or its vehicle came to another outlet. */
interface Step {
  orderId: string;
  at: string;
  status: string | null;
  fromId: string | null;
  toId: string | null;
}

/** When the vehicles of orders stood ready at an outlet, by what their histories tell, by the orders' ids. */
export function readyTimesAt(
  database: AppDatabase,
  locationId: string,
  orders: readonly Pick<ServiceOrder, 'id' | 'location_id' | 'status' | 'ready_at'>[],
): Map<string, ReadyTime[]> {
  const steps = groupBy(
    database.selectAll<Step>(
      `SELECT order_id AS orderId, at, status, NULL AS fromId, NULL AS toId FROM service_order_events
       WHERE status IS NOT NULL AND order_id IN (SELECT value FROM json_each(?1))
       UNION ALL SELECT order_id, received_at, NULL, from_location_id, to_location_id FROM service_order_transfers
       WHERE received_at IS NOT NULL AND order_id IN (SELECT value FROM json_each(?1)) ORDER BY at`,
      [JSON.stringify(orders.map(({ id }) => id))],
    ),
    ({ orderId }) => orderId,
  );
  return new Map(
    orders.map(({ id, location_id, status, ready_at }) => {
      const isHere = (location_id ?? locationId) === locationId;
      const { times, since } = timesOf(steps.get(id) ?? [], locationId, isHere);
      // How it stands now the order itself says, whatever clocks have written into its history.
      if (isHere && status === 'READY') times.push({ from: since ?? ready_at ?? '', until: null });
      return [id, times];
    }),
  );
}

/** Each time at which orders became ready, wherever that was, by their ids. */
export const timesOfBecomingReady = (database: AppDatabase, orderIds: readonly string[]) =>
  groupBy(
    database.selectAll<{ id: string; at: string }>(
      `SELECT order_id AS id, at FROM service_order_events
       WHERE status = 'READY' AND order_id IN (SELECT value FROM json_each(?)) ORDER BY at`,
      [JSON.stringify(orderIds)],
    ),
    ({ id }) => id,
  );

function timesOf(steps: readonly Step[], locationId: string, isHere: boolean) {
  const firstMove = steps.find(({ toId }) => toId !== null);
  let outletId = firstMove ? firstMove.fromId : isHere && locationId;
  let isReady = false;
  let since: string | null = null;
  const times: ReadyTime[] = [];
  for (const { at, status, toId } of steps) {
    if (toId !== null) outletId = toId;
    else isReady = status === 'READY';
    if (isReady && outletId === locationId) since ??= at;
    else if (since !== null) {
      times.push({ from: since, until: at });
      since = null;
    }
  }
  return { times, since };
}
