import type { DiscountValue, LineTotals } from './cart-totals.ts';

/** One line of a cart, as whoever sells describes it. */
export interface SaleLineInput {
  /** Names the line within its cart. */
  key: string;
  variantId: string;
  /** Thousandths of the selling unit, or of the base unit without one. */
  qtyMilli: number;
  /** The selling unit, a row of `variant_units`. */
  uomId?: string | null;
  modifierOptionIds?: readonly string[];
  /** What the options cost together; the options themselves are then not looked up. */
  presetModifierTotal?: number | null;
  /** A unit price that the caller has fixed, such as that of a fee. */
  priceOverride?: number | null;
  /** Taken off automatically, in place of any promotion. */
  fixedReduction?: number | null;
  note?: string | null;
  staffUserId?: string | null;
  discount?: DiscountValue | null;
  /** The loyalty reward that the line redeems. */
  rewardId?: string | null;
}

/** Everything that a cart's price depends on, apart from the store and the time. */
export interface QuoteRequest {
  lines: readonly SaleLineInput[];
  customerId?: string | null;
  cartDiscount?: DiscountValue | null;
  /** As typed; it may hold several codes. */
  couponCode?: string | null;
  /** Keys of lines, such as fees, that take no promotion, no hook discount and no share of the cart discount. */
  promotionExcludedKeys?: ReadonlySet<string>;
  /** Bills what was agreed and handed over before, such as a service order: also goods that are gone from the catalogue or the stock since. */
  agreedBefore?: boolean;
  /** Tells what the cart will cost at most, whenever it is paid: promotions that may have ended by then are left out. */
  forLater?: boolean;
}

/** An option that was chosen with a line. Sales store it in this very form. */
export interface ModifierChoice {
  optionId: string;
  groupName: string;
  name: string;
  priceDelta: number;
  componentVariantId: string | null;
  componentQtyMilli: number;
}

/** A line with its price. Quantities in `qtyMilli` are in base units, prices are for the selling unit. */
export interface QuotedLine extends LineTotals {
  variantId: string;
  itemType: string;
  name: string;
  sku: string | null;
  /** The selling unit's code, or the base unit's. */
  unitCode: string | null;
  /** Parts of that unit can be sold. */
  isDivisible: boolean;
  qtyMilli: number;
  /** The quantity as it was entered, in the selling unit. */
  enteredQtyMilli: number;
  /** The price before tiers, overrides and options. */
  basePrice: number;
  unitPrice: number;
  /** What one base unit cost on average at the outlet. */
  unitCost: number;
  /** The automatic part of `lineDiscount`: promotion or fixed reduction, and hook discounts. */
  promotionDiscount: number;
  promotionId: string | null;
  promotionLabel: string | null;
  modifiers: ModifierChoice[];
  uomCode: string | null;
  uomFactorMilli: number | null;
  note: string | null;
  staffUserId: string | null;
}

/** What one sale hook took off the whole cart. */
export interface HookDiscountTotal {
  label: string;
  amount: number;
}

export interface PriceQuote {
  /** In the order of the request. */
  lines: QuotedLine[];
  subtotal: number;
  discountTotal: number;
  taxTotal: number;
  taxInclusive: boolean;
  taxRateBps: number;
  roundingAdjustment: number;
  grandTotal: number;
  /** Every promotion that was used, once. */
  promotions: { id: string; label: string; amount: number }[];
  /** One for each sale hook that gave a discount, also when nothing was left to take it from. */
  hookDiscounts: HookDiscountTotal[];
  /** Null when no code was entered. */
  couponApplied: boolean | null;
}

/** A line as screens get it: none of them tells what the goods have cost. */
export type ShownLine = Omit<QuotedLine, 'unitCost'>;

export interface ShownQuote extends Omit<PriceQuote, 'lines'> {
  lines: ShownLine[];
}

export const withoutCosts = (quote: PriceQuote): ShownQuote => ({
  ...quote,
  lines: quote.lines.map(({ unitCost: _, ...line }) => line),
});
