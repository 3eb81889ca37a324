import { roundHalfAwayFromZero } from '../core/formats.ts';

/**
 * An amount times part / whole, to the nearest rupiah with halves away from zero. Exact also where the product is
 * larger than a number can hold.
 */
export function proportionOf(amount: number, part: number, whole: number): number {
  const product = amount * part;
  if (Number.isSafeInteger(product)) return roundHalfAwayFromZero(product / whole);
  const [exact, divisor] = [BigInt(amount) * BigInt(part), BigInt(whole)];
  const size = exact < 0n ? -exact : exact;
  return Math.sign(product) * Number((2n * size + divisor) / (2n * divisor));
}
