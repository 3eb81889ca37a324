import { allocateByWeights } from '../catalog/pricing/cart-totals.ts';
import { splitTokens } from '../catalog/pricing/coupon-codes.ts';
import type { PriceQuote, QuoteRequest } from '../catalog/pricing/quote.ts';
import type { HookDiscount, HookDiscountLine, PostedSale, SaleHook } from '../catalog/pricing/sale-hooks.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { updateWhere } from '../core/database/rows.ts';
import { AppError } from '../core/errors.ts';
import { groupThousands } from '../core/formats.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { isModuleOn } from '../core/settings.ts';

type Voucher = Row<'loyalty_vouchers'>;

/** A member's voucher pays its part of the sale whose coupon code names it, and no other sale after that. */
export const voucherHook: SaleHook = {
  quoteDiscount: voucherDiscount,
  validateSale: validateVoucher,
  afterSalePosted: redeemVoucher,
};

/** The first of the typed codes that is a voucher; the others are left to the promotions. */
function findLoyaltyVoucher(database: AppDatabase, couponText: string | null | undefined): Voucher | null {
  for (const code of splitTokens(couponText)) {
    const voucher = database.selectOne<Voucher>('SELECT * FROM loyalty_vouchers WHERE upper(code) = ?', [code]);
    if (voucher) return voucher;
  }
  return null;
}

/** Why a voucher can't be used, or null when it can. */
function voucherProblem({ code, status, valid_from, expires_at }: Voucher, at: Date): string | null {
  if (status === 'USED') return `Voucher ${code} sudah dipakai`;
  if (status !== 'ACTIVE') return `Voucher ${code} tidak berlaku (dibatalkan)`;
  // A time that can't be read compares as false and sets no limit.
  if (Date.parse(valid_from) > at.getTime()) return `Voucher ${code} belum berlaku`;
  if (expires_at !== null && Date.parse(expires_at) < at.getTime()) return `Voucher ${code} sudah kedaluwarsa`;
  return null;
}

const voucherLabel = ({ code }: Voucher): string => `Voucher ${code}`;

function voucherDiscount(
  { database }: RequestContext,
  { lines, couponCode }: QuoteRequest,
  at: Date,
  candidates: readonly HookDiscountLine[],
): HookDiscount | null {
  const voucher = findLoyaltyVoucher(database, couponCode);
  if (!voucher || voucherProblem(voucher, at) !== null || !isModuleOn(database, 'loyalty')) return null;
  const rewardKeys = new Set(lines.filter(({ rewardId }) => rewardId).map(({ key }) => key));
  const live = liveVariantIds(database, candidates);
  const eligible = candidates.filter(
    ({ key, variantId }) => live.has(variantId) && !rewardKeys.has(key) && !key.startsWith('fee:'),
  );
  const bases = eligible.map(({ gross, alreadyDiscounted }) => gross - alreadyDiscounted);
  const amount = voucherAmount(
    bases.reduce((sum, base) => sum + base, 0),
    voucher,
  );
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
  { kind, value, max_discount, min_spend }: Pick<Voucher, 'kind' | 'value' | 'max_discount' | 'min_spend'>,
): number {
  if (base < 1 || base < min_spend) return 0;
  const amount =
    kind === 'PERCENT'
      ? Math.min(Math.trunc((base * value) / 10_000), max_discount ?? Number.POSITIVE_INFINITY)
      : value;
  return Math.min(amount, base);
}

/** Those whose item has not been taken out of the selling lists. */
function liveVariantIds(database: AppDatabase, lines: readonly HookDiscountLine[]): Set<string> {
  const rows = database.selectAll<{ id: string }>(
    `SELECT v.id FROM item_variants v JOIN items i ON i.id = v.item_id
     WHERE v.id IN (SELECT value FROM json_each(?)) AND i.archived = 0`,
    [JSON.stringify(lines.map(({ variantId }) => variantId))],
  );
  return new Set(rows.map(({ id }) => id));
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
  const used = { status: 'USED', used_sale_id: sale.id, used_at: sale.at, updated_at: sale.at };
  updateWhere(database, 'loyalty_vouchers', used, 'id = ?', [voucher.id]);
}
