import { type ShownLine, type ShownQuote, withoutCosts } from '../catalog/pricing/quote.ts';
import { loadVariantSummary } from '../catalog/variant-summary.ts';
import { hasPermission } from '../core/access.ts';
import { AppError } from '../core/errors.ts';
import { currentLocationId } from '../core/location.ts';
import type { RequestContext } from '../core/request-context.ts';
import { loyaltySnapshot } from '../customers/loyalty/loyalty-snapshot.ts';
import { type UsableVoucher, usableVouchers } from '../customers/loyalty/loyalty-vouchers.ts';
import type { Cart, CartLine } from './cart.ts';
import { cartQuoteRequest } from './cart-quote.ts';
import { quoteSale } from './quote-sale.ts';
import { findShortGoods, lineStockConsumption } from './sold-goods.ts';

/** Everything that the cashier's screen shows of a cart. */
export interface CashierCart {
  customer: CartCustomer | null;
  /** Null without goods, and while something keeps the cart from being sold. */
  quote: CartQuote | null;
  /** What keeps it from being sold. */
  problem: string | null;
  /** The lines to take out, so that the others can be sold. */
  refused: RefusedLine[];
  mayGiveDiscount: boolean;
  mayPickCustomer: boolean;
  /** There are codes that customers can have. */
  takesCoupons: boolean;
}

interface CartCustomer {
  id: string;
  name: string;
  /** "Member M00000012 · Gold · 40 poin" */
  membership: string;
  /** Those that can be traded for store credit or a reward. */
  spendablePoints: number;
  /** The points that this sale earns. */
  earnedPoints: number;
  /** Those that can be used now. */
  vouchers: UsableVoucher[];
}

export interface CartQuote extends Omit<ShownQuote, 'lines'> {
  lines: PricedCartLine[];
  fees: ShownLine[];
}

export interface PricedCartLine extends ShownLine {
  line: CartLine;
  /** What there is of the goods, when the cart holds more of them. */
  shortStockMilli: number | null;
}

interface RefusedLine {
  line: CartLine;
  name: string;
}

/** Prices a cart anew. Goods that can't be sold are an answer and no failure: the cashier can put that right. */
export function loadCashierCart(context: RequestContext, cart: Cart): CashierCart {
  const priced = priceCashierCart(context, cart);
  return {
    ...priced,
    customer: cartCustomer(context, cart.customerId, priced.quote?.grandTotal),
    mayGiveDiscount: hasPermission(context, 'sales.discount'),
    mayPickCustomer: hasPermission(context, 'customers.view'),
    takesCoupons: hasCoupons(context),
  };
}

const hasCoupons = ({ database }: RequestContext): boolean =>
  database.selectOne(
    `SELECT 1 FROM promotions WHERE code <> '' AND active = 1 AND deleted_at IS NULL
     UNION ALL SELECT 1 FROM loyalty_vouchers WHERE status = 'ACTIVE' LIMIT 1`,
  ) !== null;

function priceCashierCart(context: RequestContext, cart: Cart): Pick<CashierCart, 'quote' | 'problem' | 'refused'> {
  const { database } = context;
  if (cart.lines.length === 0) return { quote: null, problem: null, refused: [] };
  try {
    const quote = quoteSale(context, cartQuoteRequest(database, cart));
    const needed = quote.lines.slice(0, cart.lines.length).flatMap(lineStockConsumption);
    const shortGoods = findShortGoods(database, needed, currentLocationId(database));
    const shown = withoutCosts(quote);
    const lines = shown.lines.slice(0, cart.lines.length).map((quoted, index) => ({
      ...quoted,
      line: cart.lines[index] as CartLine,
      shortStockMilli: shortGoods.get(quoted.variantId) ?? null,
    }));
    return { quote: { ...shown, lines, fees: shown.lines.slice(cart.lines.length) }, problem: null, refused: [] };
  } catch (error) {
    if (!(error instanceof AppError)) throw error;
    return { quote: null, problem: error.message, refused: findRefusedLines(context, cart.lines) };
  }
}

/** Such as goods that were deleted on another device since they came into the cart. */
function findRefusedLines(context: RequestContext, lines: readonly CartLine[]): RefusedLine[] {
  return lines
    .filter((line) => !canBePriced(context, line))
    .map((line) => ({
      line,
      name: loadVariantSummary(context.database, line.variantId)?.label ?? line.variantId,
    }));
}

function canBePriced(context: RequestContext, line: CartLine): boolean {
  try {
    quoteSale(context, { lines: [{ ...line, key: 'alone' }] });
    return true;
  } catch {
    return false;
  }
}

function cartCustomer(context: RequestContext, customerId: string | null, spent?: number): CartCustomer | null {
  const { enabled, customer } = loyaltySnapshot(context.database, customerId, spent);
  if (customerId === null || !customer) return null;
  const { name, tierName, points, earnPreview: earnedPoints } = customer;
  // A scanned member card also brings the customer to those who may not look customers up.
  if (!hasPermission(context, 'customers.view'))
    return { id: customerId, name, membership: '', spendablePoints: 0, earnedPoints, vouchers: [] };
  const member = context.database.selectOne<{ member_no: string | null }>(
    'SELECT member_no FROM customers WHERE id = ?',
    [customerId],
  );
  const membership = [member?.member_no && `Member ${member.member_no}`, tierName, enabled && `${points} poin`];
  return {
    id: customerId,
    name,
    membership: membership.filter(Boolean).join(' · '),
    spendablePoints: enabled ? points : 0,
    earnedPoints,
    vouchers: enabled ? usableVouchers(context, customerId) : [],
  };
}
