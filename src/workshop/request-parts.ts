import type { AppDatabase } from '../core/database/database.ts';
import { invalidError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import { changeServiceOrderStatus } from '../service_orders/change-status.ts';

const request = 'Minta part: ';

/** The mechanic can't go on, and says what is missing. */
export function requestPartsForOrder(context: RequestContext, orderId: string, typedParts: string): void {
  const parts = typedParts.trim();
  if (parts.length < 3) throw invalidError('Tulis part yang dibutuhkan', 'parts');
  changeServiceOrderStatus(context, orderId, 'WAITING_PARTS', request + parts);
}

/** By order, what keeps it waiting. Those that wait for parts that were ordered aren't among them. */
export function requestedParts(database: AppDatabase): Map<string, string> {
  const waits = database.selectAll<{ id: string; note: string | null }>(
    `SELECT e.order_id AS id, e.note FROM service_orders o JOIN service_order_events e ON e.order_id = o.id
     WHERE o.status = 'WAITING_PARTS' AND e.status = 'WAITING_PARTS' ORDER BY e.at, e.rowid`,
  );
  const lastNotes = new Map(waits.map(({ id, note }) => [id, note ?? '']));
  return new Map(
    [...lastNotes].flatMap(([id, note]) => (note.startsWith(request) ? [[id, note.slice(request.length)]] : [])),
  );
}
