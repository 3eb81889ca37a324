import type { AppDatabase } from '../core/database/database.ts';
import { ymdText } from '../core/dates.ts';
import { pad2 } from '../core/formats.ts';
import { currentLocationId } from '../core/location.ts';
import { nextCounterValue } from '../core/numbers.ts';
import { syncDeviceCode } from '../core/sync-settings.ts';
import { getServiceOrderRow } from '../service_orders/order-records.ts';
import { type OrderStatus, statusesSql } from '../service_orders/order-statuses.ts';

/** A short number for who waits; each outlet and each device begins anew every day. */
export function nextQueueNumber(database: AppDatabase): string {
  const day = ymdText(new Date());
  const number = pad2(nextCounterValue(database, `WOQ|${currentLocationId(database)}:${day}`));
  return [syncDeviceCode(database), number].filter(Boolean).join('-');
}

/** Work on these hasn't begun. */
const queuedStatuses: readonly OrderStatus[] = ['RECEIVED', 'ESTIMATE', 'APPROVED'];

/** How many vehicles of the outlet come before this one; null when it waits no more. */
export function queuePosition(database: AppDatabase, orderId: string): number | null {
  const order = getServiceOrderRow(database, orderId);
  if (order.kind !== 'WORKSHOP' || !(queuedStatuses as readonly string[]).includes(order.status)) return null;
  const { ahead } = database.selectOne(
    `SELECT count(*) AS ahead FROM service_orders WHERE kind = 'WORKSHOP' AND status IN ${statusesSql(queuedStatuses)}
       AND location_id IS ? AND (received_at, id) < (?, ?)`,
    [order.location_id, order.received_at, order.id],
  ) as { ahead: number };
  return ahead;
}
