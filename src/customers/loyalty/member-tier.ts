import { isWalkInCustomer } from '../../core/config/walk-in-customer.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { roundHalfAwayFromZero } from '../../core/formats.ts';
import { isoUtc } from '../../core/time.ts';
import { type LoyaltyTier, loadLoyaltySettings } from './loyalty-settings.ts';

/** Gift cards earn nothing: they are spent later, on goods that do. */
export const giftCardSku = 'SYS-GIFTCARD';

/** Gives a member the tier that belongs to what they spent in the last 365 days, and tells which it is. */
export function setCustomerTier(
  database: AppDatabase,
  customerId: string,
  { tiers } = loadLoyaltySettings(database),
  now = new Date(),
): LoyaltyTier | null {
  // All sales without a name together would soon reach the highest tier.
  const reached = isWalkInCustomer(customerId) ? null : tierFor(tiers, spendLastYear(database, customerId, now));
  database.execute('UPDATE customers SET tier = ?1 WHERE id = ?2 AND tier IS NOT ?1', [
    reached?.code ?? null,
    customerId,
  ]);
  return reached;
}

function tierFor(tiers: readonly LoyaltyTier[], spent: number): LoyaltyTier | null {
  let reached: LoyaltyTier | null = null;
  for (const tier of tiers) {
    if (tier.minSpendYear > spent) continue;
    if (!reached || tier.minSpendYear >= reached.minSpendYear) reached = tier;
  }
  return reached;
}

function spendLastYear(database: AppDatabase, customerId: string, now: Date): number {
  const since = isoUtc(new Date(now.getTime() - 365 * 86_400_000));
  const spent = database.selectOne<{ total: number; giftCards: number }>(
    `SELECT coalesce(sum(s.grand_total - s.refunded_total), 0) AS total,
       coalesce(sum((SELECT sum(i.total * 1.0 * (i.qty_milli - i.refunded_qty_milli) / i.qty_milli)
         FROM sale_items i WHERE i.sale_id = s.id AND i.sku = ?)), 0) AS giftCards
     FROM sales s WHERE s.customer_id = ? AND s.status = 'COMPLETED' AND s.at >= ?`,
    [giftCardSku, customerId, since],
  );
  return spent ? Math.max(0, spent.total - roundHalfAwayFromZero(spent.giftCards)) : 0;
}
