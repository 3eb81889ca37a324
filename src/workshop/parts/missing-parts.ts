import type { RequestContext } from '../../core/request-context.ts';
import { pendingSpecialOrderParts } from '../../service_orders/change-status.ts';
import { requestedParts } from '../request-parts.ts';

/** What an order still waits for. */
export interface MissingPart {
  name: string;
  /** Null for what its mechanic has only asked for. */
  lineId: string | null;
}

export function missingParts(context: RequestContext, orderId: string): MissingPart[] {
  const ordered = pendingSpecialOrderParts(context, orderId).map(({ id, description }) => ({
    name: description,
    lineId: id,
  }));
  const asked = requestedParts(context.database).get(orderId);
  return asked === undefined ? ordered : [...ordered, { name: asked, lineId: null }];
}
