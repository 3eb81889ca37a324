import type { AppDatabase } from '../core/database/database.ts';
import { ymdText } from '../core/dates.ts';
import { invalidError } from '../core/errors.ts';
import { pad2 } from '../core/formats.ts';
import { currentLocationId } from '../core/location.ts';
import { nextCounterValue } from '../core/numbers.ts';
import { estimateStatuses, type OrderStatus, statusesSql } from '../core/order-statuses.ts';
import { syncDeviceCode } from '../core/sync-settings.ts';
import type { OrderKind } from '../service_orders/order-kinds.ts';

/** Who brings anything else doesn't wait for it. */
const queuePrefixes: Partial<Record<OrderKind, string>> = { CARWASH: 'CWQ', WORKSHOP: 'WOQ' };

/** A short number for who waits; each outlet and each device begins anew every day. */
export function nextQueueNumber(database: AppDatabase, kind: OrderKind): string {
  const prefix = queuePrefixes[kind];
  if (!prefix) throw invalidError('Jenis order ini tidak memakai antrean');
  const day = ymdText(new Date());
  const number = pad2(nextCounterValue(database, `${prefix}|${currentLocationId(database)}:${day}`));
  return [syncDeviceCode(database), number].filter(Boolean).join('-');
}

/** Work on these hasn't begun. */
export const queuedStatuses: readonly OrderStatus[] = [...estimateStatuses, 'APPROVED'];

/** How many vehicles of the same outlet come before each that waits for its work to begin, by order. */
export function queuePositions(database: AppDatabase): Map<string, number> {
  const waiting = database.selectAll<{ id: string; ahead: number }>(
    `SELECT id, row_number() OVER (PARTITION BY location_id ORDER BY received_at, id) - 1 AS ahead
     FROM service_orders WHERE kind = 'WORKSHOP' AND status IN ${statusesSql(queuedStatuses)}`,
  );
  return new Map(waiting.map(({ id, ahead }) => [id, ahead]));
}

/** The same for one order; null when it waits no more. */
export const queuePosition = (database: AppDatabase, orderId: string): number | null =>
  queuePositions(database).get(orderId) ?? null;
