import type { AppDatabase } from '../../../core/database/database.ts';
import { hasTable } from '../../../core/database/rows.ts';

/** What a shop sells besides goods decides how its catalogue is brought in. */
export type Trade = 'workshop' | 'laundry' | 'restaurant';

export function tradeOf(database: AppDatabase): Trade {
  if (hasTable(database, 'service_order_items')) return 'laundry';
  return hasTable(database, 'modifier_groups') ? 'restaurant' : 'workshop';
}
