import type { PriceQuote, QuotedLine, QuoteRequest } from '../../catalog/pricing/quote.ts';
import { roundHalfAwayFromZero } from '../../core/formats.ts';
import { sumOf } from '../../core/sum-of.ts';
import { type BillRound, mergeLines, sumDiscounts } from './table-bill.ts';

/** The line as which a table's service charge is sold. */
export const serviceChargeKey = 'fnb-service-charge';

/**
 * What some lines of a cart come to, with their part of the service charge. The links lead from the lines to what the
 * guest has ordered; null when none of it is in the cart.
 */
export function billRound(
  { lines: cart }: Pick<QuoteRequest, 'lines'>,
  quote: PriceQuote,
  links: ReadonlyMap<string, string>,
  paid: boolean,
): BillRound | null {
  const keyed = quote.lines.map((line, index) => ({ ...line, key: cart[index]?.key ?? '' }));
  const goods = keyed.filter(({ key }) => key !== serviceChargeKey);
  const charge = keyed.find(({ key }) => key === serviceChargeKey);
  const chosen = goods.filter(({ key }) => links.has(key));
  if (chosen.length === 0) return null;

  const [base, part] = [totalOf(goods, 'net'), totalOf(chosen, 'net')];
  const shareOf = (amount = 0): number => {
    if (chosen.length === goods.length) return amount;
    return base < 1 ? 0 : roundHalfAwayFromZero((amount * part) / base);
  };
  const rounding = shareOf(quote.roundingAdjustment);
  return {
    subtotal: totalOf(chosen, 'gross'),
    discount: totalOf(chosen, 'gross') - part,
    serviceCharge: shareOf(charge?.net),
    tax: shareOf(charge?.tax) + totalOf(chosen, 'tax'),
    rounding,
    total: totalOf(chosen, 'total') + shareOf(charge?.total) + rounding,
    discounts: sumDiscounts(chosen.flatMap((line) => discountsOf(line, quote))),
    lines: mergeLines(
      chosen.map(({ key, unitPrice, qtyMilli, gross, net, total }) => ({
        id: links.get(key) as string,
        unitPrice,
        qtyMilli,
        discount: gross - net,
        total,
        ...(paid && { paid }),
      })),
    ),
  };
}

const totalOf = (lines: readonly QuotedLine[], part: 'gross' | 'net' | 'tax' | 'total'): number =>
  sumOf(lines.map((line) => line[part]));

/** Apart from what the cashier gave, each goes by the name of its promotion. */
function discountsOf(
  { gross, net, lineDiscount, cartDiscountShare, promotionDiscount, promotionLabel }: QuotedLine,
  { hookDiscounts }: PriceQuote,
): BillRound['discounts'] {
  const hookLabels = hookDiscounts.filter(({ amount }) => amount > 0).map(({ label }) => label);
  const promotion = Math.min(promotionDiscount, gross - net);
  return [
    { label: promotionLabel ?? (hookLabels.join(', ') || 'Promo'), amount: promotion },
    { label: 'Diskon kasir', amount: lineDiscount - promotion + cartDiscountShare },
  ];
}
