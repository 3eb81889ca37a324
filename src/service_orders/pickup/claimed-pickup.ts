import type { RequestContext } from '../../core/request-context.ts';
import { creditClaim } from '../../customers/spending-claims.ts';
import { storeCreditUsed } from '../../pos/tender.ts';
import { underClaims } from '../../sync/claims.ts';
import { closingClaim } from '../closing-claim.ts';
import { getServiceOrderRow } from '../order-records.ts';
import { type PickupRequest, type PickupResult, pickUpOrder } from './pick-up-order.ts';

/** Hands an order over while no other device can do the same, or spend the same balance. */
export function pickUpUnderClaim(
  context: RequestContext,
  orderId: string,
  request: PickupRequest,
): Promise<PickupResult> {
  const { database, services } = context;
  const claims = [closingClaim(orderId)];
  if (storeCreditUsed(request.payments) > 0) {
    claims.unshift(creditClaim(database, getServiceOrderRow(database, orderId).customer_id));
  }
  return underClaims(services, claims, () => pickUpOrder(context, orderId, request));
}
