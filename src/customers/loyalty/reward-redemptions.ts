import type { AppDatabase } from '../../core/database/database.ts';
import { insertRow } from '../../core/database/rows.ts';
import { uuidV7 } from '../../core/ids.ts';
import { readTexts } from '../../core/json.ts';
import { currentLocationId } from '../../core/location.ts';
import { nextDocumentNumber } from '../../core/numbers.ts';
import type { RequestContext } from '../../core/request-context.ts';
import type { Row } from '../../core/schema/contract.ts';
import { mergedCustomerIds } from '../merged-customers.ts';
import { addLoyaltyPoints, loyaltyPointsBalance } from './loyalty-points.ts';

export type LoyaltyReward = Row<'loyalty_rewards'>;

export const findReward = (database: AppDatabase, rewardId: string): LoyaltyReward | null =>
  database.selectOne('SELECT * FROM loyalty_rewards WHERE id = ? AND deleted_at IS NULL', [rewardId]);

/** Why a member can't have a reward, with the code under which it is refused. */
interface RewardBlocker {
  code: 'INSUFFICIENT_POINTS' | 'REWARD_UNAVAILABLE';
  text: string;
}

/** Looks for what keeps a member from trading points for so many units of a reward. */
export function rewardBlocker(
  database: AppDatabase,
  reward: LoyaltyReward,
  member: Pick<Row<'customers'>, 'id' | 'tier'>,
  units: number,
  at: Date,
  /** Points that other rewards of the same sale take. */
  pointsAlreadyUsed = 0,
): RewardBlocker | null {
  const unavailable = (text: string): RewardBlocker => ({ code: 'REWARD_UNAVAILABLE', text });
  if (reward.active !== 1 || reward.deleted_at !== null) return unavailable('Hadiah tidak aktif');
  if (!isOffered(reward, at)) return unavailable('Hadiah di luar periode penukaran');

  const tiers = readTexts(reward.tier_keys_json);
  if (tiers.length > 0 && !tiers.includes(member.tier ?? '')) {
    return unavailable(`Hadiah khusus tier ${tiers.join(', ')}`);
  }

  const needed = pointsAlreadyUsed + units * reward.points_cost;
  const balance = loyaltyPointsBalance(database, member.id);
  if (balance < needed) {
    return { code: 'INSUFFICIENT_POINTS', text: `Poin tidak cukup (butuh ${needed}, sisa ${balance})` };
  }

  const { per_member_limit: limit } = reward;
  if (limit !== null && limit < units + redeemedUnits(database, reward.id, member.id)) {
    return unavailable(`Batas penukaran ${limit}× per member sudah tercapai`);
  }
  const left = rewardUnitsLeft(database, reward);
  if (left === null || left >= units) return null;
  return unavailable(left > 0 ? `Stok hadiah tersisa ${left}` : 'Stok hadiah habis');
}

/** How often a reward can still be had; null when nobody counts. */
export const rewardUnitsLeft = (database: AppDatabase, { id, stock }: LoyaltyReward): number | null =>
  stock === null ? null : Math.max(0, stock - redeemedUnits(database, id));

/** A bare date counts from its first moment here, or until its last. One that can't be read sets no limit. */
function isOffered({ starts_at, ends_at }: LoyaltyReward, at: Date): boolean {
  const momentOf = (text: string | null, clock: string) =>
    Date.parse(/^\d{4}-\d{2}-\d{2}$/.test(text ?? '') ? `${text}T${clock}` : (text ?? ''));
  const tooEarly = at.getTime() < momentOf(starts_at, '00:00:00');
  const tooLate = at.getTime() > momentOf(ends_at, '23:59:59.999');
  return !tooEarly && !tooLate;
}

/** By one member or, without one, by all. */
const redeemedUnits = (database: AppDatabase, rewardId: string, memberId: string | null = null): number =>
  database.selectOne<{ units: number }>(
    `SELECT coalesce(sum(qty), 0) AS units FROM reward_redemptions
     WHERE reward_id = ?1 AND status = 'COMPLETED' AND (?2 IS NULL OR customer_id IN (SELECT value FROM json_each(?2)))`,
    [rewardId, memberId && JSON.stringify(mergedCustomerIds(database, memberId))],
  )?.units ?? 0;

interface RewardRedemption {
  reward: LoyaltyReward;
  customerId: string;
  units: number;
  /** At the desk, or as a part of a sale. */
  channel: 'DESK' | 'POS';
  saleId?: string;
  note?: string;
  at: string;
}

/** Takes the points for a reward that nothing stands against. */
export function createRewardRedemption(
  context: RequestContext,
  redemption: RewardRedemption,
): { id: string; number: string; points: number; pointsLeft: number } {
  const { database, session } = context;
  const { reward, customerId, units, channel, saleId, note, at } = redemption;
  const id = uuidV7();
  const number = nextDocumentNumber(database, 'RDM');
  const points = units * reward.points_cost;
  const isProduct = reward.type === 'FREE_PRODUCT';
  insertRow(database, 'reward_redemptions', {
    id,
    number,
    reward_id: reward.id,
    customer_id: customerId,
    reward_name: reward.name,
    type: reward.type,
    points,
    qty: units,
    channel,
    sale_id: saleId,
    variant_id: reward.variant_id,
    qty_milli: isProduct ? units * reward.qty_milli : null,
    location_id: isProduct ? currentLocationId(database) : null,
    at,
    user_id: session.userId,
    note,
    created_at: at,
    updated_at: at,
  });
  const pointsLeft = addLoyaltyPoints(context, {
    customerId,
    points: -points,
    kind: 'REDEEM',
    refType: 'reward_redemption',
    refId: id,
    note: `${number} · ${reward.name}${units > 1 ? ` ×${units}` : ''}`,
    at,
  });
  return { id, number, points, pointsLeft };
}
