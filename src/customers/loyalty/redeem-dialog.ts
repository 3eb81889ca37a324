import type { RequestContext } from '../../core/request-context.ts';
import { loyaltyPointsBalance } from './loyalty-points.ts';
import { requireLoyaltyActive } from './loyalty-settings.ts';
import { listRewards, type RewardOffer } from './reward-desk.ts';

/** What a member can do with their points. */
export interface RedeemDialogState {
  points: number;
  /** What one point is worth, in Rupiah. */
  redeemValue: number;
  minRedeem: number;
  rewards: RewardOffer[];
}

export function loadRedeemDialog(context: RequestContext, customerId: string): RedeemDialogState {
  const { database } = context;
  const { redeemValue, minRedeem } = requireLoyaltyActive(database);
  return {
    points: loyaltyPointsBalance(database, customerId),
    redeemValue,
    minRedeem,
    rewards: listRewards(context, customerId),
  };
}
