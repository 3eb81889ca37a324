import type { RequestContext } from '../../core/request-context.ts';
import type { PromotionRule } from './promotions.ts';
import type { QuoteRequest } from './quote.ts';

/** What a module above the catalogue adds to every sale. A hook decides by itself whether it has anything to do. */
export interface SaleHook {
  /** Before any line is priced. */
  quoteExtras?(context: RequestContext, request: QuoteRequest, at: Date): HookQuoteExtras | null;
  /** When promotions are settled, and before anybody's own discount. */
  quoteDiscount?(
    context: RequestContext,
    request: QuoteRequest,
    at: Date,
    lines: readonly HookDiscountLine[],
  ): HookDiscount | null;
}

export interface HookQuoteExtras {
  /** Line key to the whole price of one unit, options included. */
  priceOverrides?: ReadonlyMap<string, number>;
  /** Line key to the text that tells why; it becomes the note of a line that has none. */
  labels?: ReadonlyMap<string, string>;
  promotions?: readonly PromotionRule[];
}

/** A line from which a hook may take something off. */
export interface HookDiscountLine {
  key: string;
  variantId: string;
  gross: number;
  alreadyDiscounted: number;
}

export interface HookDiscount {
  /** Line key to rupiah; a line never gives more than it has left. */
  amounts: ReadonlyMap<string, number>;
  label: string;
}

let registered: readonly SaleHook[] = [];

/** Start-up names all hooks at once, since their order decides who comes first at every step of a sale. */
export function registerSaleHooks(hooks: readonly SaleHook[]): void {
  registered = hooks;
}

export const saleHooks = (): readonly SaleHook[] => registered;
