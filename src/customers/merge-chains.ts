import type { AppDatabase } from '../core/database/database.ts';
import { updateWhere } from '../core/database/rows.ts';
import { stableTextId } from '../core/ids.ts';
import { keptDays } from '../core/kept-days.ts';
import { currentLocationIdOrNull } from '../core/location.ts';
import { syncDeviceCode, writeSilently } from '../core/sync-settings.ts';
import { daysAgo } from '../core/time.ts';
import { writeAndRecount } from '../sync/stored-sums.ts';
import { resolveMergedCustomer } from './merged-customers.ts';
import { repointOpenRecords } from './open-records.ts';

/**
 * Balances count customers merged directly into a survivor. So whoever was merged into a customer that is now merged
 * itself must point at the new survivor. Tells how many did.
 */
export function repairMergeChains(database: AppDatabase, fromId: string, toId: string, now: string): number {
  const customers = database.selectAll<{ id: string }>('SELECT id FROM customers WHERE merged_into = ?', [fromId]);
  for (const { id } of customers) redirectMerged(database, id, fromId, toId, now, 'MERGE_REPOINT');
  return customers.length;
}

/** Mends the chains that arise when two devices merge the same customers differently. */
export function fixMergeChains(database: AppDatabase, now: string): number {
  const links = database.selectAll<{ id: string; via: string }>(
    `SELECT merged.id, merged.merged_into AS via FROM customers merged JOIN customers next ON next.id = merged.merged_into
     WHERE merged.merged_into IS NOT NULL AND next.merged_into IS NOT NULL ORDER BY merged.created_at, merged.id`,
  );
  const next = new Map(links.map(({ id, via }) => [id, via]));
  for (const [id] of next) {
    if (!leadsBack(next, id)) continue;
    // Merged both ways, nobody would be left: the oldest goes on, which is the same one on all devices.
    writeAndRecount(database, new Map([['customers', [id]]]), () =>
      updateWhere(database, 'customers', { merged_into: null }, 'id = ?', [id]),
    );
    next.delete(id);
  }
  const emptied = new Set<string>();
  let fixed = 0;
  for (const { id, via } of links) {
    const target = resolveMergedCustomer(database, via);
    if (target === via || target === id) continue;
    if (!emptied.has(via)) repointOpenRecords(database, via, target, now);
    emptied.add(via);
    redirectMerged(database, id, via, target, now, 'CHAIN_FIX');
    fixed++;
  }
  return fixed;
}

function leadsBack(next: ReadonlyMap<string, string>, id: string): boolean {
  const seen = new Set<string>();
  for (let at = next.get(id); at !== undefined && !seen.has(at); at = next.get(at)) {
    if (at === id) return true;
    seen.add(at);
  }
  return false;
}

/** Points a merged customer at its new survivor, with a record from which other devices can follow. */
function redirectMerged(
  database: AppDatabase,
  customerId: string,
  fromId: string,
  toId: string,
  now: string,
  reason: 'MERGE_REPOINT' | 'CHAIN_FIX',
): void {
  writeAndRecount(database, new Map([['customers', [customerId]]]), () =>
    updateWhere(database, 'customers', { merged_into: toId }, 'id = ?', [customerId]),
  );
  database.execute(
    'INSERT OR IGNORE INTO customer_chain_fixes (id, customer_id, old_merged_into, new_merged_into, at, location_id, device_code, reason) VALUES (?, ?, ?, ?, ?, ?, ?, ?)',
    [
      stableTextId(`customer-chain-fix|${customerId}|${fromId}|${toId}`),
      customerId,
      fromId,
      toId,
      now,
      currentLocationIdOrNull(database),
      syncDeviceCode(database),
      reason,
    ],
  );
}

/** Every device forgets old repairs by itself, so the deletion isn't sent to the others. */
export function cleanupChainFixes(database: AppDatabase): void {
  const cutoff = daysAgo(keptDays.mergeFix);
  if (!database.selectOne('SELECT id FROM customer_chain_fixes WHERE at < ? LIMIT 1', [cutoff])) return;
  writeSilently(database, () => database.execute('DELETE FROM customer_chain_fixes WHERE at < ?', [cutoff]));
}
