import type { HookDiscountTotal } from './quote.ts';

/** The codes in a coupon field, in capitals; what goes beyond three is ignored. */
export function splitTokens(couponText: string | null | undefined): string[] {
  const codes = (couponText ?? '').toUpperCase().split(/[\s,;]+/);
  return [...new Set(codes.filter((code) => code !== ''))].slice(0, 3);
}

/**
 * Whether every code took effect; null when there is none. A single code also counts when a hook gave a discount
 * under another name.
 */
export function couponApplied(
  codes: readonly string[],
  promotionCodes: readonly (string | null | undefined)[],
  hookDiscounts: readonly HookDiscountTotal[],
): boolean | null {
  if (codes.length === 0) return null;
  const tookEffect = (code: string) =>
    promotionCodes.some((used) => used?.toUpperCase() === code) ||
    hookDiscounts.some(({ label }) => label.toUpperCase() === `VOUCHER ${code}`);
  return codes.every(tookEffect) || (codes.length === 1 && hookDiscounts.length > 0);
}
