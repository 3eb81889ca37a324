import type { RequestContext } from '../core/request-context.ts';
import { isModuleOn } from '../core/settings.ts';
import { findLoyaltyVoucher, type LoyaltyVoucher } from '../customers/loyalty/loyalty-vouchers.ts';
import { creditClaim, pointsClaim } from '../customers/spending-claims.ts';
import { type Claim, underClaims } from '../sync/claims.ts';
import type { SaleCheckoutResult } from './post-sale.ts';
import type { SaleCheckoutRequest } from './sale-check.ts';
import { storeCreditUsed } from './tender.ts';

/** Sells while no other device can take the same balance, points or voucher. */
export function sellUnderClaims(
  { database, services }: RequestContext,
  { customerId, payments, lines, couponCode }: SaleCheckoutRequest,
  sell: () => SaleCheckoutResult,
): Promise<SaleCheckoutResult> {
  const claims: Claim[] = [];
  if (customerId && storeCreditUsed(payments) > 0) claims.push(creditClaim(database, customerId));
  if (customerId && lines.some(({ rewardId }) => rewardId)) claims.push(pointsClaim(database, customerId));
  const voucher = isModuleOn(database, 'loyalty') ? findLoyaltyVoucher(database, couponCode) : null;
  if (voucher?.status === 'ACTIVE') claims.push(voucherClaim(voucher));
  return underClaims(services, claims, sell);
}

/**
 * A voucher stays claimed by who has used it. When that sale is voided, the voucher can be claimed anew, by all who have
 * heard of the void: only its use and its void have ever changed it.
 */
const voucherClaim = ({ id, code, created_at, updated_at }: LoyaltyVoucher): Claim => ({
  key: updated_at === created_at ? `voucher:${id}` : `voucher:${id}:${updated_at}`,
  refusal: (device) => `Voucher ${code} sudah dipakai di perangkat ${device}`,
  staysClaimed: { seconds: null },
});
