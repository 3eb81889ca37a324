import { allocateByWeights, bpsOf } from '../catalog/pricing/cart-totals.ts';
import { scaleMilli } from '../catalog/quantities.ts';
import { invalidError } from '../core/errors.ts';
import { roundHalfAwayFromZero } from '../core/formats.ts';
import { sumOf } from '../core/sum-of.ts';
import { isBroken } from '../inventory/whole-units.ts';
import type { GoodsReceiptInput, PurchaseTax } from './goods-receipt-input.ts';

/** Goods of one kind as they came, counted and paid in the unit in which they came. */
export interface DeliveredGoods {
  label: string;
  qtyMilli: number;
  damagedQtyMilli: number;
  unitCost: number;
  /** Null for the base unit. */
  unit: { code: string; factorMilli: number } | null;
  /** There are no parts of one base unit. */
  isUndivided?: boolean;
}

/** The same in base units, with what they cost in the end. */
export interface GoodsReceiptCostLine {
  label: string;
  qtyMilli: number;
  damagedQtyMilli: number;
  /** For one base unit, as the supplier charges it. */
  unitCost: number;
  /** What the supplier is paid for the line; damaged goods are not paid. */
  lineTotal: number;
  /** For one base unit, after its share of discount, freight and included tax. */
  landedUnitCost: number;
  uomCode: string | null;
  uomFactorMilli: number | null;
}

export interface GoodsReceiptCosting {
  /** In the order of the delivery. */
  lines: GoodsReceiptCostLine[];
  subtotal: number;
  taxTotal: number;
  total: number;
}

type CostTerms = Pick<GoodsReceiptInput, 'discount' | 'extraCost' | 'tax'>;

/** What a delivery costs, and what each base unit of it cost once discount, freight and tax are spread over the goods. */
export function computeGoodsReceiptCosts(
  goods: readonly DeliveredGoods[],
  { discount, extraCost, tax }: CostTerms,
): GoodsReceiptCosting {
  const lines = goods.map(inBaseUnits);
  const totals = lines.map(({ lineTotal }) => lineTotal);
  const subtotal = sumOf(totals);
  if (discount > subtotal) throw invalidError('Diskon melebihi subtotal', 'discount');

  const discounts = allocateByWeights(discount, totals);
  // Freight on free goods still has to be borne by somebody.
  const extraCosts = allocateByWeights(extraCost, subtotal > 0 ? totals : lines.map(goodMilli));
  const taxed = totals.map((total, index) => total - (discounts[index] as number));
  const taxes = computePurchaseTax(taxed, tax);
  return {
    lines: lines.map((line, index) => {
      const cost = (taxed[index] as number) + (extraCosts[index] as number) - (taxes.includedShares[index] as number);
      const good = goodMilli(line);
      return { ...line, landedUnitCost: good > 0 ? roundHalfAwayFromZero((cost * 1000) / good) : line.unitCost };
    }),
    subtotal,
    taxTotal: taxes.total,
    total: subtotal - discount + extraCost + (taxes.isIncluded ? 0 : taxes.total),
  };
}

function inBaseUnits(goods: DeliveredGoods): Omit<GoodsReceiptCostLine, 'landedUnitCost'> {
  const { label, qtyMilli, damagedQtyMilli, unitCost, unit } = goods;
  if (qtyMilli <= 0) throw invalidError(`Jumlah diterima untuk ${label} harus lebih dari 0`);
  if (damagedQtyMilli < 0 || damagedQtyMilli > qtyMilli) {
    throw invalidError(`Jumlah rusak ${label} tidak boleh melebihi jumlah diterima`);
  }
  if (isBrokenDelivery(goods, qtyMilli) || isBrokenDelivery(goods, damagedQtyMilli)) {
    throw invalidError(`Jumlah ${label} harus bilangan bulat`);
  }
  const factorMilli = unit?.factorMilli ?? 1000;
  return {
    label,
    qtyMilli: scaleMilli(qtyMilli, factorMilli),
    damagedQtyMilli: scaleMilli(damagedQtyMilli, factorMilli),
    unitCost: unitCostInBase(unitCost, factorMilli),
    lineTotal: scaleMilli(unitCost, qtyMilli - damagedQtyMilli),
    uomCode: unit?.code ?? null,
    uomFactorMilli: unit?.factorMilli ?? null,
  };
}

/** Half a box of 12 is 6 pieces. Where the base unit is the box, a piece is a part of it, and whole all the same. */
export const isBrokenDelivery = (
  { unit, isUndivided = false }: Pick<DeliveredGoods, 'unit' | 'isUndivided'>,
  milli: number,
): boolean => isBroken(isUndivided, milli) && isBroken(isUndivided, scaleMilli(milli, unit?.factorMilli ?? 1000));

/** What one base unit costs at the price of a larger or smaller one. */
export const unitCostInBase = (unitCost: number, factorMilli: number): number =>
  roundHalfAwayFromZero((unitCost * 1000) / factorMilli);

/** What goes into the stock: each side is rounded by itself, as it is stored. */
export const goodMilli = ({
  qtyMilli,
  damagedQtyMilli,
}: Pick<GoodsReceiptCostLine, 'qtyMilli' | 'damagedQtyMilli'>): number => qtyMilli - damagedQtyMilli;

interface PurchaseTaxSplit {
  total: number;
  /** Tax on top of the prices is no cost of the goods; tax within them never was. */
  isIncluded: boolean;
  /** The part of each amount that is tax. */
  includedShares: number[];
}

function computePurchaseTax(amounts: readonly number[], tax: PurchaseTax | null): PurchaseTaxSplit {
  const base = sumOf(amounts);
  const none = amounts.map(() => 0);
  if (!tax || tax.mode === 'NONE' || tax.rateBps <= 0 || base <= 0) {
    return { total: 0, isIncluded: false, includedShares: none };
  }
  if (tax.mode === 'EXCLUSIVE') {
    return { total: bpsOf(base, tax.rateBps), isIncluded: false, includedShares: none };
  }
  const total = base - roundHalfAwayFromZero((base * 10_000) / (10_000 + tax.rateBps));
  return { total, isIncluded: true, includedShares: allocateByWeights(total, amounts) };
}
