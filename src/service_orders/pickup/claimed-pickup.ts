import type { RequestContext } from '../../core/request-context.ts';
import { withCreditClaim } from '../../customers/spending-claims.ts';
import { storeCreditUsed } from '../../pos/tender.ts';
import { closeOnce } from '../close-once.ts';
import { getServiceOrderRow } from '../order-records.ts';
import { type PickupRequest, type PickupResult, pickUpOrder } from './pick-up-order.ts';

/** Hands an order over while no other device can do the same, or spend the same balance. */
export async function pickUpUnderClaim(
  context: RequestContext,
  orderId: string,
  request: PickupRequest,
): Promise<PickupResult> {
  const pickUp = () => closeOnce(context, orderId, () => pickUpOrder(context, orderId, request));
  if (storeCreditUsed(request.payments) === 0) return pickUp();
  return withCreditClaim(context, getServiceOrderRow(context.database, orderId).customer_id, pickUp);
}
