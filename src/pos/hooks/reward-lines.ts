import type { QuoteRequest } from '../../catalog/pricing/quote.ts';
import type {
  HookQuoteExtras,
  PostedRefund,
  PostedSale,
  RefundedLine,
  SaleHook,
} from '../../catalog/pricing/sale-hooks.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { updateWhere } from '../../core/database/rows.ts';
import { AppError, fail, invalidError, notFoundError } from '../../core/errors.ts';
import { roundHalfAwayFromZero } from '../../core/formats.ts';
import { voidEntryId } from '../../core/ids.ts';
import type { RequestContext } from '../../core/request-context.ts';
import type { Row } from '../../core/schema/contract.ts';
import { getLiveCustomer } from '../../customers/customer-view.ts';
import { addLoyaltyPoints, loyaltyPointsByRef } from '../../customers/loyalty/loyalty-points.ts';
import { isLoyaltyEnabled } from '../../customers/loyalty/loyalty-settings.ts';
import {
  createRewardRedemption,
  findReward,
  type LoyaltyReward,
  rewardBlocker,
} from '../../customers/loyalty/reward-redemptions.ts';
import { qtyMilliPlainText } from '../../inventory/ledger.ts';

/** A member pays some lines with points: they are free in the sale, and give the points back when they return. */
export const rewardLinesHook: SaleHook = {
  quoteExtras: priceRewardLines,
  afterSalePosted: redeemRewards,
  afterRefundLine: giveBackPoints,
  afterSaleVoided: voidRedemptions,
};

/** All lines of one reward together. */
interface RewardLines {
  reward: LoyaltyReward;
  keys: string[];
  units: number;
}

function priceRewardLines({ database }: RequestContext, request: QuoteRequest, at: Date): HookQuoteExtras {
  const lines = validateRewardLines(database, request, at).flatMap(({ reward, keys }) =>
    keys.map((key) => ({ key, label: `Hadiah tukar poin: ${reward.name}` })),
  );
  return {
    priceOverrides: new Map(lines.map(({ key }) => [key, 0])),
    labels: new Map(lines.map(({ key, label }) => [key, label])),
  };
}

function validateRewardLines(database: AppDatabase, request: QuoteRequest, at: Date): RewardLines[] {
  if (!request.lines.some(({ rewardId }) => rewardId)) return [];
  if (!isLoyaltyEnabled(database)) throw invalidError('Program poin tidak aktif — hapus baris hadiah dari keranjang');
  if (!request.customerId) throw invalidError('Pilih member untuk menukar hadiah');
  const member = getLiveCustomer(database, request.customerId);
  const rewards = groupRewardLines(database, request);
  let pointsUsed = 0;
  for (const { reward, units } of rewards) {
    const blocker = rewardBlocker(database, reward, member, units, at, pointsUsed);
    if (blocker) throw new AppError(blocker.code, `${reward.name}: ${blocker.text}`);
    pointsUsed += reward.points_cost * units;
  }
  return rewards;
}

/** A reward line is exactly what the reward promises, whole units of it and nothing on top. */
function groupRewardLines(database: AppDatabase, { lines }: QuoteRequest): RewardLines[] {
  const groups = new Map<string, RewardLines>();
  for (const { key, rewardId, variantId, qtyMilli, uomId, modifierOptionIds = [], discount } of lines) {
    if (!rewardId) continue;
    const reward = groups.get(rewardId)?.reward ?? findReward(database, rewardId) ?? fail(notFoundError('Hadiah'));
    const line = `Baris hadiah "${reward.name}"`;
    if (reward.type !== 'FREE_PRODUCT' || reward.variant_id !== variantId) throw invalidError(`${line} tidak sesuai`);
    if (discount || uomId || modifierOptionIds.length > 0) {
      throw invalidError(`${line} tidak boleh diubah satuan / diskon / tambahan`);
    }
    if (qtyMilli % reward.qty_milli !== 0) {
      throw invalidError(`Jumlah hadiah "${reward.name}" harus kelipatan ${qtyMilliPlainText(reward.qty_milli)}`);
    }
    const group = groups.get(rewardId) ?? { reward, keys: [], units: 0 };
    group.keys.push(key);
    group.units += qtyMilli / reward.qty_milli;
    groups.set(rewardId, group);
  }
  return [...groups.values()];
}

/**
 * Whether the member may have the rewards was settled when the sale was priced. Its own points and the tier that it
 * leads to must not change the answer.
 */
function redeemRewards(context: RequestContext, sale: PostedSale, request: QuoteRequest): void {
  const { customerId } = request;
  if (!customerId) return;
  for (const { reward, units } of groupRewardLines(context.database, request)) {
    createRewardRedemption(context, {
      reward,
      customerId,
      units,
      channel: 'POS',
      saleId: sale.id,
      note: sale.number,
      at: sale.at,
    });
  }
}

/**
 * Counted over all that has come back so far, so that returns in parts give back every point. Where two rewards gave
 * the same goods, the first one's come back first.
 */
function giveBackPoints(
  context: RequestContext,
  { id: refundId, at }: PostedRefund,
  { item }: RefundedLine,
  sale: Row<'sales'>,
): void {
  if (item.unit_price !== 0) return;
  const { database } = context;
  const redemptions = database.selectAll<Row<'reward_redemptions'>>(
    `SELECT * FROM reward_redemptions
     WHERE sale_id = ? AND variant_id = ? AND channel = 'POS' AND status <> 'VOIDED' AND qty_milli > 0 ORDER BY rowid`,
    [sale.id, item.variant_id],
  );
  let returnedMilli = returnedFreeGoods(database, item);
  for (const { id, customer_id: customerId, reward_name, points, qty_milli } of redemptions) {
    const ownMilli = Math.min(returnedMilli, qty_milli as number);
    returnedMilli -= ownMilli;
    const due = roundHalfAwayFromZero((ownMilli * points) / (qty_milli as number));
    const back = due - loyaltyPointsByRef(database, { customerId, refType: 'reward_redemption_refund', refId: id });
    if (back === 0) continue;
    addLoyaltyPoints(context, {
      id: voidEntryId(refundId, item.id, id),
      customerId,
      points: back,
      kind: 'REVERSAL',
      refType: 'reward_redemption_refund',
      refId: id,
      note: `Retur ${sale.number} · ${reward_name}`,
      at,
    });
    if (due === points) {
      updateWhere(database, 'reward_redemptions', { status: 'RETURNED' }, 'id = ?', [id]);
    }
  }
}

const returnedFreeGoods = (database: AppDatabase, { sale_id, variant_id }: Row<'sale_items'>): number =>
  database.selectOne<{ milli: number }>(
    'SELECT sum(refunded_qty_milli) AS milli FROM sale_items WHERE sale_id = ? AND variant_id = ? AND unit_price = 0',
    [sale_id, variant_id],
  )?.milli ?? 0;

function voidRedemptions(
  context: RequestContext,
  sale: Row<'sales'>,
  _items: readonly Row<'sale_items'>[],
  at: string,
): void {
  const { database, session } = context;
  const reason = `Void ${sale.number}`;
  const redemptions = database.selectAll<Row<'reward_redemptions'>>(
    "SELECT * FROM reward_redemptions WHERE sale_id = ? AND status = 'COMPLETED' ORDER BY rowid",
    [sale.id],
  );
  for (const { id, customer_id, points, reward_name } of redemptions) {
    addLoyaltyPoints(context, {
      id: voidEntryId(id),
      customerId: customer_id,
      points,
      kind: 'REVERSAL',
      refType: 'reward_redemption_void',
      refId: id,
      note: `${reason} · ${reward_name}`,
      at,
    });
    const voided = { status: 'VOIDED', voided_at: at, voided_by: session.userId, void_reason: reason };
    updateWhere(database, 'reward_redemptions', voided, 'id = ?', [id]);
  }
}
