import { invalidError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import { changeServiceOrderStatus } from '../service_orders/change-status.ts';

/** The mechanic can't go on, and says what is missing. */
export function requestPartsForOrder(context: RequestContext, orderId: string, typedParts: string): void {
  const parts = typedParts.trim();
  if (parts.length < 3) throw invalidError('Tulis part yang dibutuhkan', 'parts');
  changeServiceOrderStatus(context, orderId, 'WAITING_PARTS', `Minta part: ${parts}`);
}
