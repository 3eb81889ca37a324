import type { AppDatabase } from '../core/database/database.ts';
import type { SqlRow } from '../core/database/statement.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import type { RowData } from './merge-rows.ts';
import type { SyncedTable } from './synced-tables.ts';
import { writeChangedRow, writePulledRow } from './write-row.ts';

/**
 * Two devices without a connection may each have added a user "budi". Both people stay: the row with the later id gets
 * another name, which every device finds by itself. Fails where no taken name stands in the way of the pulled row.
 */
export function writeUnderFreeNames(database: AppDatabase, table: SyncedTable, row: RowData): void {
  runInTransaction(database, () => {
    const renamed: Record<string, unknown> = {};
    for (const column of table.uniqueColumns) {
      const owner = ownerOf(database, table, column, row);
      if (!owner) continue;
      if (String(owner.id) < String(row.id)) {
        renamed[column] = nameApart(row, column);
      } else {
        writeChangedRow(database, table, { ...owner, [column]: nameApart(owner, column) }, [column]);
      }
    }
    if (Object.keys(renamed).length === 0) writePulledRow(database, table, row);
    else writeChangedRow(database, table, { ...row, ...renamed }, Object.keys(renamed));
  });
}

const ownerOf = (database: AppDatabase, { name }: SyncedTable, column: string, row: RowData): SqlRow | null =>
  database.selectOne(`SELECT * FROM "${name}" WHERE "${column}" = ? AND id <> ?`, [
    String(row[column]),
    String(row.id),
  ]);

/** "budi" as "budi-x3f9a". */
const nameApart = (row: RowData, column: string): string => `${row[column]}-x${String(row.id).slice(-4)}`;
