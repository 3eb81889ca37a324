import type { AppDatabase } from '../core/database/database.ts';
import type { SqlRow } from '../core/database/statement.ts';
import { type ContractTable, isSynced, type SchemaContract } from '../core/schema/contract.ts';
import { columnParts } from '../core/schema/table.ts';

/** How a table takes part in the sync. */
export interface SyncedTable {
  readonly name: string;
  /** The columns that name a row on every device. */
  readonly key: readonly string[];
  readonly filter: ContractTable['syncFilter'];
  /** Column to its type. */
  readonly columns: ReadonlyMap<string, string>;
  /** How it stands in the schema. */
  readonly rules: ContractTable;
  /** Columns that no two rows may share, each such group by itself. */
  readonly uniqueColumns: readonly string[];
}

const described = new WeakMap<SchemaContract, ReadonlyMap<string, SyncedTable>>();

/** The tables that devices share, by name. */
export function syncedTables({ contract }: AppDatabase): ReadonlyMap<string, SyncedTable> {
  const known = described.get(contract);
  if (known) return known;
  const tables = new Map(contract.tables.filter(isSynced).map((table) => [table.name, describe(table)]));
  described.set(contract, tables);
  return tables;
}

function describe(rules: ContractTable): SyncedTable {
  const { name, syncKey = [], syncFilter, columns, indexes = {} } = rules;
  return {
    name,
    key: syncKey,
    filter: syncFilter,
    columns: new Map(Object.entries(columns).map(([column, definition]) => [column, columnParts(definition).type])),
    rules,
    uniqueColumns: Object.values(indexes).flatMap((index) => /^UNIQUE \((\w+)\)$/.exec(index)?.[1] ?? []),
  };
}

/** The text that names a row in the outbox and on the way; a key of several columns is joined with "|". */
export const rowIdOf = (key: readonly string[]): string => key.join('|');

/** The key that a row id stands for. Only the last part may hold further "|"; null when there are too few. */
export function rowKeyValues({ key }: SyncedTable, rowId: string): string[] | null {
  const parts = rowId.split('|');
  if (parts.length < key.length) return null;
  return [...parts.slice(0, key.length - 1), parts.slice(key.length - 1).join('|')];
}

export const sameKeySql = ({ key }: SyncedTable): string => key.map((column) => `"${column}" = ?`).join(' AND ');

export const selectRowByKey = (database: AppDatabase, table: SyncedTable, key: readonly string[]): SqlRow | null =>
  database.selectOne(`SELECT * FROM "${table.name}" WHERE ${sameKeySql(table)}`, key);
