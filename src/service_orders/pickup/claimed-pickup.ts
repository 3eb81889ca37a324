import type { RequestContext } from '../../core/request-context.ts';
import { creditClaim, quotaClaim } from '../../customers/spending-claims.ts';
import { storeCreditUsed } from '../../pos/tender.ts';
import { type Claim, underClaims } from '../../sync/claims.ts';
import { closingClaim } from '../closing-claim.ts';
import { getServiceOrderRow } from '../order-records.ts';
import { quotaUnitLabel } from '../other-trades/laundry-quota.ts';
import { type PickupRequest, type PickupResult, pickUpOrder } from './pick-up-order.ts';

/** Hands an order over while no other device can do the same, or spend the same balance. */
export function pickUpUnderClaim(
  context: RequestContext,
  orderId: string,
  request: PickupRequest,
): Promise<PickupResult> {
  const { database, services } = context;
  const { kind, customer_id: customerId } = getServiceOrderRow(database, orderId);
  const claims: Claim[] = [];
  if (storeCreditUsed(request.payments) > 0) claims.push(creditClaim(database, customerId));
  if (request.useQuota && kind === 'LAUNDRY' && quotaUnitLabel(database, customerId) !== null) {
    claims.push(quotaClaim(database, customerId));
  }
  return underClaims(services, [...claims, closingClaim(orderId)], () => pickUpOrder(context, orderId, request));
}
