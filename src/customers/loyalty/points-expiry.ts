import type { AppDatabase } from '../../core/database/database.ts';
import { hasRow } from '../../core/database/rows.ts';
import { localDateOf } from '../../core/dates.ts';
import { stableTextId } from '../../core/ids.ts';
import type { LongWork } from '../../core/long-work.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { isoUtc } from '../../core/time.ts';
import { workThroughCustomers } from '../customer-pages.ts';
import { mergedCustomerIds, resolveMergedCustomer } from '../merged-customers.ts';
import { addLoyaltyPoints, loyaltyPointsBalance } from './loyalty-points.ts';

/**
 * Lets points expire that are older than so many months. The oldest are spent first: what a member has spent since then
 * counts against them.
 */
export function expirePoints(context: RequestContext, months: number, now: Date): LongWork<void> {
  const { database } = context;
  // From midnight on: devices that do this minutes apart must find the same points, or more expire than there are.
  const before = isoUtc(new Date(now.getFullYear(), now.getMonth() - months, now.getDate()));
  return workThroughCustomers(database, (...page) => {
    for (const customerId of withOldPoints(database, before, page)) {
      expirePointsOf(context, resolveMergedCustomer(database, customerId), before, isoUtc(now));
    }
  });
}

function expirePointsOf(context: RequestContext, customerId: string, before: string, at: string): void {
  const { database } = context;
  const customerIds = JSON.stringify(mergedCustomerIds(database, customerId));
  const { earned, spent } = database.selectOne(
    `SELECT ${earnedSql} AS earned, ${spentSql} AS spent FROM loyalty_ledger
     WHERE customer_id IN (SELECT value FROM json_each(?2))`,
    [before, customerIds],
  ) as { earned: number; spent: number };
  const expired = Math.min(loyaltyPointsBalance(database, customerId), earned - spent);
  if (expired < 1) return;
  // Two devices that let the same points expire before they have met make the same booking.
  const id = stableTextId(`loyalty-expiry|${customerId}|${earned}`);
  if (hasRow(database, 'loyalty_ledger', id)) return;
  addLoyaltyPoints(context, {
    id,
    customerId,
    points: -expired,
    kind: 'EXPIRE',
    refType: 'loyalty_expiry',
    note: `Poin kedaluwarsa (diperoleh sebelum ${localDateOf(before)})`,
    at,
  });
}

/** Points that a merge has moved were earned on the other record, and count there. */
const ownPoints = "ref_type IS NOT 'customer_merge'";
/** Before ?1. */
const earnedSql = `coalesce(sum(points) FILTER (WHERE points > 0 AND at < ?1 AND ${ownPoints}), 0)`;
/** At any time, what has expired before included. */
const spentSql = `coalesce(-sum(points) FILTER (WHERE points < 0 AND ${ownPoints}), 0)`;

/** Among the records of somebody whose points expire, at least one has earned more than it has spent. */
const withOldPoints = (database: AppDatabase, before: string, page: readonly [number, number]): string[] =>
  database
    .selectAll<{ id: string }>(
      `SELECT customer_id AS id FROM loyalty_ledger
       WHERE customer_id IN (SELECT id FROM customers WHERE rowid BETWEEN ?2 AND ?3)
       GROUP BY customer_id HAVING ${earnedSql} > ${spentSql}`,
      [before, ...page],
    )
    .map(({ id }) => id);
