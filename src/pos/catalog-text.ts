import { sellingUnitPrice } from '../catalog/pricing/selling-units.ts';
import type { CatalogVariantRow } from '../catalog/variant-rows.ts';
import { formatQtyMilli, formatRupiah } from '../core/formats.ts';

/** What a cashier wants to know of goods before tapping on them: the stock, and what other units cost. */
export function productSubtitle({ itemType, onHandMilli, unitCode, units, sellPrice }: CatalogVariantRow): string {
  const stock = formatQtyMilli(onHandMilli ?? 0);
  if (itemType === 'COMPOSITE') return `Paket · bisa dibuat ${stock}`;
  const otherUnits = units
    .filter(({ forSale }) => forSale)
    .map((unit) => `${unit.code} ${formatRupiah(sellingUnitPrice(unit, sellPrice))}`);
  return [`Stok ${stock} ${unitCode ?? ''}`.trim(), ...otherUnits].join(' · ');
}
