import type { DiscountValue } from '../catalog/pricing/cart-totals.ts';
import { formatRupiah, groupThousands } from '../core/formats.ts';

/** Reads what was typed as rupiah or as a percentage; null when it is no discount. */
export function parseDiscount(type: DiscountValue['type'], text: string): DiscountValue | null {
  const typed = text.trim();
  if (type === 'AMOUNT') {
    const value = /^[\d.]+$/.test(typed) ? Number(typed.replaceAll('.', '')) : 0;
    return value > 0 ? { type, value } : null;
  }
  const percent = /^\d*[.,]?\d*$/.test(typed) ? Number(typed.replace(',', '.')) : 0;
  return percent > 0 && percent <= 100 ? { type, value: Math.round(percent * 100) } : null;
}

/** A discount as a field shows it, without its unit: "15.000" or "12.5". */
export const discountFieldText = ({ type, value }: DiscountValue): string =>
  type === 'AMOUNT' ? groupThousands(value) : String(value / 100);

/** A discount as people read it: "Rp15.000" or "12.5%". */
export const discountText = ({ type, value }: DiscountValue): string =>
  type === 'AMOUNT' ? formatRupiah(value) : `${value / 100}%`;
