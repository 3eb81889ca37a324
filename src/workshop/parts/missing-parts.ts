import type { RequestContext } from '../../core/request-context.ts';
import { pendingSpecialOrderParts } from '../../service_orders/change-status.ts';
import { getServiceOrderRow } from '../../service_orders/order-records.ts';
import { requestedParts } from '../request-parts.ts';

/** What an order still waits for, by name: parts that were ordered, or those that its mechanic has asked for. */
export function missingParts(context: RequestContext, orderId: string): string[] {
  const ordered = pendingSpecialOrderParts(context, orderId).map(({ description }) => description);
  const isWaiting = getServiceOrderRow(context.database, orderId).status === 'WAITING_PARTS';
  const asked = isWaiting ? requestedParts(context, orderId) : null;
  return asked === null ? ordered : [...ordered, asked];
}
