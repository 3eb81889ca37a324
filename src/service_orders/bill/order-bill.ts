import type { DiscountValue } from '../../catalog/pricing/cart-totals.ts';
import type { PriceQuote, SaleLineInput } from '../../catalog/pricing/quote.ts';
import { quoteCart } from '../../catalog/pricing/quote-cart.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { sumOf } from '../../core/sum-of.ts';
import { firstLetters } from '../../core/texts.ts';
import { catchAllVariantId, catchAllVariantIds } from '../catch-all-variants.ts';
import type { OrderLine, ServiceOrder } from '../order-records.ts';
import { allocateLaundryQuota, type QuotaUse } from '../other-trades/laundry-quota.ts';
import { mechanicOfLine } from '../take-on-work.ts';
import { type Reduction, splitFreeAndDiscount } from './order-discount.ts';

/** An order's lines as a cart, with what it comes to: what the customer reads is what the pickup posts. */
export interface OrderBill extends Reduction {
  cart: SaleLineInput[];
  quota: QuotaUse | null;
  /** What discounts on the whole bill are taken from. */
  subtotal: number;
  quote: PriceQuote;
}

interface BillTerms {
  discount: DiscountValue | null;
  /** What a full stamp card takes off. */
  free?: number;
  /** Whether packages that the customer has bought may pay a part. */
  useQuota?: boolean;
  /** Whether it is told to somebody who will pay another day. */
  forLater?: boolean;
}

/** Prices are those of the order, whatever the catalogue asks by now; tax, promotions and rounding are those of a sale. */
export function billServiceOrder(
  context: RequestContext,
  order: ServiceOrder,
  lines: readonly OrderLine[],
  { discount, free = 0, useQuota = true, forLater = false }: BillTerms,
): OrderBill {
  const { cart, quota } = buildQuoteLines(context, order, lines, useQuota);
  const request = { lines: cart, customerId: order.customer_id, agreedBefore: true, forLater };
  const quote = quoteCart(context, request);
  const subtotal = quoteSubtotal(quote);
  const reduction = splitFreeAndDiscount(free, subtotal, discount);
  const { cartDiscount } = reduction;
  const finalQuote = cartDiscount ? quoteCart(context, { ...request, cartDiscount }) : quote;
  return { cart, quota, subtotal, quote: finalQuote, ...reduction };
}

/** Before tax, after what each line has lost by itself. */
const quoteSubtotal = ({ lines }: PriceQuote): number =>
  sumOf(lines.map(({ gross, lineDiscount }) => gross - lineDiscount));

function buildQuoteLines(
  { database }: RequestContext,
  order: ServiceOrder,
  lines: readonly OrderLine[],
  useQuota: boolean,
): Pick<OrderBill, 'cart' | 'quota'> {
  const quota = useQuota ? allocateLaundryQuota(database, order, lines) : null;
  const catchAlls = catchAllVariantIds(database);
  const cart = lines.map((line) => ({
    key: line.id,
    variantId: line.variant_id ?? catchAllVariantId(database, 'NONE'),
    qtyMilli: line.qty_milli,
    priceOverride: line.unit_price,
    fixedReduction: quota?.covered.get(line.id)?.quotaValue ?? null,
    note: ownTextOf(line, catchAlls),
    staffUserId: mechanicOfLine(line, order.assignee_user_id),
  }));
  return { cart, quota };
}

/** What a line says where the catalogue has no name for it, as the sale keeps it; null for all others. */
export function ownTextOf({ variant_id, description }: OrderLine, catchAlls: ReadonlySet<string>): string | null {
  if (variant_id !== null && !catchAlls.has(variant_id)) return null;
  return firstLetters(description, 200);
}
