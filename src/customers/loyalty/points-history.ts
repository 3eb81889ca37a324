import type { RequestContext } from '../../core/request-context.ts';
import { mergedCustomerIds } from '../merged-customers.ts';
import { requireLoyaltyModule } from './loyalty-settings.ts';

export interface PointsHistory {
  total: number;
  /** The newest hundred, the newest first. */
  bookings: PointsHistoryRow[];
}

export interface PointsHistoryRow {
  id: string;
  at: string;
  kind: string;
  points: number;
  note: string | null;
  /** What the member had right after it. */
  balanceAfter: number;
}

/** How a member came by their points, and where they went. */
export function pointsHistory({ database }: RequestContext, customerId: string): PointsHistory {
  requireLoyaltyModule(database);
  const bookings = database.selectAll<PointsHistoryRow>(
    `SELECT id, at, kind, points, note, sum(points) OVER (ORDER BY at, created_at, rowid) AS balanceAfter
     FROM loyalty_ledger WHERE customer_id IN (SELECT value FROM json_each(?))
     ORDER BY at DESC, created_at DESC, rowid DESC LIMIT 100`,
    [JSON.stringify(mergedCustomerIds(database, customerId))],
  );
  return { total: bookings[0]?.balanceAfter ?? 0, bookings };
}
