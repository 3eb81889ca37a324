/*
 * Turns a connection into an `AppDatabase` whose tables fit the contract. First come the settings
 * of the connection and the table for notes, then the check that the file belongs to this app, and
 * only then the comparison of tables, which a store already noted for this build skips. Tables and
 * columns are added, none are removed. What one start leaves for the next stands in `mobile_meta`.
 */
import type { Sqlite3Static, Database as SqliteConnection } from '@sqlite.org/sqlite-wasm';
import { type ContractTable, createTableSql, isSynced, type SchemaContract } from '../schema/contract.ts';
import { type ColumnDefinition, columnParts } from '../schema/table.ts';
import { readMeta, readMetaList, writeMeta } from '../settings.ts';
import { AppDatabase } from './database.ts';
import { isBroughtUpToDate } from './indexes-and-triggers.ts';
import { runInTransaction } from './transaction.ts';

/**
 * Makes an open connection the app's database: configured, and with all tables and columns of this build. Indexes and
 * triggers come with `startServices`.
 */
export function openDatabase(
  sqlite: Sqlite3Static,
  connection: SqliteConnection,
  contract: SchemaContract,
): AppDatabase {
  const database = new AppDatabase(sqlite, connection, contract);
  // Has to run outside a transaction, since SQLite neither switches to WAL nor turns on foreign
  // keys within one. `mobile_meta` must exist before `refuseOtherApp` reads it.
  database.execute(`
    PRAGMA journal_mode = WAL;
    PRAGMA foreign_keys = ON;
    -- What was saved outlives a sudden loss of power too.
    PRAGMA synchronous = FULL;
    PRAGMA busy_timeout = 5000;
    -- 16 MB: what a busy day reads finds room, and a phone with 2 GB of memory can spare them.
    PRAGMA cache_size = -16384;
    CREATE TABLE IF NOT EXISTS mobile_meta (key text PRIMARY KEY NOT NULL, value text NOT NULL);
    CREATE TABLE IF NOT EXISTS sync_row_extras (table_name text NOT NULL, row_id text NOT NULL, data_json text NOT NULL, PRIMARY KEY (table_name, row_id));
  `);
  refuseOtherApp(database, contract.app);
  if (!isBroughtUpToDate(database)) bringTables(database);
  return database;
}

/**
 * With neither note the file is new and takes the name of this app. With `contract` but no `app`
 * it counts as laundry, so a workshop refuses it.
 */
function refuseOtherApp(database: AppDatabase, app: string): void {
  // Databases from before the key existed were all laundries.
  const found = readMeta(database, 'app') ?? (readMeta(database, 'contract') === null ? app : 'laundry');
  if (found !== app) throw new Error(`database aplikasi lain (${found}), bukan ${app}`);
  if (readMeta(database, 'app') === null) writeMeta(database, 'app', app);
}

function bringTables(database: AppDatabase): void {
  const { marker, tables } = database.contract;
  const syncedTables = tables.filter(isSynced);
  // All or nothing: an update that fails halfway leaves tables and notes as they were, and the
  // next start begins again.
  runInTransaction(database, () => {
    const found = database.selectAll<{ name: string }>("SELECT name FROM sqlite_schema WHERE type = 'table'");
    const existing = new Set(found.map(({ name }) => name));
    // Comes before the loop and the notes below, as it must see which tables were missing or empty
    // and the old `contract_synced`. A file without `contract` is new and queues nothing.
    if (readMeta(database, 'contract') !== null) queueNewlySynced(database, syncedTables, existing);
    for (const table of tables) {
      if (existing.has(table.name)) addMissingColumns(database, table);
      else database.execute(createTableSql(table));
    }
    writeMeta(database, 'contract', marker);
    writeMeta(database, 'contract_tables', namesOf(tables));
    writeMeta(database, 'contract_synced', syncedTables.flatMap(sharedNames).join(','));
  });
}

/** What this device starts to sync only now was changed elsewhere before: the sync service pulls it in full. */
function queueNewlySynced(
  database: AppDatabase,
  syncedTables: readonly ContractTable[],
  existing: ReadonlySet<string>,
): void {
  const knownText = readMeta(database, 'contract_synced');
  const known = knownText === null ? null : new Set(knownText.split(','));
  // Asked only of tables that exist; for another the SELECT would throw.
  const isEmpty = (name: string) => database.selectOne(`SELECT 1 FROM "${name}" LIMIT 1`) === null;
  // One unknown name is enough: if only "settings" was noted and "settings:pos" is shared now, the
  // whole table is queued.
  const queued = syncedTables
    .filter((table) =>
      known ? !sharedNames(table).every((name) => known.has(name)) : !existing.has(table.name) || isEmpty(table.name),
    )
    .map((table) => table.name);
  if (queued.length === 0) return;
  const waiting = readMetaList(database, 'repull_tables');
  writeMeta(database, 'repull_tables', [...new Set([...waiting, ...queued])].join(','));
}

/** The table, and what leaves the device of one that is shared in part, such as "settings:pos". */
const sharedNames = ({ name, syncFilter }: ContractTable): string[] => [
  name,
  ...(syncFilter?.values ?? []).map((value) => `${name}:${value}`),
];

/**
 * Compares names only: a column whose definition changed, or that the contract no longer has,
 * stays as it is.
 */
function addMissingColumns(database: AppDatabase, table: ContractTable): void {
  const present = new Set(
    database.selectAll<{ name: string }>(`PRAGMA table_info("${table.name}")`).map((column) => column.name),
  );
  for (const [name, definition] of Object.entries<ColumnDefinition>(table.columns)) {
    if (present.has(name)) continue;
    const { type, notNull, default: preset } = columnParts(definition);
    // SQLite can't add a column that must have a value without saying which.
    const rest = preset === null ? '' : ` DEFAULT ${preset}${notNull ? ' NOT NULL' : ''}`;
    // `INTEGER NOT NULL DEFAULT 2` is added as `INTEGER DEFAULT 2 NOT NULL` and old rows read 2;
    // `TEXT NOT NULL` becomes plain `TEXT`, and old rows hold null.
    database.execute(`ALTER TABLE "${table.name}" ADD COLUMN "${name}" ${type}${rest}`);
  }
}

const namesOf = (tables: readonly ContractTable[]): string => tables.map((table) => table.name).join(',');
