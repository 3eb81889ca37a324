import type { AppDatabase } from '../core/database/database.ts';
import { syncedTables } from '../sync/synced-tables.ts';

/** All that devices share: each row by its table and key, in their order. */
export function sharedRows(database: AppDatabase): Map<string, Record<string, unknown>> {
  const rows = new Map<string, Record<string, unknown>>();
  for (const { name, key, filter } of syncedTables(database).values()) {
    // Each phone forgets these by itself.
    if (name === 'customer_chain_fixes') continue;
    for (const row of database.selectAll<Record<string, string>>(`SELECT * FROM "${name}" ORDER BY ${key}`)) {
      if (filter && !filter.values.includes(row[filter.column] as string)) continue;
      rows.set(`${name} ${key.map((column) => row[column]).join('|')}`, row);
    }
  }
  return rows;
}
