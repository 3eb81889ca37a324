import type { AppDatabase } from '../core/database/database.ts';
import { hasTable } from '../core/database/rows.ts';
import { isNotClosedSql } from '../core/order-statuses.ts';

interface OpenRecords {
  table: string;
  /** The name under which moved records are counted. */
  countedAs?: string;
  isOpen: string;
  alsoSet?: string;
}

/** In SQL, ?1 is the customer who gets the records, ?2 the time and ?3 the customer who had them. */
const openRecords: OpenRecords[] = [
  {
    table: 'held_sales',
    countedAs: 'heldSales',
    isOpen: "status IN ('OPEN', 'READY')",
    alsoSet:
      "cart_json = json_replace(cart_json, '$.customerId', ?1, '$.customerName', (SELECT name FROM customers WHERE id = ?1))",
  },
  { table: 'receivables', countedAs: 'openReceivables', isOpen: "status = 'OPEN'" },
  // Trips go with their order, so they are looked up while it still has its old customer.
  {
    table: 'service_trips',
    isOpen: `order_id IN (SELECT id FROM service_orders WHERE customer_id = ?3 AND ${isNotClosedSql})`,
  },
  { table: 'service_orders', countedAs: 'serviceOrders', isOpen: isNotClosedSql },
  {
    table: 'laundry_quota_txns',
    countedAs: 'quotaGrants',
    isOpen: `kind = 'GRANT' AND expires_at > ?2 AND qty_milli + (
      SELECT coalesce(sum(used.qty_milli), 0) FROM laundry_quota_txns used WHERE used.grant_id = laundry_quota_txns.id
    ) > 0`,
  },
  { table: 'vehicles', countedAs: 'vehicles', isOpen: 'deleted_at IS NULL', alsoSet: 'version = version + 1' },
  // With it goes the wish not to be reminded of debts.
  { table: 'utang_contacts', isOpen: 'erased_at IS NULL', alsoSet: 'version = version + 1' },
  { table: 'loyalty_vouchers', countedAs: 'vouchers', isOpen: "status = 'ACTIVE'" },
  { table: 'fnb_orders', countedAs: 'fnbOrders', isOpen: "status NOT IN ('PAID', 'CANCELLED')" },
];

/** How many records of each kind are still in progress, the kinds without any left out. */
export function countOpenRecords(database: AppDatabase, customerId: string, now: string): Map<string, number> {
  const open = new Map<string, number>();
  for (const { table, countedAs, isOpen } of openRecords) {
    if (!countedAs || !hasTable(database, table)) continue;
    const { count } = database.selectOne(
      `SELECT count(*) AS count FROM ${table} WHERE customer_id = ?3 AND ${isOpen}`,
      [null, now, customerId],
    ) as { count: number };
    if (count > 0) open.set(countedAs, count);
  }
  return open;
}

/**
 * Gives the records still in progress to the customer that goes on after a merge; what is finished stays where it was
 * booked. Tells how many of each kind moved. Tables that this build doesn't have are passed over.
 */
export function repointOpenRecords(
  database: AppDatabase,
  fromId: string,
  toId: string,
  now: string,
): Map<string, number> {
  const moved = new Map<string, number>();
  for (const { table, countedAs, isOpen, alsoSet } of openRecords) {
    if (!hasTable(database, table)) continue;
    const change = `customer_id = ?1, updated_at = ?2${alsoSet ? `, ${alsoSet}` : ''}`;
    database.execute(`UPDATE ${table} SET ${change} WHERE customer_id = ?3 AND ${isOpen}`, [toId, now, fromId]);
    const count = database.lastChangeCount();
    if (countedAs && count > 0) moved.set(countedAs, count);
  }
  return moved;
}

/**
 * A phone without a connection writes debts and orders on the record that it knows, though it is merged elsewhere. They
 * follow as of the merge and not as of now, so that whatever was done to them since beats this.
 */
export function repointStrayRecords(database: AppDatabase): void {
  const merged = database.selectAll<{ id: string; survivorId: string; mergedAt: string }>(
    `SELECT merged.id, merged.merged_into AS survivorId, merged.updated_at AS mergedAt
     FROM customers merged JOIN customers survivor ON survivor.id = merged.merged_into
     WHERE merged.merged_into IS NOT NULL AND survivor.merged_into IS NULL`,
  );
  for (const { id, survivorId, mergedAt } of merged) {
    if (countOpenRecords(database, id, mergedAt).size > 0) repointOpenRecords(database, id, survivorId, mergedAt);
  }
}
