/*
 * Plays starts of the app one after another on the same in-memory connection and checks what each
 * leaves behind. `open` brings tables only, `start` adds indexes and triggers as well. Most of the
 * tests open with one list of tables, then with a changed one, and look at the rows, the schema or
 * the `mobile_meta` notes that one start leaves for the next.
 */
import sqlite3InitModule from '@sqlite.org/sqlite-wasm';
import { beforeEach, expect, test } from 'vitest';
import { appIdentity } from '../identity.ts';
import { type ContractTable, schemaContract } from '../schema/contract.ts';
import { readMeta, writeMeta } from '../settings.ts';
import { bringIndexesAndTriggers } from './indexes-and-triggers.ts';
import { openDatabase } from './open.ts';

const sqlite = await sqlite3InitModule();
sqlite.config.warn = () => undefined;

/**
 * Tests share this variable, not its content: each begins with an empty database, and `open` takes
 * whichever connection stands here at that moment.
 */
let connection = new sqlite.oo1.DB(':memory:');
beforeEach(() => {
  connection = new sqlite.oo1.DB(':memory:');
});

/** A version of the app opens the file. Nobody but its schema says that it is another one. */
const open = (tables: readonly ContractTable[]) =>
  openDatabase(sqlite, connection, { app: 'workshop', marker: '1', tables });

/** The same with all that its start does. */
function start(tables: readonly ContractTable[], deviceSchema = '') {
  // The contract of `open` names no build, so no start counts as up to date and the tables are
  // compared every time.
  const database = open(tables);
  bringIndexesAndTriggers(database, deviceSchema);
  return database;
}

const bays: ContractTable = { name: 'bays', columns: { id: 'TEXT PRIMARY KEY NOT NULL', name: 'TEXT NOT NULL' } };
const tools: ContractTable = { name: 'tools', syncKey: ['id'], columns: { id: 'TEXT PRIMARY KEY NOT NULL' } };
const flags: ContractTable = { name: 'sync_flags', columns: { key: 'TEXT PRIMARY KEY NOT NULL', value: 'TEXT' } };

test('a new file gets the whole schema, and the next start of the same build only reads', () => {
  const contract = schemaContract(appIdentity.app, 'build 1');
  const database = openDatabase(sqlite, connection, contract);
  bringIndexesAndTriggers(database, '');
  const triggers = "SELECT name FROM sqlite_schema WHERE type = 'trigger' AND tbl_name IN ('sales', 'counters')";
  expect(connection.selectValues(triggers)).toHaveLength(3);
  expect([readMeta(database, 'app'), readMeta(database, 'repull_tables')]).toEqual(['workshop', null]);

  const changes = connection.changes(true);
  // `bringIndexesAndTriggers` has noted the build, so this opening skips `bringTables`; a single
  // row written would raise the total.
  openDatabase(sqlite, connection, contract);
  expect(connection.changes(true)).toBe(changes);
});

test('an older file keeps its rows and gains columns', () => {
  start([bays]).execute("INSERT INTO bays VALUES ('b1', 'Lift')");
  const columns = {
    ...bays.columns,
    seats: 'INTEGER NOT NULL DEFAULT 2',
    kind: "TEXT DEFAULT 'BOTH'",
    code: 'TEXT NOT NULL',
  } as const;
  start([{ ...bays, columns, indexes: { bays_code_unique: 'UNIQUE (code)' } }]);
  // `code` must have a value but names none for rows already there, so it is added without NOT
  // NULL and the old row holds null. `seats` has a default and keeps its NOT NULL.
  expect(connection.selectObjects('SELECT * FROM bays')).toEqual([
    { id: 'b1', name: 'Lift', seats: 2, kind: 'BOTH', code: null },
  ]);
  expect(() => connection.exec("UPDATE bays SET seats = NULL WHERE id = 'b1'")).toThrow('NOT NULL');
});

test('an older file has the indexes and triggers of the new version, word for word, and no others', () => {
  const counting = (step: number) => `
    CREATE TABLE IF NOT EXISTS visits (count INTEGER);
    CREATE INDEX IF NOT EXISTS visits_idx ON visits (count + ${step});
    CREATE TRIGGER IF NOT EXISTS visits_insert AFTER INSERT ON visits BEGIN UPDATE visits SET count = count + ${step}; END;`;
  const indexes = { bays_name_idx: '(name)', bays_sorted_idx: '(name, id)', bays_old_idx: '(id, name)' };
  const schema = () =>
    connection.selectObjects(
      "SELECT name, sql FROM sqlite_schema WHERE type IN ('index', 'trigger') AND sql IS NOT NULL ORDER BY name",
    );
  // The root page is where an index begins in the file; it shows whether the index was kept or
  // built anew.
  const placeOf = (name: string) => connection.selectValue('SELECT rootpage FROM sqlite_schema WHERE name = ?', name);

  start([{ ...bays, indexes }, tools, flags], counting(1)).execute('INSERT INTO visits VALUES (0)');
  const kept = placeOf('bays_name_idx');
  const later = { bays_name_idx: '(name)', bays_sorted_idx: 'UNIQUE (name, id)' };
  const version: Parameters<typeof start> = [[{ ...bays, indexes: later }, flags], counting(10)];
  start(...version).execute('INSERT INTO visits VALUES (0)');
  // The first insert leaves 1. The second trigger adds 10 to both rows: 1 + 10 and 0 + 10.
  expect(connection.selectValues('SELECT count FROM visits')).toEqual([11, 10]);
  // Not sorted again.
  expect(placeOf('bays_name_idx')).toBe(kept);

  const updated = schema();
  // A database that begins with the later version is the measure for the one that was updated to
  // it.
  connection = new sqlite.oo1.DB(':memory:');
  start(...version);
  expect(updated).toEqual(schema());
});

test('tables that are synced only now are pulled again in full, with those that still wait for it', () => {
  const database = open([bays, tools]);
  writeMeta(database, 'repull_tables', 'sales');
  // `contract_synced` names only tools until now, so bays is queued, behind the sales that still
  // wait.
  open([{ ...bays, syncKey: ['id'] }, tools]);
  expect(readMeta(database, 'repull_tables')).toBe('sales,bays');
});

test('a file from before synced tables were noted pulls those that hold nothing', () => {
  const database = open([bays, tools]);
  // Without the note, what is in the tables decides: bays has a row and is left alone, tools is
  // empty and racks does not exist yet.
  database.execute("DELETE FROM mobile_meta WHERE key = 'contract_synced'; INSERT INTO bays VALUES ('b1', 'Lift')");
  open([{ ...bays, syncKey: ['id'] }, tools, { ...tools, name: 'racks' }]);
  expect(readMeta(database, 'repull_tables')).toBe('tools,racks');
});

test('an update that fails leaves the file as it was, to be tried again', () => {
  open([bays]);
  // DEFAULT without a value is no valid SQL. As tools comes first, its table is already made when
  // racks fails, and the rollback must take it back.
  const broken = { ...bays, name: 'racks', columns: { id: 'TEXT NOT NULL DEFAULT' } } as const;
  expect(() => open([tools, broken])).toThrow('syntax error');
  open([tools, bays]);
  expect(connection.selectValue('SELECT COUNT(*) FROM tools')).toBe(0);
});

test.each([
  ['the file of another app', { app: 'kos', contract: '1' }, 'database aplikasi lain (kos), bukan workshop'],
  ['a file from before apps were noted', { contract: '1' }, 'database aplikasi lain (laundry), bukan workshop'],
])('%s is refused', (_, meta, message) => {
  connection.exec('CREATE TABLE mobile_meta (key text PRIMARY KEY NOT NULL, value text NOT NULL)');
  for (const [key, value] of Object.entries(meta)) {
    connection.exec({ sql: 'INSERT INTO mobile_meta VALUES (?, ?)', bind: [key, value] });
  }
  expect(() => open([bays])).toThrow(message);
  expect(connection.selectValue("SELECT name FROM sqlite_master WHERE name = 'bays'")).toBeUndefined();
});
