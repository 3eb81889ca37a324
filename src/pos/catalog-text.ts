import { sellingUnitPrice } from '../catalog/pricing/selling-units.ts';
import { type CatalogVariantRow, fullVariantName } from '../catalog/variant-rows.ts';
import { formatQtyMilli, formatRupiah } from '../core/formats.ts';

/** With the name of each variant, so that "Oli - 1 L" and "Oli - 4 L" can be told apart at a glance. */
export const productLabel = ({ name, variant_name }: CatalogVariantRow): string => fullVariantName(name, variant_name);

/** What a cashier wants to know of goods before tapping on them: the stock, and what other units cost. */
export function productSubtitle({ item_type, on_hand_milli, unit_code, units, sell_price }: CatalogVariantRow): string {
  const stock = formatQtyMilli(on_hand_milli ?? 0);
  if (item_type === 'COMPOSITE') return `Paket · bisa dibuat ${stock}`;
  const otherUnits = units
    .filter(({ forSale }) => forSale)
    .map((unit) => `${unit.code} ${formatRupiah(sellingUnitPrice(unit, sell_price))}`);
  return [`Stok ${stock} ${unit_code ?? ''}`.trim(), ...otherUnits].join(' · ');
}
