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

/** What was missing when the order last began to wait; null when it waits for parts that were ordered. */
export function requestedParts({ database }: RequestContext, orderId: string): string | null {
  const last = database.selectOne<{ note: string | null }>(
    "SELECT note FROM service_order_events WHERE order_id = ? AND status = 'WAITING_PARTS' ORDER BY at DESC, rowid DESC LIMIT 1",
    [orderId],
  );
  return last?.note?.startsWith(request) ? last.note.slice(request.length) : null;
}
