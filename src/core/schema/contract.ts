import { cashTables } from './cash.ts';
import { catalogTables } from './catalog.ts';
import { commissionTables } from './commissions.ts';
import { customerTables } from './customers.ts';
import { inventoryTables } from './inventory.ts';
import { careTables } from './other-trades/care.ts';
import { foodTables } from './other-trades/food.ts';
import { laundryTables } from './other-trades/laundry.ts';
import { purchasingTables } from './purchasing.ts';
import { receivableTables } from './receivables.ts';
import { changedPartsSql } from './row-parts.ts';
import { salesTables } from './sales.ts';
import { serviceOrderTables } from './service-orders.ts';
import { storeTables } from './store.ts';
import type { ColumnDefinition, TableDefinition } from './table.ts';

export const allTables = {
  ...storeTables,
  ...catalogTables,
  ...salesTables,
  ...customerTables,
  ...cashTables,
  ...receivableTables,
  ...inventoryTables,
  ...purchasingTables,
  ...serviceOrderTables,
  ...commissionTables,
  ...laundryTables,
  ...careTables,
  ...foodTables,
};

export type Tables = typeof allTables;
export type TableName = keyof Tables;

type ColumnType<Definition> = Definition extends `TEXT${string}` ? string : number;
type ColumnValue<Definition> = Definition extends `${string} NOT NULL${string}`
  ? ColumnType<Definition>
  : ColumnType<Definition> | null;

/** A stored row, as SELECT * gives it. */
export type Row<Name extends TableName> = {
  -readonly [Column in keyof Tables[Name]['columns']]: ColumnValue<Tables[Name]['columns'][Column]>;
};

type Writable<Value> = Extract<Value, number> extends never ? Value : Value | boolean;

type NeededColumn<Columns> = {
  [Column in keyof Columns]: Columns[Column] extends `${string} NOT NULL${string}`
    ? Columns[Column] extends `${string} DEFAULT ${string}` | `${string} AUTOINCREMENT${string}`
      ? never
      : Column
    : never;
}[keyof Columns];

/** Column values to change; truth values may be given as such. */
export type RowChange<Name extends TableName> = {
  [Column in keyof Row<Name>]?: Writable<Row<Name>[Column]>;
};

/** A row to insert: what has a default or may be null can be left out. */
export type NewRow<Name extends TableName> = RowChange<Name> & {
  [Column in NeededColumn<Tables[Name]['columns']> & keyof Row<Name>]: Writable<Row<Name>[Column]>;
};

export interface ContractTable extends TableDefinition {
  readonly name: string;
}

/** What a database must hold to serve one app build. */
export interface SchemaContract {
  app: string;
  /** Sorts after that of every version with fewer columns: such a version takes no backup from this one. */
  marker: string;
  tables: readonly ContractTable[];
  /** The first start of each build compares the store with all of this. Missing: every start does. */
  build?: string;
}

export function schemaContract(app: string, build?: string): SchemaContract {
  const tables = Object.entries<TableDefinition>(allTables)
    .filter(([, table]) => table.builds === undefined || table.builds.includes(app))
    .map(([name, table]) => ({ name, ...table }));
  // Columns are only ever added.
  const columnCount = tables.reduce((count, { columns }) => count + Object.keys(columns).length, 0);
  return { app, marker: `0096_sync_triggers_kos_gate_${String(columnCount).padStart(5, '0')}`, tables, build };
}

export const isSynced = (table: TableDefinition): boolean => table.syncKey !== undefined;

export function createTableSql(table: ContractTable): string {
  const columns = Object.entries<ColumnDefinition>(table.columns).map(([name, column]) => `"${name}" ${column}`);
  if (table.primaryKey) columns.push(`PRIMARY KEY (${table.primaryKey.join(', ')})`);
  return `CREATE TABLE "${table.name}" (${columns.join(', ')})`;
}

export function createIndexSql(table: ContractTable): string[] {
  return Object.entries(table.indexes ?? {}).map(([name, columns]) => {
    const unique = columns.startsWith('UNIQUE ');
    const on = unique ? columns.slice('UNIQUE '.length) : columns;
    return `CREATE ${unique ? 'UNIQUE ' : ''}INDEX IF NOT EXISTS "${name}" ON "${table.name}" ${on};`;
  });
}

/**
 * The triggers that note every change of a synced table for the server: of which row, when, and which parts of it. They
 * rest while sync is off, and while pulled rows are being written, so that nothing goes back to where it came from.
 */
export function createTriggerSql(table: ContractTable): string[] {
  const { name, syncKey, syncFilter, merge, columns } = table;
  if (!syncKey) return [];
  const key = (row: 'OLD' | 'NEW') => syncKey.map((column) => `${row}."${column}"`).join(" || '|' || ");
  const flag = (flagKey: string) => `COALESCE((SELECT value FROM sync_flags WHERE key = '${flagKey}'), '0')`;
  const listening = `${flag('applying')} <> '1' AND ${flag('enabled')} = '1'`;
  const shared = (row: 'OLD' | 'NEW') =>
    syncFilter
      ? ` AND ${row}."${syncFilter.column}" IN (${syncFilter.values.map((value) => `'${value}'`).join(', ')})`
      : '';
  const note = (row: 'OLD' | 'NEW', op: 'UPSERT' | 'DELETE', at: string, condition = '', parts = 'NULL, NULL') =>
    `INSERT INTO sync_outbox (table_name, row_id, op, at, parts, former_at) SELECT '${name}', ${key(row)}, '${op}', ${at}, ${parts} WHERE 1${shared(row)}${condition};`;
  const keyChanged = syncKey.map((column) => `OLD."${column}" IS NOT NEW."${column}"`).join(' OR ');
  const changedParts = merge?.parts && `iif(${keyChanged}, NULL, ${changedPartsSql(table)}), OLD.updated_at`;
  const { insertedAt, updatedAt, deletedAt } = changeTimesSql(table);
  // The time alone is moved on by the device itself, after a change that was noted.
  const told = Object.keys(columns).filter((column) => column !== 'updated_at');
  const trigger = (suffix: string, event: string, body: string) =>
    `CREATE TRIGGER "sync_${name}_${suffix}" AFTER ${event} ON "${name}" WHEN ${listening} BEGIN ${body} END;`;
  return [
    trigger('ai', 'INSERT', note('NEW', 'UPSERT', insertedAt)),
    trigger(
      'au',
      `UPDATE OF ${told.map((column) => `"${column}"`).join(', ')}`,
      `${note('OLD', 'DELETE', deletedAt, ` AND (${keyChanged})`)} ${note('NEW', 'UPSERT', updatedAt, '', changedParts)}`,
    ),
    trigger('ad', 'DELETE', note('OLD', 'DELETE', deletedAt)),
  ];
}

/**
 * SQL for the time of a change. It is later than the version that it was made to, whatever the clock says. A deletion,
 * and a row that doesn't tell its time, is also later than all that this device has sent.
 */
export function changeTimesSql({ columns }: ContractTable): {
  insertedAt: string;
  updatedAt: string;
  deletedAt: string;
} {
  const now = "strftime('%Y-%m-%dT%H:%M:%fZ', 'now')";
  const after = (time: string) => `COALESCE(strftime('%Y-%m-%dT%H:%M:%fZ', ${time}, '+0.001 seconds'), '')`;
  const afterAllSent = `max(${now}, ${after("(SELECT value FROM sync_flags WHERE key = 'sent_at')")})`;
  if (!('updated_at' in columns)) return { insertedAt: afterAllSent, updatedAt: afterAllSent, deletedAt: afterAllSent };
  const ownTime = `COALESCE(strftime('%Y-%m-%dT%H:%M:%fZ', NEW.updated_at), ${now})`;
  return {
    insertedAt: ownTime,
    updatedAt: `max(${ownTime}, ${after('OLD.updated_at')})`,
    deletedAt: `max(${afterAllSent}, ${after('OLD.updated_at')})`,
  };
}
