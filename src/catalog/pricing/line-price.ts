import { fail, invalidError } from '../../core/errors.ts';
import { sumOf } from '../../core/sum-of.ts';
import { requireWholeUnits, scaleMilli } from '../quantities.ts';
import type { VariantUnitEntry } from '../variant-units.ts';
import type { ModifierChoice, SaleLineInput } from './quote.ts';
import { sellingUnitPrice } from './selling-units.ts';

/** What the store asks for the goods in a cart. */
export interface PriceList {
  variants: ReadonlyMap<string, ListedVariant>;
  /** Only those open to the customer. */
  tiers: readonly PriceTier[];
  units: ReadonlyMap<string, readonly VariantUnitEntry[]>;
  modifiers: ReadonlyMap<string, ModifierChoice>;
  /** What a service costs when a certain person does it, by `carePriceKey`. */
  carePrices: ReadonlyMap<string, number>;
}

export interface ListedVariant {
  id: string;
  itemType: string;
  name: string;
  categoryId: string | null;
  isTaxable: boolean;
  sku: string | null;
  unitCode: string | null;
  /** Parts of one base unit can be sold: of a litre and of an hour's work, but not of a piece. */
  isDivisible: boolean;
  price: number;
  unitCost: number;
}

/** A lower price for whoever buys enough. */
export interface PriceTier {
  variantId: string;
  minQtyMilli: number;
  price: number;
}

export interface LinePrice {
  variant: ListedVariant;
  unit: VariantUnitEntry | null;
  modifiers: ModifierChoice[];
  /** In base units. */
  qtyMilli: number;
  basePrice: number;
  unitPrice: number;
}

export const carePriceKey = (variantId: string, staffUserId: string): string => `${variantId}|${staffUserId}`;

/** Finds what one unit of a line costs. A hook's price is the whole price; to a caller's the options are added. */
export function priceLine(line: SaleLineInput, list: PriceList, hookPrice: number | undefined): LinePrice {
  const variant = list.variants.get(line.variantId) ?? fail(invalidError('Produk tidak ditemukan di katalog'));
  const modifiers = chosenModifiers(line, list);
  const unit = line.uomId ? sellingUnitOf(line, list) : null;
  const factorMilli = unit?.factorMilli ?? 1000;
  const qtyMilli = scaleMilli(line.qtyMilli, factorMilli);

  const listPrice = list.carePrices.get(carePriceKey(variant.id, line.staffUserId ?? '')) ?? variant.price;
  const tiers = list.tiers.filter((tier) => tier.variantId === variant.id && tier.minQtyMilli <= qtyMilli);
  const tierPrice = Math.min(listPrice, ...tiers.map(({ price }) => price));
  const basePrice = unit ? sellingUnitPrice(unit, listPrice) : listPrice;
  // A box may cost more than its pieces; only a tier that really lowers their price may lower that of the box.
  const shelfPrice = tierPrice < listPrice ? Math.min(basePrice, scaleMilli(tierPrice, factorMilli)) : basePrice;

  const modifierTotal = line.presetModifierTotal ?? sumOf(modifiers.map(({ priceDelta }) => priceDelta));
  const unitPrice = hookPrice ?? (line.priceOverride ?? shelfPrice) + modifierTotal;
  return { variant, unit, modifiers, qtyMilli, basePrice, unitPrice };
}

function chosenModifiers(line: SaleLineInput, { modifiers }: PriceList): ModifierChoice[] {
  if (line.presetModifierTotal != null) return [];
  return (line.modifierOptionIds ?? []).map(
    (id) => modifiers.get(id) ?? fail(invalidError('Pilihan tambahan (modifier) tidak ditemukan')),
  );
}

function sellingUnitOf({ variantId, uomId, qtyMilli }: SaleLineInput, { units }: PriceList): VariantUnitEntry {
  const unit = units.get(variantId)?.find(({ id, forSale }) => id === uomId && forSale);
  if (!unit) throw invalidError('Satuan jual tidak ditemukan untuk produk ini');
  requireWholeUnits(qtyMilli, unit.code);
  return unit;
}
