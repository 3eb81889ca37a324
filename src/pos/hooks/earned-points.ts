import type { PriceQuote, QuoteRequest } from '../../catalog/pricing/quote.ts';
import type { PostedRefund, PostedSale, RefundedLine, SaleHook } from '../../catalog/pricing/sale-hooks.ts';
import { memberIdOf } from '../../core/config/walk-in-customer.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { hasTable } from '../../core/database/rows.ts';
import { groupThousands, roundHalfAwayFromZero } from '../../core/formats.ts';
import { voidEntryId } from '../../core/ids.ts';
import type { RequestContext } from '../../core/request-context.ts';
import type { Row } from '../../core/schema/contract.ts';
import { isModuleOn } from '../../core/settings.ts';
import { sumOf } from '../../core/sum-of.ts';
import { addLoyaltyPoints, loyaltyPointsByRef } from '../../customers/loyalty/loyalty-points.ts';
import { isLoyaltyEnabled, loadLoyaltySettings } from '../../customers/loyalty/loyalty-settings.ts';
import { pointsEarned } from '../../customers/loyalty/loyalty-snapshot.ts';
import { giftCardSku, setCustomerTier } from '../../customers/loyalty/member-tier.ts';

/** A member earns points with what they pay, and loses them with what they bring back. */
export const earnedPointsHook: SaleHook = {
  afterSalePosted: earnPoints,
  afterRefundLine: takeBackPointsOfReturn,
  afterSaleVoided: takeBackPoints,
};

function earnPoints(
  context: RequestContext,
  sale: PostedSale,
  request: QuoteRequest,
  { grandTotal, lines }: PriceQuote,
): void {
  const { database } = context;
  const customerId = memberIdOf(request.customerId);
  if (!customerId || !isLoyaltyEnabled(database)) return;
  const settings = loadLoyaltySettings(database);
  // The sale that lifts a member already earns at the new tier.
  const tier = setCustomerTier(database, customerId, settings);
  const giftCards = sumOf(lines.filter(({ sku }) => sku === giftCardSku).map(({ total }) => total));
  const spent = grandTotal - paidFromBalance(database, sale.id) - giftCards;
  const points = pointsEarned(settings, tier?.code ?? null, spent);
  if (points === 0) return;
  const multiplier = tier && tier.multiplierBps !== 10_000 ? ` · ${tier.name} ×${tier.multiplierBps / 10_000}` : '';
  addLoyaltyPoints(context, {
    customerId,
    points,
    kind: 'EARN',
    refType: 'sale',
    refId: sale.id,
    note: `${sale.number} · Rp${groupThousands(spent)}${multiplier}`,
    at: sale.at,
  });
}

/** Without the deposit of the order that is sold: that lies in the balance, too, but was paid for just this. */
function paidFromBalance(database: AppDatabase, saleId: string): number {
  const deposit = hasTable(database, 'service_orders')
    ? '(SELECT max(0, deposit_amount) FROM service_orders WHERE id = (SELECT service_order_id FROM sales WHERE id = ?1))'
    : 'NULL';
  const { amount } = database.selectOne(
    `SELECT total(amount) - coalesce(${deposit}, 0) AS amount
     FROM payments WHERE sale_id = ?1 AND method = 'STORE_CREDIT'`,
    [saleId],
  ) as { amount: number };
  return Math.max(0, amount);
}

/** In proportion to all that has come back so far, so that many small returns lose no point and take none twice. */
function takeBackPointsOfReturn(
  context: RequestContext,
  refund: PostedRefund,
  line: RefundedLine,
  { id, number, customer_id: customerId, grand_total: grandTotal }: Row<'sales'>,
): void {
  if (customerId === null || grandTotal <= 0) return;
  const { database } = context;
  const earned = loyaltyPointsByRef(database, { customerId, refType: 'sale', refId: id });
  if (earned <= 0) return;
  const takenBack = -loyaltyPointsByRef(database, { customerId, refType: 'sale_refund', refId: id });
  const due = roundHalfAwayFromZero((earned * Math.min(grandTotal, returnedValue(database, id))) / grandTotal);
  if (due !== takenBack) {
    addLoyaltyPoints(context, {
      id: voidEntryId(refund.id, line.item.id, 'points'),
      customerId,
      points: takenBack - due,
      kind: 'REVERSAL',
      refType: 'sale_refund',
      refId: id,
      note: `Retur ${refund.number} (${number})`,
      at: refund.at,
    });
  }
  if (isModuleOn(database, 'loyalty')) setCustomerTier(database, customerId);
}

const returnedValue = (database: AppDatabase, saleId: string): number =>
  database.selectOne<{ total: number }>(
    'SELECT sum(i.amount) AS total FROM refunds r JOIN refund_items i ON i.refund_id = r.id WHERE r.sale_id = ?',
    [saleId],
  )?.total ?? 0;

function takeBackPoints(
  context: RequestContext,
  { id, number, customer_id: customerId }: Row<'sales'>,
  _items: readonly Row<'sale_items'>[],
  at: string,
): void {
  if (customerId === null) return;
  const { database } = context;
  const earned = loyaltyPointsByRef(database, { customerId, refType: 'sale', refId: id });
  if (earned > 0) {
    addLoyaltyPoints(context, {
      id: voidEntryId(id, 'points'),
      customerId,
      points: -earned,
      kind: 'REVERSAL',
      refType: 'sale_void',
      refId: id,
      note: `Void ${number}`,
      at,
    });
  }
  if (isModuleOn(database, 'loyalty')) setCustomerTier(database, customerId);
}
