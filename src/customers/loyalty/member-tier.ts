import { isWalkInCustomer } from '../../core/config/walk-in-customer.ts';
import type { AppDatabase, SqlValue } from '../../core/database/database.ts';
import { roundHalfAwayFromZero } from '../../core/formats.ts';
import type { LongWork } from '../../core/long-work.ts';
import { daysAfter } from '../../core/time.ts';
import { workThroughCustomers } from '../customer-pages.ts';
import { notStaffDebtSql } from '../customer-search.ts';
import { resolveMergedCustomer } from '../merged-customers.ts';
import { type LoyaltySettings, type LoyaltyTier, loadLoyaltySettings } from './loyalty-settings.ts';

/** Gift cards earn nothing: they are spent later, on goods that do. */
export const giftCardSku = 'SYS-GIFTCARD';

/** Gives a member the tier that belongs to what they spent in the last 365 days, and tells which it is. */
export function setCustomerTier(
  database: AppDatabase,
  customerId: string,
  { tiers } = loadLoyaltySettings(database),
  now = new Date(),
): LoyaltyTier | null {
  const [reached = null] = updateTiers(database, tiers, now, 'c.id = ?3', [
    resolveMergedCustomer(database, customerId),
  ]);
  return reached;
}

/** For the tiers that nobody's purchase changes: what was bought more than a year ago no longer counts. */
export const refreshTiers = (database: AppDatabase, { tiers }: LoyaltySettings, now: Date): LongWork<void> =>
  workThroughCustomers(database, (from, to) => {
    const condition = `c.rowid BETWEEN ?3 AND ?4 AND c.deleted_at IS NULL AND ${notStaffDebtSql}`;
    updateTiers(database, tiers, now, condition, [from, to]);
  });

/** For the customers that meet the condition, with what they bought under other records; gives the tier of each. */
function updateTiers(
  database: AppDatabase,
  tiers: readonly LoyaltyTier[],
  now: Date,
  condition: string,
  values: readonly SqlValue[],
): (LoyaltyTier | null)[] {
  const customers = database.selectAll<Spent & { id: string; tier: string | null }>(
    `SELECT c.id, c.tier, coalesce(sum(s.grand_total - s.refunded_total), 0) AS total,
       coalesce(sum((SELECT sum(i.total * 1.0 * (i.qty_milli - i.refunded_qty_milli) / i.qty_milli)
         FROM sale_items i WHERE i.sale_id = s.id AND i.sku = ?2)), 0) AS giftCards
     FROM customers c LEFT JOIN sales s ON s.status = 'COMPLETED' AND s.at >= ?1
       AND s.customer_id IN (SELECT c.id UNION ALL SELECT id FROM customers WHERE merged_into = c.id)
     WHERE ${condition} GROUP BY c.rowid`,
    [daysAfter(now, -365), giftCardSku, ...values],
  );
  return customers.map(({ id, tier, ...spent }) => {
    const reached = tierFor(tiers, id, spent);
    const code = reached?.code ?? null;
    if (code !== tier) database.execute('UPDATE customers SET tier = ? WHERE id = ?', [code, id]);
    return reached;
  });
}

interface Spent {
  total: number;
  giftCards: number;
}

function tierFor(tiers: readonly LoyaltyTier[], customerId: string, { total, giftCards }: Spent): LoyaltyTier | null {
  // All sales without a name together would soon reach the highest tier.
  if (isWalkInCustomer(customerId)) return null;
  const spent = Math.max(0, total - roundHalfAwayFromZero(giftCards));
  let reached: LoyaltyTier | null = null;
  for (const tier of tiers) {
    if (tier.minSpendYear > spent) continue;
    if (!reached || tier.minSpendYear >= reached.minSpendYear) reached = tier;
  }
  return reached;
}
