import { type VariantNames, variantDisplayName, variantNameColumns } from '../../catalog/variant-rows.ts';
import { writeAuditLog } from '../../core/audit.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { updateWhere } from '../../core/database/rows.ts';
import { runInTransaction } from '../../core/database/transaction.ts';
import { AppError, fail, notFoundError } from '../../core/errors.ts';
import { formatQtyMilli } from '../../core/formats.ts';
import { currentLocationId } from '../../core/location.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { maySellBelowZero } from '../../core/settings.ts';
import { nowIso } from '../../core/time.ts';
import { recordStockMovement, stockLevelRow } from '../../inventory/ledger.ts';
import { underClaims } from '../../sync/claims.ts';
import { getLiveCustomer } from '../customer-view.ts';
import { resolveMergedCustomer } from '../merged-customers.ts';
import { pointsClaim } from '../spending-claims.ts';
import { requireLoyaltyActive } from './loyalty-settings.ts';
import { createLoyaltyVoucher } from './loyalty-vouchers.ts';
import {
  createRewardRedemption,
  findReward,
  type LoyaltyReward,
  rewardBlocker,
  rewardUnitsLeft,
} from './reward-redemptions.ts';

/** What points can be traded for, as one member sees it. */
export interface RewardOffer {
  id: string;
  name: string;
  type: string;
  pointsCost: number;
  /** The goods that it consists of, where it does. */
  goods: string | null;
  /** Null when there are always enough. */
  unitsLeft: number | null;
  /** Why this member can't have it now. */
  blockedBy: string | null;
}

export function listRewards({ database }: RequestContext, customerId: string): RewardOffer[] {
  const member = getLiveCustomer(database, customerId);
  const now = new Date();
  return database
    .selectAll<LoyaltyReward>(
      'SELECT * FROM loyalty_rewards WHERE deleted_at IS NULL AND active = 1 ORDER BY sort_order, points_cost, name',
    )
    .map((reward) => ({
      id: reward.id,
      name: reward.name,
      type: reward.type,
      pointsCost: reward.points_cost,
      goods: goodsOf(database, reward),
      unitsLeft: rewardUnitsLeft(database, reward),
      blockedBy: rewardBlocker(database, reward, member, 1, now)?.text ?? null,
    }));
}

function goodsOf(database: AppDatabase, { variant_id }: LoyaltyReward): string | null {
  const variant = database.selectOne<VariantNames>(
    `SELECT ${variantNameColumns}
     FROM item_variants v JOIN items i ON i.id = v.item_id WHERE v.id = ?`,
    [variant_id],
  );
  return variant && variantDisplayName(variant);
}

interface RedeemedReward {
  number: string;
  /** Of the voucher, where the reward is one. */
  voucherCode: string | null;
}

/** Hands one unit of a reward over the counter, without a sale. */
export const redeemReward = (context: RequestContext, customerId: string, rewardId: string): Promise<RedeemedReward> =>
  underClaims(context.services, [pointsClaim(context.database, customerId)], () =>
    runInTransaction(context.database, () => handOver(context, customerId, rewardId)),
  );

function handOver(context: RequestContext, customerId: string, rewardId: string): RedeemedReward {
  const { database, session } = context;
  requireLoyaltyActive(database);
  const reward = findReward(database, rewardId) ?? fail(notFoundError('Hadiah'));
  const member = getLiveCustomer(database, resolveMergedCustomer(database, customerId));
  const at = nowIso();
  const blocker = rewardBlocker(database, reward, member, 1, new Date(at));
  if (blocker) throw new AppError(blocker.code, blocker.text);

  const redemption = createRewardRedemption(context, { reward, customerId: member.id, units: 1, channel: 'DESK', at });
  const { id, number, points } = redemption;
  if (reward.type === 'FREE_PRODUCT') takeGoods(context, reward, redemption, at);
  const voucherCode = reward.type === 'DISCOUNT_VOUCHER' ? giveVoucher(database, reward, member.id, id, at) : null;
  writeAuditLog(database, session.userId, 'CREATE', 'reward_redemptions', {
    entityId: id,
    after: {
      number,
      reward: reward.name,
      customerId: member.id,
      units: 1,
      points,
      vouchers: voucherCode ? [voucherCode] : [],
    },
  });
  return { number, voucherCode };
}

function takeGoods(
  context: RequestContext,
  { name, variant_id: variantId, qty_milli }: LoyaltyReward,
  { id, number }: { id: string; number: string },
  at: string,
): void {
  if (variantId === null) throw notFoundError('Produk hadiah');
  const { database, session } = context;
  const locationId = currentLocationId(database);
  const onHandMilli = stockLevelRow(database, variantId, locationId)?.on_hand_milli ?? 0;
  if (onHandMilli < qty_milli && !maySellBelowZero(context)) {
    throw new AppError('INSUFFICIENT_STOCK', `Stok produk hadiah tidak cukup (sisa ${formatQtyMilli(onHandMilli)})`);
  }
  recordStockMovement(database, {
    variantId,
    locationId,
    type: 'REWARD',
    qtyMilli: -qty_milli,
    refType: 'reward_redemption',
    refId: id,
    reason: `Hadiah: ${name} (${number})`,
    userId: session.userId,
    at,
  });
}

function giveVoucher(
  database: AppDatabase,
  reward: LoyaltyReward,
  customerId: string,
  redemptionId: string,
  at: string,
): string {
  const { id, code } = createLoyaltyVoucher(database, {
    customerId,
    source: 'REWARD',
    template: {
      kind: reward.voucher_kind === 'PERCENT' ? 'PERCENT' : 'AMOUNT',
      value: reward.voucher_value ?? 0,
      maxDiscount: reward.voucher_max_discount,
      minSpend: reward.voucher_min_spend,
      validDays: reward.voucher_valid_days ?? 30,
    },
    from: new Date(at),
    note: reward.name,
    redemptionId,
  });
  updateWhere(database, 'reward_redemptions', { voucher_id: id }, 'id = ?', [redemptionId]);
  return code;
}
