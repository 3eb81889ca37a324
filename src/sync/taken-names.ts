import type { AppDatabase } from '../core/database/database.ts';
import type { SqlRow } from '../core/database/statement.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { nextUpdatedAt, type RowData } from './merge-rows.ts';
import type { SyncedTable } from './synced-tables.ts';
import { writeMergedRow, writePulledRow } from './write-row.ts';

/**
 * Two devices without a connection may each have added a user "budi". Both people stay: the row with the later id gets
 * another name, which every device finds by itself. Fails where no taken name stands in the way of the pulled row.
 */
export function writeUnderFreeNames(database: AppDatabase, table: SyncedTable, row: RowData, updatedAt: string): void {
  runInTransaction(database, () => {
    const renamed: Record<string, unknown> = {};
    for (const column of table.uniqueColumns) {
      const owner = ownerOf(database, table, column, row);
      if (!owner) continue;
      if (String(owner.id) < String(row.id)) {
        renamed[column] = nameApart(row, column);
      } else {
        const makesRoom = { ...owner, [column]: nameApart(owner, column) };
        writeMergedRow(database, table, makesRoom, nextUpdatedAt(owner.updated_at));
      }
    }
    if (Object.keys(renamed).length === 0) writePulledRow(database, table, row);
    else writeMergedRow(database, table, { ...row, ...renamed }, nextUpdatedAt(updatedAt));
  });
}

const ownerOf = (database: AppDatabase, { name }: SyncedTable, column: string, row: RowData): SqlRow | null =>
  database.selectOne(`SELECT * FROM "${name}" WHERE "${column}" = ? AND id <> ?`, [
    String(row[column]),
    String(row.id),
  ]);

/** "budi" as "budi-x3f9a". */
const nameApart = (row: RowData, column: string): string => `${row[column]}-x${String(row.id).slice(-4)}`;
