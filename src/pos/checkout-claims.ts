import type { RequestContext } from '../core/request-context.ts';
import { isModuleOn } from '../core/settings.ts';
import { findLoyaltyVoucher } from '../customers/loyalty/loyalty-vouchers.ts';
import { withCreditClaim, withPointsClaim } from '../customers/spending-claims.ts';
import { underLastingClaim } from '../sync/claims.ts';
import type { SaleCheckoutResult } from './post-sale.ts';
import type { SaleCheckoutRequest } from './sale-check.ts';
import { storeCreditUsed } from './tender.ts';

export const voucherClaimKey = (voucherId: string): string => `voucher:${voucherId}`;

/** Sells while no other device can take the same balance, points or voucher. */
export function sellUnderClaims(
  context: RequestContext,
  { customerId, payments, lines, couponCode }: SaleCheckoutRequest,
  sell: () => SaleCheckoutResult,
): Promise<SaleCheckoutResult> {
  const takeVoucher = async () => {
    const voucher = isModuleOn(context.database, 'loyalty') ? findLoyaltyVoucher(context.database, couponCode) : null;
    if (voucher?.status !== 'ACTIVE') return sell();
    const refusal = (device: string) => `Voucher ${voucher.code} sudah dipakai di perangkat ${device}`;
    return underLastingClaim(context.services, voucherClaimKey(voucher.id), refusal, sell);
  };
  const takePoints = () =>
    customerId && lines.some(({ rewardId }) => rewardId)
      ? withPointsClaim(context, customerId, takeVoucher)
      : takeVoucher();
  return customerId && storeCreditUsed(payments) > 0 ? withCreditClaim(context, customerId, takePoints) : takePoints();
}
