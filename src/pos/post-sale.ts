import { requireOpenShift } from '../cash/booking-shift.ts';
import { requireBusinessProfile } from '../catalog/catalog-lookups.ts';
import type { PriceQuote, QuotedLine, QuoteRequest } from '../catalog/pricing/quote.ts';
import { quoteCart } from '../catalog/pricing/quote-cart.ts';
import { type PostedSale, saleHooks } from '../catalog/pricing/sale-hooks.ts';
import { scaleMilli } from '../catalog/quantities.ts';
import { requirePermission } from '../core/access.ts';
import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { insertRow } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { notFoundError } from '../core/errors.ts';
import { uuidV7 } from '../core/ids.ts';
import { currentLocationId } from '../core/location.ts';
import { nextDocumentNumber } from '../core/numbers.ts';
import type { RequestContext } from '../core/request-context.ts';
import { isoUtc } from '../core/time.ts';
import { getLiveCustomer } from '../customers/customer-view.ts';
import { recordStockMovement } from '../inventory/ledger.ts';
import { type DiscountApproval, requireDiscountRight } from './discount-approval.ts';
import { completeHeldSale } from './held-sales.ts';
import { checkPayments, createSaleReceivable, recordPayments, spendStoreCredit } from './sale-payments.ts';
import { checkStockAvailable, openPackages, type SoldLine } from './sold-goods.ts';
import { type PaymentInput, storeCreditUsed, type TenderSummary } from './tender.ts';

/** A cart and what was paid for it. */
export interface SaleCheckoutRequest extends QuoteRequest, DiscountApproval {
  /** In the order in which they were given. Those without an amount are left out. */
  payments: readonly PaymentInput[];
  /** Names this attempt to sell: one key is one sale, however often it is sent. */
  idempotencyKey: string;
  /** Lets a named customer owe what is not paid now. */
  allowPayLater: boolean;
  note?: string | null;
  /** The cart put aside, or the order, that this sale pays. */
  heldSaleId?: string | null;
}

export interface SaleCheckoutResult {
  saleId: string;
  number: string;
  grandTotal: number;
  /** Without the change. */
  paidTotal: number;
  changeAmount: number;
  dueAmount: number;
  /** True when the sale had been posted before and nothing new was written. */
  replayed: boolean;
}

/** Turns a cart into a sale, with its stock, money and debts: all of it is written or nothing. */
export function postSale(context: RequestContext, request: SaleCheckoutRequest): SaleCheckoutResult {
  requirePermission(context, 'sales.checkout');
  const { database } = context;
  return runInTransaction(
    database,
    () => findPostedSale(database, request.idempotencyKey) ?? postNewSale(context, request),
  );
}

function findPostedSale(database: AppDatabase, idempotencyKey: string): SaleCheckoutResult | null {
  const sale = database.selectOne<Omit<SaleCheckoutResult, 'replayed'>>(
    `SELECT id AS saleId, number, grand_total AS grandTotal, paid_total AS paidTotal, change_amount AS changeAmount,
       due_amount AS dueAmount
     FROM sales WHERE idempotency_key = ?`,
    [idempotencyKey],
  );
  return sale && { ...sale, replayed: true };
}

/** The first refusal is the one that a cashier reads, so the checks keep their order. */
function postNewSale(context: RequestContext, request: SaleCheckoutRequest): SaleCheckoutResult {
  const { database, session } = context;
  const { customerId = null, heldSaleId } = request;
  const shift = requireOpenShift(context);
  const profile = requireBusinessProfile(context);
  const locationId = currentLocationId(database);
  const now = new Date();
  if (customerId !== null) getLiveCustomer(database, customerId);

  const cart: QuoteRequest = {
    lines: request.lines,
    customerId,
    cartDiscount: request.cartDiscount,
    couponCode: request.couponCode?.trim() || null,
    promotionExcludedKeys: request.promotionExcludedKeys,
  };
  const quote = quoteCart(context, cart, now);
  requireKnownStaff(database, quote.lines);
  for (const hook of saleHooks()) hook.validateSale?.(context, cart, quote, locationId);
  const approvedBy = requireDiscountRight(context, quote, profile.max_cashier_discount_bps, request);

  const payments = request.payments.filter(({ amount }) => amount >= 1);
  const { allowPayLater } = request;
  const tender = checkPayments(database, quote.grandTotal, payments, { customerId, allowPayLater });
  const soldLines = openPackages(database, quote.lines);
  if (profile.allow_negative_stock !== 1) checkStockAvailable(database, soldLines, locationId);

  const sale: PostedSale = {
    id: uuidV7(),
    number: nextDocumentNumber(database, profile.invoice_prefix, { group: 'INV', at: now }),
    at: isoUtc(now),
    locationId,
  };
  insertSale(context, sale, { request, cart, quote, tender, soldLines, shiftId: shift.id });
  for (const soldLine of soldLines) postLine(context, sale, soldLine);
  recordPayments(context, sale, shift.id, payments, tender.change);
  if (customerId !== null) {
    const credit = storeCreditUsed(payments);
    if (credit > 0) spendStoreCredit(context, sale, customerId, credit);
    if (tender.due > 0) createSaleReceivable(database, sale, customerId, tender.due);
  }
  countPromotionUse(database, quote);
  if (heldSaleId) completeHeldSale(context, heldSaleId, sale);
  for (const hook of saleHooks()) hook.afterSalePosted?.(context, sale, cart, quote);

  const { applied: paid, change, due } = tender;
  writeAuditLog(database, session.userId, 'CREATE', 'sales', {
    entityId: sale.id,
    after: {
      number: sale.number,
      grandTotal: quote.grandTotal,
      paid,
      change,
      due,
      discountTotal: quote.discountTotal,
    },
    note: approvedBy === null || approvedBy === session.userId ? null : `Diskon disetujui oleh ${approvedBy}`,
  });
  return {
    saleId: sale.id,
    number: sale.number,
    grandTotal: quote.grandTotal,
    paidTotal: paid,
    changeAmount: change,
    dueAmount: due,
    replayed: false,
  };
}

/** People who have left the store still count: the cart may be older than that. */
function requireKnownStaff(database: AppDatabase, lines: readonly QuotedLine[]): void {
  for (const { staffUserId } of lines) {
    if (staffUserId && !database.selectOne('SELECT 1 FROM users WHERE id = ?', [staffUserId])) {
      throw notFoundError('Staf');
    }
  }
}

interface SaleFigures {
  request: SaleCheckoutRequest;
  cart: QuoteRequest;
  quote: PriceQuote;
  tender: TenderSummary;
  soldLines: readonly SoldLine[];
  shiftId: string;
}

function insertSale(
  { database, session }: RequestContext,
  sale: PostedSale,
  { request, cart, quote, tender, soldLines, shiftId }: SaleFigures,
): void {
  insertRow(database, 'sales', {
    id: sale.id,
    number: sale.number,
    at: sale.at,
    shift_id: shiftId,
    user_id: session.userId,
    customer_id: cart.customerId,
    location_id: sale.locationId,
    status: 'COMPLETED',
    payment_status: tender.due === 0 ? 'PAID' : tender.applied < 1 ? 'UNPAID' : 'PARTIAL',
    subtotal: quote.subtotal,
    discount_total: quote.discountTotal,
    cart_discount_type: cart.cartDiscount?.type,
    cart_discount_value: cart.cartDiscount?.value,
    tax_total: quote.taxTotal,
    tax_inclusive: quote.taxInclusive,
    rounding_adjustment: quote.roundingAdjustment,
    grand_total: quote.grandTotal,
    paid_total: tender.applied,
    change_amount: tender.change,
    due_amount: tender.due,
    cost_total: soldLines.reduce((sum, { line, unitCost }) => sum + scaleMilli(unitCost, line.qtyMilli), 0),
    coupon_code: cart.couponCode,
    note: request.note,
    idempotency_key: request.idempotencyKey,
    created_at: sale.at,
    updated_at: sale.at,
  });
}

function postLine(
  context: RequestContext,
  sale: PostedSale,
  { line, unitCost, components, consumption }: SoldLine,
): void {
  const { database, session } = context;
  const saleItemId = uuidV7();
  insertRow(database, 'sale_items', {
    id: saleItemId,
    sale_id: sale.id,
    variant_id: line.variantId,
    item_type: line.itemType,
    name_snapshot: line.name,
    sku: line.sku,
    qty_milli: line.qtyMilli,
    base_price: line.basePrice,
    unit_price: line.unitPrice,
    line_discount: line.lineDiscount,
    cart_discount_share: line.cartDiscountShare,
    net: line.net,
    tax: line.tax,
    total: line.total,
    cost_snapshot: unitCost,
    promotion_id: line.promotionId,
    note: line.note,
    components_json: components && JSON.stringify(components),
    staff_user_id: line.staffUserId,
    modifiers_json: line.modifiers.length > 0 ? JSON.stringify(line.modifiers) : null,
    uom_code: line.uomCode,
    uom_factor_milli: line.uomFactorMilli,
  });
  for (const { variantId, qtyMilli, unitCost: drawnCost, reason } of consumption) {
    if (qtyMilli === 0) continue;
    recordStockMovement(database, {
      variantId,
      locationId: sale.locationId,
      type: 'SALE',
      qtyMilli: -qtyMilli,
      unitCost: drawnCost,
      refType: 'sale',
      refId: sale.id,
      reason,
      userId: session.userId,
      at: sale.at,
    });
  }
  for (const hook of saleHooks()) hook.afterLinePosted?.(context, sale, line, saleItemId);
}

/** Rules that sale hooks bring along have no row to count on. */
function countPromotionUse(database: AppDatabase, { promotions }: PriceQuote): void {
  for (const { id } of promotions) {
    database.execute('UPDATE promotions SET usage_count = usage_count + 1 WHERE id = ?', [id]);
  }
}
