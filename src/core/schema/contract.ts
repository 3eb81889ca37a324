import { sumOf } from '../sum-of.ts';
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
  const columnCount = sumOf(tables.map(({ columns }) => Object.keys(columns).length));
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
