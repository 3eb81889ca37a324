import type { AppDatabase } from '../../core/database/database.ts';
import { hasRow, insertRow, updateKeepingTime } from '../../core/database/rows.ts';
import { invalidError } from '../../core/errors.ts';
import { uuidV7 } from '../../core/ids.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { nowIso } from '../../core/time.ts';
import { mergedCustomerIds, resolveMergedCustomer } from '../merged-customers.ts';

interface PointsBooking {
  customerId: string;
  /** Signed: points that are spent or taken back are negative. */
  points: number;
  kind: 'EARN' | 'REDEEM' | 'EXPIRE' | 'ADJUST' | 'REVERSAL';
  /** What caused the booking, such as "sale", and its id. */
  refType: string;
  refId?: string | null;
  note: string;
  /** When the points count from; now by default. */
  at?: string;
  /** Given where two devices may make the same booking: it is made once. */
  id?: string;
}

/**
 * Books points and gives the new balance. It belongs into the caller's transaction, and the caller has made sure that
 * there are enough: taking back the points of a voided sale may well lead below 0.
 */
export function addLoyaltyPoints({ database, session }: RequestContext, booking: PointsBooking): number {
  const { points, kind, refType, refId, note } = booking;
  if (points === 0) throw invalidError('Jumlah poin tidak valid');
  const customerId = resolveMergedCustomer(database, booking.customerId);
  if (hasRow(database, 'loyalty_ledger', booking.id)) return loyaltyPointsBalance(database, customerId);
  const now = nowIso();
  insertRow(database, 'loyalty_ledger', {
    id: booking.id ?? uuidV7(),
    customer_id: customerId,
    at: booking.at ?? now,
    points,
    kind,
    ref_type: refType,
    ref_id: refId,
    note,
    user_id: session.userId,
    created_at: now,
  });
  const balance = loyaltyPointsBalance(database, customerId);
  updateKeepingTime(database, 'customers', { points: balance }, 'id = ?', [customerId]);
  return balance;
}

/** Now, or as it was right after some time. */
export function loyaltyPointsBalance(database: AppDatabase, customerId: string, until: string | null = null): number {
  const row = database.selectOne<{ total: number }>(
    `SELECT coalesce(sum(points), 0) AS total FROM loyalty_ledger
     WHERE customer_id IN (SELECT value FROM json_each(?1)) AND (?2 IS NULL OR at <= ?2)`,
    [JSON.stringify(mergedCustomerIds(database, customerId)), until],
  );
  return row?.total ?? 0;
}

/** What one cause, such as a sale, has added to a customer's points so far. */
export function loyaltyPointsByRef(
  database: AppDatabase,
  { customerId, refType, refId }: Pick<PointsBooking, 'customerId' | 'refType'> & { refId: string },
): number {
  const row = database.selectOne<{ total: number }>(
    `SELECT coalesce(sum(points), 0) AS total FROM loyalty_ledger
     WHERE customer_id IN (SELECT value FROM json_each(?)) AND ref_type = ? AND ref_id = ?`,
    [JSON.stringify(mergedCustomerIds(database, customerId)), refType, refId],
  );
  return row?.total ?? 0;
}
