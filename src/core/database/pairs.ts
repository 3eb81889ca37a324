import { stableTextId } from '../ids.ts';
import { allTables, type NewRow, type RowChange, type TableName, type Tables } from '../schema/contract.ts';
import { nowIso } from '../time.ts';
import type { Upgrade } from '../upgrades.ts';
import type { AppDatabase } from './database.ts';
import { insertRow, updateWhere } from './rows.ts';

type PairTable = { [Name in TableName]: Tables[Name] extends { pair: unknown } ? Name : never }[TableName];

/**
 * Makes the given parts those of a whole, each with its columns. What says the same as before stays untouched. Two phones
 * that add the same part before they hear of each other write the same row.
 */
export function savePairs<Name extends PairTable>(
  database: AppDatabase,
  table: Name,
  wholeId: string,
  parts: ReadonlyMap<string, RowChange<Name>>,
): void {
  const [whole, part] = allTables[table].pair;
  const now = nowIso();
  // Those that were deleted come last: they are taken when their part comes back.
  const stored = database.selectAll<Record<string, unknown> & { id: string }>(
    `SELECT * FROM ${table} WHERE ${whole} = ? ORDER BY deleted_at IS NOT NULL, updated_at DESC, id DESC`,
    [wholeId],
  );
  const change = (id: string, columns: object) =>
    updateWhere(database, table, columns as RowChange<Name>, 'id = ?', [id]);
  const kept = new Set<unknown>();
  for (const [partId, columns] of parts) {
    const known = stored.find((row) => row[part] === partId);
    kept.add(known);
    const wanted = { ...columns, deleted_at: null };
    if (!known) {
      const id = stableTextId([table, wholeId, partId].join('|'));
      const row = { id, [whole]: wholeId, [part]: partId, ...columns, created_at: now, updated_at: now };
      insertRow(database, table, row as unknown as NewRow<Name>);
    } else if (Object.entries(wanted).some(([column, value]) => known[column] !== value)) change(known.id, wanted);
  }
  for (const row of stored) if (row.deleted_at === null && !kept.has(row)) change(row.id, { deleted_at: now });
}

/**
 * Older versions gave such rows ids of their own, and what two phones had added was there twice. Of two, the one that was
 * changed last stays. The other stays as old as it is: whoever has changed it meanwhile, on another phone, keeps theirs.
 */
export function dropDoubledPairs(database: AppDatabase): void {
  for (const { name, pair } of database.contract.tables) {
    if (!pair) continue;
    database.execute(
      `UPDATE ${name} SET deleted_at = updated_at WHERE id IN (
         SELECT id FROM (
           SELECT id, row_number() OVER (PARTITION BY ${pair} ORDER BY updated_at DESC, id DESC) AS place
           FROM ${name} WHERE deleted_at IS NULL)
         WHERE place > 1)`,
    );
  }
}

export const doubledPairsUpgrade: Upgrade = {
  key: 'upgrade_doubled_pairs',
  needsStore: false,
  run: dropDoubledPairs,
};
