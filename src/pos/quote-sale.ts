import type { PriceQuote, QuoteRequest } from '../catalog/pricing/quote.ts';
import { quoteCart } from '../catalog/pricing/quote-cart.ts';
import { requireWholeUnits } from '../catalog/quantities.ts';
import type { RequestContext } from '../core/request-context.ts';

/** Prices what is about to be sold. Half a piece has a price, but can be sold only where that was agreed before. */
export function quoteSale(context: RequestContext, request: QuoteRequest): PriceQuote {
  const quote = quoteCart(context, request);
  if (request.agreedBefore) return quote;
  for (const { isDivisible, enteredQtyMilli, unitCode } of quote.lines) {
    if (!isDivisible) requireWholeUnits(enteredQtyMilli, unitCode);
  }
  return quote;
}
