import type { AppDatabase } from '../core/database/database.ts';

const longestChain = 5;

/** The customer that goes on for this one after merges; a customer that was never merged is its own. */
export function resolveMergedCustomer(database: AppDatabase, customerId: string): string {
  const seen = new Set([customerId]);
  let current = customerId;
  for (let lookup = 0; lookup < longestChain; lookup++) {
    const next = database.selectOne<{ merged_into: string | null }>('SELECT merged_into FROM customers WHERE id = ?', [
      current,
    ])?.merged_into;
    if (!next) return current;
    if (seen.has(next)) break;
    seen.add(next);
    current = next;
  }
  return customerId;
}

/** Everybody whose bookings count for this person: the surviving customer first, then those merged into it. */
export const mergedCustomerIds = (database: AppDatabase, customerId: string): string[] =>
  withMergedCustomers(database, resolveMergedCustomer(database, customerId));

export function withMergedCustomers(database: AppDatabase, customerId: string): string[] {
  const merged = database.selectAll<{ id: string }>(
    'SELECT id FROM customers WHERE merged_into = ? ORDER BY created_at, id',
    [customerId],
  );
  return [customerId, ...merged.map(({ id }) => id)];
}
