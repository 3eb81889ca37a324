import { allocateByWeights } from '../../catalog/pricing/cart-totals.ts';
import type { PriceQuote, QuoteRequest } from '../../catalog/pricing/quote.ts';
import type { HookDiscount, HookDiscountLine, PostedSale, SaleHook } from '../../catalog/pricing/sale-hooks.ts';
import { updateWhere } from '../../core/database/rows.ts';
import { AppError } from '../../core/errors.ts';
import { groupThousands } from '../../core/formats.ts';
import type { RequestContext } from '../../core/request-context.ts';
import type { Row } from '../../core/schema/contract.ts';
import { isModuleOn } from '../../core/settings.ts';
import { sumOf } from '../../core/sum-of.ts';
import { findLoyaltyVoucher, type LoyaltyVoucher, voucherProblem } from '../../customers/loyalty/loyalty-vouchers.ts';
import { discountableLines } from './discountable-lines.ts';

/** A member's voucher pays its part of the sale whose coupon code names it, and no other sale unless that is voided. */
export const voucherHook: SaleHook = {
  quoteDiscount: voucherDiscount,
  validateSale: validateVoucher,
  afterSalePosted: redeemVoucher,
  afterSaleVoided: reviveVouchers,
};

const voucherLabel = ({ code }: LoyaltyVoucher): string => `Voucher ${code}`;

function voucherDiscount(
  { database }: RequestContext,
  request: QuoteRequest,
  at: Date,
  candidates: readonly HookDiscountLine[],
): HookDiscount | null {
  const voucher = findLoyaltyVoucher(database, request.couponCode);
  if (!voucher || voucherProblem(voucher, at) !== null || !isModuleOn(database, 'loyalty')) return null;
  const discountable = new Set(discountableLines(database, request).map(({ key }) => key));
  const eligible = candidates.filter(({ key }) => discountable.has(key));
  const bases = eligible.map(({ gross, alreadyDiscounted }) => gross - alreadyDiscounted);
  const amount = voucherAmount(sumOf(bases), voucher);
  if (amount < 1) return null;
  const shares = allocateByWeights(amount, bases);
  return {
    amounts: new Map(eligible.map(({ key }, index) => [key, shares[index] as number])),
    label: voucherLabel(voucher),
  };
}

/** What a voucher is worth on a purchase. Parts of a rupiah are lost; only a percentage has a cap. */
export function voucherAmount(
  base: number,
  { kind, value, max_discount, min_spend }: Pick<LoyaltyVoucher, 'kind' | 'value' | 'max_discount' | 'min_spend'>,
): number {
  if (base < 1 || base < min_spend) return 0;
  const amount = kind === 'PERCENT' ? Math.min(Math.trunc((base * value) / 10_000), max_discount ?? base) : value;
  return Math.min(amount, base);
}

/** A cashier who typed a voucher expects it to count, so a sale without its discount must not go through silently. */
function validateVoucher({ database }: RequestContext, { couponCode }: QuoteRequest, quote: PriceQuote): void {
  const voucher = findLoyaltyVoucher(database, couponCode);
  if (!voucher) return;
  const problem = voucherProblem(voucher, new Date());
  if (problem !== null) throw new AppError('VOUCHER_INVALID', problem);
  if (!quote.hookDiscounts.some(({ label }) => label === voucherLabel(voucher))) {
    const minSpend = groupThousands(voucher.min_spend);
    throw new AppError('VOUCHER_INVALID', `Voucher ${voucher.code} belum memenuhi syarat (min. belanja Rp${minSpend})`);
  }
}

/** Only a voucher that took effect gets past `validateVoucher`. */
function redeemVoucher({ database }: RequestContext, sale: PostedSale, { couponCode }: QuoteRequest): void {
  const voucher = findLoyaltyVoucher(database, couponCode);
  if (!voucher) return;
  const used = { status: 'USED', used_sale_id: sale.id, used_at: sale.at };
  updateWhere(database, 'loyalty_vouchers', used, 'id = ?', [voucher.id]);
}

function reviveVouchers({ database }: RequestContext, sale: Row<'sales'>): void {
  const active = { status: 'ACTIVE', used_sale_id: null, used_at: null };
  updateWhere(database, 'loyalty_vouchers', active, "used_sale_id = ? AND status = 'USED'", [sale.id]);
}
