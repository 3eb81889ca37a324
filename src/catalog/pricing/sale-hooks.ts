import type { AppDatabase } from '../../core/database/database.ts';
import type { RequestContext } from '../../core/request-context.ts';
import type { Row } from '../../core/schema/contract.ts';
import type { PromotionRule } from './promotions.ts';
import type { PriceQuote, QuotedLine, QuoteRequest } from './quote.ts';

/**
 * What a module above the catalogue adds to every sale. A hook decides by itself whether it has anything to do. From
 * `validateSale` on it works inside the sale's transaction, and what it throws undoes the sale.
 */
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
  /** Before anything of the sale is written: the place to refuse it. */
  validateSale?(context: RequestContext, request: QuoteRequest, quote: PriceQuote, locationId: string): void;
  /** After each line, when its own goods have left the stock. */
  afterLinePosted?(context: RequestContext, sale: PostedSale, line: QuotedLine, saleItemId: string): void;
  /** After the lines, the payments and all that follows from them. */
  afterSalePosted?(context: RequestContext, sale: PostedSale, request: QuoteRequest, quote: PriceQuote): void;
  /** Why goods of a sale can't come back now, by a return or a void; null when nothing speaks against it. */
  returnObstacle?(
    database: AppDatabase,
    saleId: string,
    returned: readonly Pick<RefundedLine, 'item' | 'qtyMilli'>[],
  ): string | null;
  /**
   * After each returned line, when its own goods are back in the stock and the sale's refunded total holds the whole
   * refund. The sale comes as it was before.
   */
  afterRefundLine?(context: RequestContext, refund: PostedRefund, line: RefundedLine, sale: Row<'sales'>): void;
  /**
   * After the sale was marked as voided. Its row comes as it was before, its lines in their order. A phone may void a sale
   * that it only half knows: then this comes again with the rest, and leaves alone what was undone before.
   */
  afterSaleVoided?(context: RequestContext, sale: Row<'sales'>, items: readonly Row<'sale_items'>[], at: string): void;
}

/** A sale that is being written. */
export interface PostedSale {
  id: string;
  number: string;
  at: string;
  locationId: string;
}

/** A return that is being written. */
export interface PostedRefund {
  id: string;
  number: string;
  at: string;
  /** The outlet that takes the goods. */
  locationId: string;
}

export interface RefundedLine {
  /** As it was before the refund. */
  item: Row<'sale_items'>;
  /** What comes back now, in base units. */
  qtyMilli: number;
  /** Whether the goods go back to the stock. */
  restock: boolean;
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

/** The first reason of a hook that keeps goods of a sale from coming back, or null. */
export const returnObstacle = (...asked: Parameters<NonNullable<SaleHook['returnObstacle']>>): string | null =>
  registered.map((hook) => hook.returnObstacle?.(...asked) ?? null).find((reason) => reason !== null) ?? null;
