import { formatQtyMilli, formatRupiah } from '../core/formats.ts';
import type { PricedCartLine } from './cashier-cart.ts';

/** What stands below the name of goods in the cart. */
export function cartLineDetails(line: PricedCartLine): string[] {
  const { enteredQtyMilli, uomCode, unitPrice, itemType, promotionDiscount, shortStockMilli } = line;
  const quantity = [formatQtyMilli(enteredQtyMilli), uomCode].filter(Boolean).join(' ');
  const details = [`${quantity} × ${formatRupiah(unitPrice)}`];
  if (itemType === 'COMPOSITE') details.push('Paket: isi dipotong dari stok');
  if (promotionDiscount > 0) details.push(`${line.promotionLabel ?? 'Potongan'} −${formatRupiah(promotionDiscount)}`);
  const ownDiscount = line.lineDiscount - promotionDiscount;
  if (ownDiscount > 0) details.push(`Diskon −${formatRupiah(ownDiscount)}`);
  if (shortStockMilli !== null) details.push(`Stok tinggal ${formatQtyMilli(shortStockMilli)}`);
  return details;
}
