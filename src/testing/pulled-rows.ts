/*
 * Makes random changes to goods and writes them straight into the tables, as a sync would.
 * `pullGoods` builds a row for each of three tables, picks one, and hands it to `pullRow`, which
 * upserts or deletes it in a transaction. All chance comes from the given `random`, so an equal
 * seed and equal calls make equal rows.
 */
import type { AppDatabase, SqlValue } from '../core/database/database.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import type { TableName } from '../core/schema/contract.ts';
import { oneOf, type Random } from './seeded-random.ts';

/** A short text of the kind that searches stumble over. */
export function randomText(random: Random): string {
  const pieces = ['oli', 'OLI', 'ban', 'é', 'É', '%', '_', '"', "'", ' ', '-', '0812', '62', 'a', '🛵'];
  // `random(4)` gives 0 to 3, so a text has one to four pieces and is never empty.
  return Array.from({ length: 1 + random(4) }, () => oneOf(random, pieces)).join('');
}

/** Writes a row as another device sent it: over the one with its key, or beside it. Some pages come to nothing. */
export function pullRow(database: AppDatabase, random: Random, table: TableName, row: Record<string, SqlValue>): void {
  const columns = Object.keys(row);
  // `ON CONFLICT` needs exactly the columns of a unique key, and stock has two of them.
  const key = table === 'stock_levels' ? ['variant_id', 'location_id'] : ['id'];
  // Made once per call, so that the catch can tell it by identity from a real error, which is
  // thrown on.
  const undone = new Error('page refused');
  try {
    runInTransaction(database, () => {
      if (random(8) === 0) {
        const same = key.map((column) => `${column} = ?`).join(' AND ');
        database.execute(
          `DELETE FROM ${table} WHERE ${same}`,
          key.map((column) => row[column] as SqlValue),
        );
      } else {
        database.execute(
          `INSERT INTO ${table} (${columns}) VALUES (${columns.map(() => '?')}) ON CONFLICT (${key}) DO UPDATE SET
           ${columns.map((column) => `${column} = excluded.${column}`)}`,
          Object.values(row),
        );
      }
      // Comes after the write, so that there is something to undo.
      if (random(8) === 0) throw undone;
    });
  } catch (error) {
    if (error !== undone) throw error;
  }
}

/** Changes goods or their stock as a sync does: in any order, and without a check. */
export function pullGoods(database: AppDatabase, random: Random, outlets: readonly string[]): void {
  const stamps = { created_at: '', updated_at: '' };
  const seldom = () => random(9) === 0;
  // Few ids, `i0` to `i7` and `v0` to `v15`, so that later calls hit the same rows. The variant
  // may name an item that was never written.
  const item = `i${random(8)}`;
  const variant = `v${random(16)}`;
  const rows = {
    items: {
      id: item,
      name: randomText(random),
      item_type: oneOf(random, ['STOCKED_GOOD', 'STOCKED_GOOD', 'COMPOSITE', 'SERVICE']),
      min_stock_milli: oneOf(random, [0, 2000]),
      archived: seldom(),
      deleted_at: seldom() ? '2026' : null,
      ...stamps,
    },
    item_variants: {
      id: variant,
      item_id: item,
      name: oneOf(random, ['', randomText(random)]),
      sku: oneOf(random, [null, randomText(random)]),
      barcode: oneOf(random, [null, randomText(random)]),
      archived: seldom(),
      deleted_at: seldom() ? '2026' : null,
      ...stamps,
    },
    stock_levels: {
      variant_id: variant,
      location_id: oneOf(random, outlets),
      on_hand_milli: 1000 * random(9) - 2000,
      avg_cost: 1000 * random(90),
      updated_at: '',
    },
  };
  const table = oneOf(random, Object.keys(rows) as (keyof typeof rows)[]);
  pullRow(database, random, table, rows[table]);
}
