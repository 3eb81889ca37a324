import { memberIdOf } from '../../core/config/walk-in-customer.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import type { Row } from '../../core/schema/contract.ts';
import { isModuleOn } from '../../core/settings.ts';
import { loyaltyPointsBalance } from './loyalty-points.ts';
import { findLoyaltyTier, type LoyaltySettings, loadLoyaltySettings } from './loyalty-settings.ts';

/** The points that a purchase earns, whether it is shown or booked. Parts of a point are lost. */
export function pointsEarned(settings: LoyaltySettings, tierCode: string | null, spent: number): number {
  if (!settings.enabled || spent < 1 || spent < settings.minSpend) return 0;
  return Math.floor((spent * multiplierOf(settings, tierCode)) / (settings.earnPerRupiah * 10_000));
}

const multiplierOf = (settings: LoyaltySettings, tierCode: string | null): number =>
  findLoyaltyTier(settings, tierCode)?.multiplierBps ?? 10_000;

/** What a screen shows of the programme, and of one member in it. */
interface LoyaltySnapshot {
  /** The store uses the loyalty module at all. */
  active: boolean;
  /** The module is on and the programme runs. */
  enabled: boolean;
  redeemValue: number;
  minRedeem: number;
  earnPerRupiah: number;
  expiryMonths: number;
  customer: {
    name: string;
    points: number;
    tier: string | null;
    tierName: string | null;
    multiplierBps: number;
    pointsValue: number;
    /** What the given amount would earn. */
    earnPreview: number;
  } | null;
}

export function loyaltySnapshot(database: AppDatabase, customerId: string | null, amount = 0): LoyaltySnapshot {
  const settings = loadLoyaltySettings(database);
  const active = isModuleOn(database, 'loyalty');
  const enabled = active && settings.enabled;
  const { redeemValue, minRedeem, earnPerRupiah, expiryMonths } = settings;
  const programme = { active, enabled, redeemValue, minRedeem, earnPerRupiah, expiryMonths };
  const memberId = memberIdOf(customerId);
  const member = database.selectOne<Pick<Row<'customers'>, 'name' | 'tier'>>(
    'SELECT name, tier FROM customers WHERE id = ?',
    [memberId],
  );
  if (memberId === null || !member) return { ...programme, customer: null };
  const points = loyaltyPointsBalance(database, memberId);
  return {
    ...programme,
    customer: {
      name: member.name,
      points,
      tier: member.tier,
      tierName: findLoyaltyTier(settings, member.tier)?.name ?? null,
      multiplierBps: multiplierOf(settings, member.tier),
      pointsValue: points * redeemValue,
      earnPreview: enabled ? pointsEarned(settings, member.tier, amount) : 0,
    },
  };
}
