import { roundHalfAwayFromZero } from '../../core/formats.ts';
import { scaleMilli } from '../quantities.ts';
import { atMost, type CartTerms, cartTotals, type LineTotals } from './cart-totals.ts';
import { couponApplied, splitTokens } from './coupon-codes.ts';
import { type LinePrice, type PriceList, priceLine } from './line-price.ts';
import { bestPromotion, type PromotionRule, promotionEligible, runsAlways } from './promotions.ts';
import type { HookDiscountTotal, PriceQuote, QuotedLine, QuoteRequest, SaleLineInput } from './quote.ts';
import type { HookDiscount, HookDiscountLine } from './sale-hooks.ts';

/** The store's side of a quote, as it stands at the time of the sale. */
export interface SaleTerms extends Omit<CartTerms, 'cartDiscount'> {
  at: Date;
  prices: PriceList;
  promotions: readonly PromotionRule[];
  /** What sale hooks say of single lines, by line key. */
  hookPrices: ReadonlyMap<string, number>;
  hookLabels: ReadonlyMap<string, string>;
  /** Each sale hook's answer to what it takes off, asked in turn. */
  hookDiscounts: readonly ((lines: readonly HookDiscountLine[]) => HookDiscount | null)[];
}

/** A line on its way through the quote. */
interface OpenLine extends LinePrice {
  input: SaleLineInput;
  gross: number;
  excluded: boolean;
  promotion: PromotionRule | null;
  /** What the promotion takes off, or the fixed reduction in its place. */
  reduction: number;
  hookDiscount: number;
}

export function priceCart(request: QuoteRequest, terms: SaleTerms): PriceQuote {
  const couponCodes = splitTokens(request.couponCode);
  const promotions = terms.promotions.filter(
    (promotion) => promotionEligible(promotion, terms.at, couponCodes) && (!request.forLater || runsAlways(promotion)),
  );
  const cart = request.lines.map((input): OpenLine => {
    const price = priceLine(input, terms.prices, terms.hookPrices.get(input.key));
    const gross = scaleMilli(price.unitPrice, input.qtyMilli);
    const excluded = request.promotionExcludedKeys?.has(input.key) ?? false;
    const reduced = excluded ? unreduced : automaticReduction(input, price, gross, promotions);
    return { input, gross, excluded, hookDiscount: 0, ...price, ...reduced };
  });
  const hookDiscounts = takeHookDiscounts(cart, terms.hookDiscounts);

  const totals = cartTotals(
    cart.map(({ input, unitPrice, variant, excluded, reduction, hookDiscount }) => ({
      key: input.key,
      unitPrice,
      qtyMilli: input.qtyMilli,
      isTaxable: variant.isTaxable,
      discount: input.discount ?? null,
      promotionDiscount: reduction + hookDiscount,
      excluded,
    })),
    { ...terms, cartDiscount: request.cartDiscount ?? null },
  );
  return {
    ...totals,
    lines: cart.map((line, index) =>
      quotedLine(line, totals.lines[index] as LineTotals, terms.hookLabels.get(line.input.key) ?? null),
    ),
    taxInclusive: terms.taxInclusive,
    taxRateBps: terms.taxRateBps,
    promotions: promotionTotals(cart),
    hookDiscounts,
    couponApplied: couponApplied(
      couponCodes,
      cart.map(({ promotion }) => promotion?.code),
      hookDiscounts,
    ),
  };
}

const unreduced = { promotion: null, reduction: 0 };

function automaticReduction(
  input: SaleLineInput,
  { variant, unit, unitPrice, qtyMilli }: LinePrice,
  gross: number,
  promotions: readonly PromotionRule[],
): Pick<OpenLine, 'promotion' | 'reduction'> {
  if (input.fixedReduction != null) return { promotion: null, reduction: atMost(gross, input.fixedReduction) };
  const best = bestPromotion(promotions, {
    variantId: variant.id,
    categoryId: variant.categoryId,
    price: unit ? roundHalfAwayFromZero((unitPrice * 1000) / unit.factorMilli) : unitPrice,
    qtyMilli,
  });
  return best ? { promotion: best.promotion, reduction: atMost(gross, best.discount) } : unreduced;
}

/** Lets the hooks take their discounts one after another, each from what the ones before have left. */
function takeHookDiscounts(cart: readonly OpenLine[], hooks: SaleTerms['hookDiscounts']): HookDiscountTotal[] {
  const open = cart.filter(({ excluded }) => !excluded);
  const totals: HookDiscountTotal[] = [];
  for (const hookDiscount of hooks) {
    const discount = hookDiscount(
      open.map(({ input, gross, reduction, hookDiscount }) => ({
        key: input.key,
        variantId: input.variantId,
        gross,
        alreadyDiscounted: reduction + hookDiscount,
      })),
    );
    if (!discount) continue;
    let amount = 0;
    for (const line of open) {
      const left = line.gross - line.reduction - line.hookDiscount;
      const granted = atMost(left, discount.amounts.get(line.input.key) ?? 0);
      line.hookDiscount += granted;
      amount += granted;
    }
    totals.push({ label: discount.label, amount });
  }
  return totals;
}

function promotionTotals(cart: readonly OpenLine[]): PriceQuote['promotions'] {
  const totals = new Map<string, PriceQuote['promotions'][number]>();
  for (const { promotion, reduction } of cart) {
    if (!promotion) continue;
    const amount = (totals.get(promotion.id)?.amount ?? 0) + reduction;
    totals.set(promotion.id, { id: promotion.id, label: promotion.name, amount });
  }
  return [...totals.values()];
}

function quotedLine(line: OpenLine, totals: LineTotals, hookLabel: string | null): QuotedLine {
  const { input, variant, unit, promotion, reduction, hookDiscount } = line;
  return {
    variantId: variant.id,
    itemType: variant.itemType,
    name: variant.name,
    sku: variant.sku,
    unitCode: unit?.code ?? variant.unitCode,
    isDivisible: unit === null && variant.isDivisible,
    qtyMilli: line.qtyMilli,
    enteredQtyMilli: input.qtyMilli,
    basePrice: line.basePrice,
    unitPrice: line.unitPrice,
    unitCost: variant.unitCost,
    promotionDiscount: reduction + hookDiscount,
    promotionId: promotion?.id ?? null,
    promotionLabel: promotion?.name ?? hookLabel ?? (reduction > 0 ? 'Promo toko online' : null),
    modifiers: line.modifiers,
    uomCode: unit?.code ?? null,
    uomFactorMilli: unit?.factorMilli ?? null,
    note: input.note ?? hookLabel,
    staffUserId: input.staffUserId ?? null,
    ...totals,
  };
}
