import { scaleMilli } from '../catalog/quantities.ts';
import { formatQtyMilli, formatQtyWithUnit, formatRupiah } from '../core/formats.ts';
import { type DeliveredGoods, type GoodsReceiptCostLine, goodMilli } from './goods-receipt-costs.ts';
import type { GoodsReceiptLineInput } from './goods-receipt-input.ts';

/** A unit in which a variant is bought. */
export interface PurchaseUnitEntry {
  id: string;
  code: string;
  /** Thousandths of the base unit in one such unit. */
  factorMilli: number;
}

/** One kind of goods that a supplier has brought, as the receipt's form holds it. */
export interface GoodsReceiptFormLine {
  variantId: string;
  label: string;
  trackLot: boolean;
  lotNumber: string;
  lotExpiry: string | null;
  baseUnitCode: string | null;
  /** There are no parts of one base unit. */
  isUndivided?: boolean;
  /** The smallest first. */
  purchaseUnits: PurchaseUnitEntry[];
  /** The purchase unit that the quantities and the cost are meant in; null is the base unit. */
  unitId: string | null;
  qtyMilli: number;
  damagedQtyMilli: number;
  unitCost: number;
  /** A cost that somebody typed is never proposed anew. */
  costSetByHand: boolean;
  /** What one base unit is likely to cost; 0 when nobody knows. */
  usualCost: number;
}

type ChosenUnit = Pick<GoodsReceiptFormLine, 'purchaseUnits' | 'unitId'>;

export const selectedPurchaseUnit = ({ purchaseUnits, unitId }: ChosenUnit): PurchaseUnitEntry | null =>
  purchaseUnits.find(({ id }) => id === unitId) ?? null;

/** Base units in one of the unit that the line counts in, in thousandths. */
export const lineFactorMilli = (line: ChosenUnit): number => selectedPurchaseUnit(line)?.factorMilli ?? 1000;

export const lineUnitCode = (line: ChosenUnit & Pick<GoodsReceiptFormLine, 'baseUnitCode'>): string | null =>
  selectedPurchaseUnit(line)?.code ?? line.baseUnitCode;

/** Whoever types a zero too many learns it here: what goods have cost can't be put right once they are mixed. */
export const isUnusuallyDear = (unitCost: number, usualCost: number): boolean =>
  usualCost > 0 && unitCost >= 3 * usualCost;

/** What one of the unit that the line counts in is likely to cost. */
export const usualUnitCost = (line: ChosenUnit & Pick<GoodsReceiptFormLine, 'usualCost'>): number =>
  scaleMilli(line.usualCost, lineFactorMilli(line));

/** A zero too many or too few, or the price of another unit. Goods that cost nothing are a gift. */
export function isUnusuallyPriced(line: GoodsReceiptFormLine): boolean {
  const usual = usualUnitCost(line);
  return isUnusuallyDear(line.unitCost, usual) || isUnusuallyDear(usual, line.unitCost);
}

/** The same lines at what their goods are likely to cost; a cost that somebody typed stays. */
export const withUsualCosts = (
  lines: readonly GoodsReceiptFormLine[],
  usualCosts: ReadonlyMap<string, number>,
): GoodsReceiptFormLine[] =>
  lines.map((line) => {
    const usualCost = usualCosts.get(line.variantId) ?? 0;
    const unitCost = line.costSetByHand ? line.unitCost : scaleMilli(usualCost, lineFactorMilli(line));
    return { ...line, usualCost, unitCost };
  });

/** Goods that are on the list in the same unit become one more there; others come to its end. */
export function addGoodsLine(
  lines: readonly GoodsReceiptFormLine[],
  added: GoodsReceiptFormLine,
): { lines: GoodsReceiptFormLine[]; index: number } {
  const index = lines.findIndex(({ variantId, unitId }) => variantId === added.variantId && unitId === added.unitId);
  const known = lines[index];
  return known
    ? { lines: lines.with(index, { ...known, qtyMilli: known.qtyMilli + 1000 }), index }
    : { lines: [...lines, added], index: lines.length };
}

export const deliveredGoodsOf = (line: GoodsReceiptFormLine): DeliveredGoods => ({
  ...line,
  unit: selectedPurchaseUnit(line),
});

/** What the supplier is paid for the line. */
export const lineAmount = ({ unitCost, qtyMilli, damagedQtyMilli }: GoodsReceiptFormLine): number =>
  scaleMilli(unitCost, qtyMilli - damagedQtyMilli);

/** What goes into the stock, as the receipt will store it. */
export function goodBaseMilli(line: GoodsReceiptFormLine): number {
  const factorMilli = lineFactorMilli(line);
  const inBase = (qtyMilli: number) => scaleMilli(qtyMilli, factorMilli);
  return goodMilli({ qtyMilli: inBase(line.qtyMilli), damagedQtyMilli: inBase(line.damagedQtyMilli) });
}

export function lineInputFromForm(line: GoodsReceiptFormLine): GoodsReceiptLineInput {
  const { variantId, qtyMilli, damagedQtyMilli, unitCost, unitId, trackLot, lotExpiry } = line;
  const lotNumber = line.lotNumber.trim();
  const goodQtyMilli = goodBaseMilli(line);
  // With a date alone the posting asks for the number; dropping the date would lose it without a word.
  const hasLot = trackLot && (lotNumber !== '' || lotExpiry !== null) && goodQtyMilli > 0;
  return {
    variantId,
    qtyMilli,
    damagedQtyMilli,
    unitCost,
    uomId: unitId,
    lots: hasLot ? [{ lotNumber, expiresAt: lotExpiry, qtyMilli: goodQtyMilli }] : null,
  };
}

/** "2 dus × Rp120.000 · isi 12 pcs · rusak 1 · masuk stok 12 pcs" */
export function lineDetails(line: GoodsReceiptFormLine, costed: GoodsReceiptCostLine | undefined): string {
  const { qtyMilli, damagedQtyMilli, unitCost, baseUnitCode } = line;
  const unit = selectedPurchaseUnit(line);
  const inBase = (milli: number) => formatQtyWithUnit(milli, baseUnitCode);
  return [
    `${formatQtyWithUnit(qtyMilli, lineUnitCode(line))} × ${formatRupiah(unitCost)}`,
    unit && `isi ${inBase(unit.factorMilli)}`,
    damagedQtyMilli > 0 && `rusak ${formatQtyMilli(damagedQtyMilli)}`,
    `masuk stok ${inBase(goodBaseMilli(line))}`,
    costed &&
      costed.landedUnitCost !== costed.unitCost &&
      `modal akhir ${formatRupiah(costed.landedUnitCost)}/${baseUnitCode ?? 'satuan'}`,
  ]
    .filter(Boolean)
    .join(' · ');
}
