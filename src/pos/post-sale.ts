import type { PriceQuote } from '../catalog/pricing/quote.ts';
import { type PostedSale, saleHooks } from '../catalog/pricing/sale-hooks.ts';
import { scaleMilli } from '../catalog/quantities.ts';
import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { insertRow } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { uuidV7 } from '../core/ids.ts';
import { nextDocumentNumber } from '../core/numbers.ts';
import type { RequestContext } from '../core/request-context.ts';
import { sumOf } from '../core/sum-of.ts';
import { isoUtc } from '../core/time.ts';
import { recordStockMovement } from '../inventory/ledger.ts';
import { completeHeldSale } from './held-sales.ts';
import { type CheckedSale, checkSale, type SaleCheckoutRequest } from './sale-check.ts';
import { createSaleReceivable, recordPayments, spendStoreCredit } from './sale-payments.ts';
import type { SoldLine } from './sold-goods.ts';
import { storeCreditUsed } from './tender.ts';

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

/**
 * Turns a cart into a sale, with its stock, money and debts: all of it is written or nothing. Takes the caller's word
 * for prices and for who has approved a discount, so screens sell through `sellCart`.
 */
export function postSale(context: RequestContext, request: SaleCheckoutRequest): SaleCheckoutResult {
  const { database } = context;
  return runInTransaction(
    database,
    () => findPostedSale(context, request.idempotencyKey) ?? postNewSale(context, request),
  );
}

/** The sale that was made with a key, for who never saw the answer. */
export function findPostedSale({ database }: RequestContext, idempotencyKey: string): SaleCheckoutResult | null {
  const sale = database.selectOne<Omit<SaleCheckoutResult, 'replayed'>>(
    `SELECT id AS saleId, number, grand_total AS grandTotal, paid_total AS paidTotal, change_amount AS changeAmount,
       due_amount AS dueAmount
     FROM sales WHERE idempotency_key = ?`,
    [idempotencyKey],
  );
  return sale && { ...sale, replayed: true };
}

function postNewSale(context: RequestContext, request: SaleCheckoutRequest): SaleCheckoutResult {
  const { database, session } = context;
  const checked = checkSale(context, request);
  const { at, cart, quote, payments, tender, discountApprovedBy } = checked;
  const sale: PostedSale = {
    id: uuidV7(),
    number: nextDocumentNumber(database, checked.invoicePrefix, { group: 'INV', at }),
    at: isoUtc(at),
    locationId: checked.locationId,
  };
  insertSale(context, sale, request, checked);
  for (const soldLine of checked.soldLines) postLine(context, sale, soldLine);
  recordPayments(context, sale, checked.shiftId, payments, tender.change);
  if (cart.customerId) {
    const credit = storeCreditUsed(payments);
    if (credit > 0) spendStoreCredit(context, sale, cart.customerId, credit);
    if (tender.due > 0) createSaleReceivable(database, sale, cart.customerId, tender.due);
  }
  countPromotionUse(database, quote);
  if (request.heldSaleId) completeHeldSale(context, request.heldSaleId, sale);
  for (const hook of saleHooks()) hook.afterSalePosted?.(context, sale, cart, quote);

  const { number } = sale;
  const { grandTotal, discountTotal } = quote;
  const { applied: paid, change, due } = tender;
  const isApprovedByOther = discountApprovedBy !== null && discountApprovedBy !== session.userId;
  writeAuditLog(database, session.userId, 'CREATE', 'sales', {
    entityId: sale.id,
    after: { number, grandTotal, paid, change, due, discountTotal },
    note: isApprovedByOther ? `Diskon disetujui oleh ${discountApprovedBy}` : null,
  });
  return {
    saleId: sale.id,
    number,
    grandTotal,
    paidTotal: paid,
    changeAmount: change,
    dueAmount: due,
    replayed: false,
  };
}

function insertSale(
  { database, session }: RequestContext,
  sale: PostedSale,
  { note, idempotencyKey, serviceOrderId }: SaleCheckoutRequest,
  { shiftId, cart, quote, soldLines, tender }: CheckedSale,
): void {
  insertRow(database, 'sales', {
    id: sale.id,
    number: sale.number,
    at: sale.at,
    shift_id: shiftId,
    user_id: session.userId,
    customer_id: cart.customerId,
    location_id: sale.locationId,
    payment_status: tender.due === 0 ? 'PAID' : tender.applied < 1 ? 'UNPAID' : 'PARTIAL',
    subtotal: quote.subtotal,
    discount_total: quote.discountTotal,
    cart_discount_type: cart.cartDiscount?.type,
    cart_discount_value: cart.cartDiscount?.value,
    tax_total: quote.taxTotal,
    tax_inclusive: quote.taxInclusive,
    tax_rate_bps: quote.taxRateBps,
    rounding_adjustment: quote.roundingAdjustment,
    grand_total: quote.grandTotal,
    paid_total: tender.applied,
    change_amount: tender.change,
    due_amount: tender.due,
    cost_total: sumOf(soldLines.map(({ line, unitCost }) => scaleMilli(unitCost, line.qtyMilli))),
    coupon_code: cart.couponCode,
    note,
    idempotency_key: idempotencyKey,
    created_at: sale.at,
    updated_at: sale.at,
    service_order_id: serviceOrderId,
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
