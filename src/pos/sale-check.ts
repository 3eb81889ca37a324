import { requireOpenShift } from '../cash/booking-shift.ts';
import { timeInDrawer } from '../cash/drawer-time.ts';
import type { PriceQuote, QuoteRequest } from '../catalog/pricing/quote.ts';
import { saleHooks } from '../catalog/pricing/sale-hooks.ts';
import { AppError } from '../core/errors.ts';
import { formatRupiah } from '../core/formats.ts';
import { currentLocationId } from '../core/location.ts';
import type { RequestContext } from '../core/request-context.ts';
import { maySellBelowZero, requireBusinessProfile } from '../core/settings.ts';
import { trimOrNull } from '../core/texts.ts';
import { getLiveCustomer } from '../customers/customer-view.ts';
import { requireUserExists } from '../staff/user-exists.ts';
import { type DiscountApproval, requireDiscountRight } from './discount-approval.ts';
import { quoteSale } from './quote-sale.ts';
import { checkPayments } from './sale-payments.ts';
import { checkStockAvailable, loadSoldLines, type SoldLine } from './sold-goods.ts';
import type { PaymentInput, TenderSummary } from './tender.ts';

/** A cart and what was paid for it. */
export interface SaleCheckoutRequest extends QuoteRequest, DiscountApproval {
  /** In the order in which they were given. Those without an amount are left out. */
  payments: readonly PaymentInput[];
  /** Names this attempt to sell: one key is one sale, however often it is sent. */
  idempotencyKey: string;
  /** Lets a named customer owe what is not paid now. */
  allowPayLater: boolean;
  /** What the customer was told to pay. At any other price nothing is sold. */
  agreedTotal?: number | undefined;
  note?: string | null;
  /** The cart put aside, or the order, that this sale pays. */
  heldSaleId?: string | null;
  /** What the customer had left here and fetches with this sale. */
  serviceOrderId?: string;
}

/** A sale that nothing speaks against any more. */
export interface CheckedSale {
  at: Date;
  locationId: string;
  shiftId: string;
  invoicePrefix: string;
  cart: QuoteRequest;
  quote: PriceQuote;
  soldLines: readonly SoldLine[];
  /** Who answers for its discounts, when somebody had to. */
  discountApprovedBy: string | null;
  payments: readonly PaymentInput[];
  tender: TenderSummary;
}

/** Prices a cart and looks for whatever forbids its sale. The cashier reads the first refusal: the order matters. */
export function checkSale(context: RequestContext, request: SaleCheckoutRequest): CheckedSale {
  const { database } = context;
  const { lines, customerId = null, cartDiscount, promotionExcludedKeys, agreedBefore, allowPayLater } = request;
  const shift = requireOpenShift(context);
  const profile = requireBusinessProfile(context);
  const locationId = currentLocationId(database);
  const at = new Date(timeInDrawer(database, shift.id));
  if (customerId !== null) getLiveCustomer(database, customerId);

  const couponCode = trimOrNull(request.couponCode);
  const cart: QuoteRequest = { lines, customerId, cartDiscount, couponCode, promotionExcludedKeys, agreedBefore };
  // By the clock that the payment sheet has gone by, though the sale may get a later time for its drawer's sake.
  const quote = quoteSale(context, cart);
  for (const { staffUserId } of quote.lines) requireUserExists(database, staffUserId || null);
  for (const hook of saleHooks()) hook.validateSale?.(context, cart, quote, locationId);
  requireAgreedTotal(quote.grandTotal, request.agreedTotal);
  const discountApprovedBy = requireDiscountRight(context, quote, request);

  const payments = request.payments.filter(({ amount }) => amount >= 1);
  const tender = checkPayments(database, quote.grandTotal, payments, { customerId, allowPayLater, agreedBefore });
  const soldLines = loadSoldLines(database, quote.lines, locationId);
  // What was agreed before is on the customer's vehicle already.
  if (!agreedBefore && !maySellBelowZero(context)) checkStockAvailable(database, soldLines, locationId);
  return {
    at,
    locationId,
    shiftId: shift.id,
    invoicePrefix: profile.invoice_prefix,
    cart,
    quote,
    soldLines,
    discountApprovedBy,
    payments,
    tender,
  };
}

/** Somebody may have changed a price while the customer was looking for their money. */
export function requireAgreedTotal(total: number, agreedTotal = total): void {
  if (total === agreedTotal) return;
  throw new AppError(
    'PRICE_CHANGED',
    `Belum disimpan: totalnya sekarang ${formatRupiah(total)}. Beri tahu pelanggan, lalu tekan "Pakai total baru".`,
  );
}
