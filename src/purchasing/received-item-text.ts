import { scaleMilli } from '../catalog/quantities.ts';
import { formatQtyMilli, formatQtyWithUnit, formatRupiah, roundHalfAwayFromZero } from '../core/formats.ts';
import type { ReceivedItem } from './goods-receipt-detail.ts';

/** "2 dus (24 pcs) · Rp120.000/dus · Rp10.000/pcs · modal akhir Rp9.500/pcs" */
export function receivedItemDetails(item: ReceivedItem): string {
  const { qtyMilli, damagedQtyMilli, unitCost, landedUnitCost, uomCode, uomFactorMilli } = item;
  const unit = item.baseUnitCode ?? 'satuan';
  return [
    receivedQty(item, qtyMilli),
    uomCode && uomFactorMilli && `${formatRupiah(scaleMilli(unitCost, uomFactorMilli))}/${uomCode}`,
    `${formatRupiah(unitCost)}/${unit}`,
    damagedQtyMilli > 0 && `rusak ${receivedQty(item, damagedQtyMilli)} (tidak masuk stok)`,
    `modal akhir ${formatRupiah(landedUnitCost)}/${unit}`,
  ]
    .filter(Boolean)
    .join(' · ');
}

/** "2 dus (24 pcs)" */
function receivedQty({ baseUnitCode, uomCode, uomFactorMilli }: ReceivedItem, qtyMilli: number): string {
  const inBase = formatQtyWithUnit(qtyMilli, baseUnitCode);
  if (!uomCode || !uomFactorMilli || uomFactorMilli === 1000) return inBase;
  return `${formatQtyMilli(roundHalfAwayFromZero((qtyMilli * 1000) / uomFactorMilli))} ${uomCode} (${inBase})`;
}
