import type { AppDatabase } from '../core/database/database.ts';
import { insertRow } from '../core/database/rows.ts';
import { uuidV7 } from '../core/ids.ts';
import { nowIso } from '../core/time.ts';

interface HiddenVariant {
  name: string;
  sku: string;
  itemType?: 'SERVICE' | 'NON_STOCKED';
  taxable?: boolean;
  id?: string;
  itemId?: string;
}

/** Adds what no catalogue shows: a sale needs a variant also for a fee, or for work that somebody wrote down. */
export function insertHiddenVariant(
  database: AppDatabase,
  { name, sku, itemType = 'NON_STOCKED', taxable = true, id = uuidV7(), itemId = uuidV7() }: HiddenVariant,
): string {
  const now = nowIso();
  const stamps = { created_at: now, updated_at: now };
  insertRow(database, 'items', { id: itemId, name, item_type: itemType, archived: true, taxable, ...stamps });
  insertRow(database, 'item_variants', { id, item_id: itemId, is_default: true, sku, ...stamps });
  return id;
}
