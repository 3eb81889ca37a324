import * as v from 'valibot';
import { writeAuditLog } from '../core/audit.ts';
import { walkInCustomer } from '../core/config/walk-in-customer.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { stableTextId } from '../core/ids.ts';
import { readJson } from '../core/json.ts';
import type { Row } from '../core/schema/contract.ts';
import { readMeta, writeMeta } from '../core/settings.ts';
import { camelCase, compareText } from '../core/texts.ts';
import { nowIso } from '../core/time.ts';
import { writeAndRecount } from '../sync/stored-sums.ts';
import { getLiveCustomer } from './customer-view.ts';
import { cleanupChainFixes, fixMergeChains, repairMergeChains } from './merge-chains.ts';
import { repointOpenRecords, repointStrayRecords } from './open-records.ts';
import { customersByPhone, repeatedPhones, withPhoneSql } from './same-phone.ts';
import { valuesForSurvivor } from './surviving-values.ts';

type Customer = Row<'customers'>;

interface AutoMergeScope {
  /** Looks at all customers and not only at those changed since the last run. */
  full?: boolean;
  /** Customers to look at in any case. */
  ids?: readonly string[];
}

interface AutoMergeResult {
  merged: number;
  chainFixes: number;
}

/** Up to where the last run has seen the customers. */
const cursorShape = v.object({ at: v.string(), rowid: v.number() });
type Cursor = v.InferOutput<typeof cursorShape>;

const cursorKey = 'customer_auto_merge_cursor';

/**
 * Customers are written down on several devices without a connection, so one person can be there twice. Whoever has
 * the same number is the same person: the oldest record goes on and the others are folded into it. Every device comes
 * to the same result by itself.
 *
 * A run that fails leaves everything as it was and gives null. Nobody waits for it, and the next one tries again.
 */
export function autoMergeCustomers(
  database: AppDatabase,
  { full = false, ids = [] }: AutoMergeScope = {},
): AutoMergeResult | null {
  try {
    return runInTransaction(database, () => {
      const cursor = readJson(readMeta(database, cursorKey), cursorShape);
      if (full) cleanupChainFixes(database);
      const phones = full || !cursor ? repeatedPhones(database) : changedPhones(database, cursor, ids);
      const merged = mergeSamePhone(database, phones);
      const chainFixes = fixMergeChains(database, nowIso());
      repointStrayRecords(database);
      moveCursor(database, cursor);
      return { merged, chainFixes };
    });
  } catch {
    return null;
  }
}

function moveCursor(database: AppDatabase, old: Cursor | null): void {
  const newest = database.selectOne<{ at: string | null; rowid: number | null }>(
    'SELECT (SELECT max(updated_at) FROM customers) AS at, (SELECT max(rowid) FROM customers) AS rowid',
  );
  const cursor: Cursor = { at: newest?.at ?? '', rowid: newest?.rowid ?? 0 };
  if (old?.at !== cursor.at || old.rowid !== cursor.rowid) writeMeta(database, cursorKey, JSON.stringify(cursor));
}

function changedPhones(database: AppDatabase, cursor: Cursor, ids: readonly string[]): string[] {
  const changed = database.selectAll<{ phone: string }>(
    `SELECT phone FROM customers WHERE ${withPhoneSql} AND (updated_at > ?2 OR rowid > ?3 OR id IN (SELECT value FROM json_each(?4)))`,
    [walkInCustomer.id, cursor.at, cursor.rowid, JSON.stringify(ids)],
  );
  return changed.map(({ phone }) => phone);
}

function mergeSamePhone(database: AppDatabase, phones: readonly string[]): number {
  const groups = [...customersByPhone(database, phones)].sort(([a], [b]) => compareText(a, b));
  let merged = 0;
  for (const [, owners] of groups) {
    if (owners.length === 1) continue;
    const [oldest, ...others] = owners.map(({ id }) => getLiveCustomer(database, id));
    mergeInto(database, oldest as Customer, others);
    merged += others.length;
  }
  return merged;
}

function mergeInto(database: AppDatabase, survivor: Customer, others: readonly Customer[]): void {
  const now = nowIso();
  const change = valuesForSurvivor(survivor, others);
  const updated = Object.keys(change).map(camelCase).sort();
  if (updated.length > 0) {
    updateWhere(database, 'customers', change, 'id = ?', [survivor.id]);
  }
  const mainName = change.name ?? survivor.name;
  for (const customer of others) {
    const { id, name, phone, member_no: memberNo } = customer;
    const moved = repointOpenRecords(database, id, survivor.id, now);
    const gaveNumber = memberNo !== null && memberNo === change.member_no;
    const row = {
      merged_into: survivor.id,
      member_no: gaveNumber ? null : memberNo,
    };
    writeAndRecount(database, new Map([['customers', [id]]]), () =>
      updateWhere(database, 'customers', row, 'id = ?', [id]),
    );
    const followers = repairMergeChains(database, id, survivor.id, now);
    if (followers > 0) moved.set('mergedBefore', followers);
    writeAuditLog(database, null, 'MERGE_CUSTOMER_AUTO', 'customers', {
      id: stableTextId(`customer-auto-merge|${survivor.id}|${id}`),
      at: now,
      entityId: id,
      note: `Digabung otomatis ke ${mainName} (no. HP sama)`,
      before: { id, name, phone, memberNo },
      after: { mergedInto: survivor.id, mainName, updated, moved: Object.fromEntries([...moved].sort()) },
    });
  }
}
