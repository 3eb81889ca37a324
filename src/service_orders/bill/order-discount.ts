import * as v from 'valibot';
import { type DiscountValue, discountAmount } from '../../catalog/pricing/cart-totals.ts';
import { orNull, readJson } from '../../core/json.ts';
import type { ServiceOrder } from '../order-records.ts';

const text = v.fallback(v.string(), '');

const discountShape = v.object({
  type: v.picklist(['AMOUNT', 'PERCENT']),
  value: v.pipe(v.number(), v.integer(), v.minValue(1)),
  reason: text,
  approvedBy: text,
});

export type StoredDiscount = v.InferOutput<typeof discountShape>;

/** The discount that was agreed for an order before its pickup. */
export const serviceOrderDiscount = ({ details_json }: Pick<ServiceOrder, 'details_json'>): StoredDiscount | null =>
  readJson(details_json, v.object({ discount: orNull(discountShape) }))?.discount ?? null;

export interface Reduction {
  /** What the bill takes off in all, or null. */
  cartDiscount: DiscountValue | null;
  /** The part that a full stamp card pays. */
  freeAmount: number;
  /** The part that somebody gives, of what is left then. */
  discountAmount: number;
}

export function splitFreeAndDiscount(free: number, subtotal: number, discount: DiscountValue | null): Reduction {
  const freeAmount = Math.max(0, Math.min(free, subtotal));
  const given = discountAmount(subtotal - freeAmount, discount);
  const cartDiscount: DiscountValue | null =
    freeAmount > 0 ? { type: 'AMOUNT', value: freeAmount + given } : given > 0 ? discount : null;
  return { cartDiscount, freeAmount, discountAmount: given };
}
