import sqlite3InitModule from '@sqlite.org/sqlite-wasm';
import { beforeEach, expect, test } from 'vitest';
import { appIdentity } from '../identity.ts';
import { type ContractTable, schemaContract } from '../schema/contract.ts';
import { readMeta, writeMeta } from '../settings.ts';
import { openDatabase } from './open.ts';

const sqlite = await sqlite3InitModule();
sqlite.config.warn = () => undefined;

let connection = new sqlite.oo1.DB(':memory:');
beforeEach(() => {
  connection = new sqlite.oo1.DB(':memory:');
});

/** Starts the app again on the same file, with the schema of that day. */
const start = (marker: string, tables: readonly ContractTable[]) =>
  openDatabase(sqlite, connection, { app: 'workshop', marker, tables });

const bays: ContractTable = { name: 'bays', columns: { id: 'TEXT PRIMARY KEY NOT NULL', name: 'TEXT NOT NULL' } };
const tools: ContractTable = { name: 'tools', syncKey: ['id'], columns: { id: 'TEXT PRIMARY KEY NOT NULL' } };

test('a new file gets the whole schema, and a second start changes nothing', () => {
  const contract = schemaContract(appIdentity.app);
  const objects = () => connection.selectObjects('SELECT type, name, sql FROM sqlite_master ORDER BY name');

  const database = openDatabase(sqlite, connection, contract);
  expect(objects().filter(({ name }) => /^sync_(sales|counters)_a.$/.test(name as string))).toHaveLength(3);
  expect([readMeta(database, 'app'), readMeta(database, 'repull_tables')]).toEqual(['workshop', null]);

  const before = { objects: objects(), changes: connection.changes(true) };
  openDatabase(sqlite, connection, contract);
  expect({ objects: objects(), changes: connection.changes(true) }).toEqual(before);
});

test('an older file keeps its rows and gains columns, indexes and the new text of its triggers', () => {
  start('1', [bays, tools]).execute("INSERT INTO bays VALUES ('b1', 'Lift')");
  connection.exec(
    "DROP TRIGGER sync_tools_ad; CREATE TRIGGER sync_tools_ad AFTER DELETE ON tools BEGIN SELECT 'old'; END",
  );

  const columns = {
    ...bays.columns,
    seats: 'INTEGER NOT NULL DEFAULT 2',
    kind: "TEXT DEFAULT 'BOTH'",
    code: 'TEXT NOT NULL',
  };
  const indexes = { bays_code_unique: 'UNIQUE (code)' };
  start('2', [{ ...bays, columns, indexes } as ContractTable, tools]);

  expect(connection.selectObjects('SELECT * FROM bays')).toEqual([
    { id: 'b1', name: 'Lift', seats: 2, kind: 'BOTH', code: null },
  ]);
  expect(() => connection.exec("UPDATE bays SET seats = NULL WHERE id = 'b1'")).toThrow('NOT NULL');
  expect(connection.selectValue("SELECT 1 FROM sqlite_master WHERE name = 'bays_code_unique'")).toBe(1);
  expect(connection.selectValue("SELECT sql FROM sqlite_master WHERE name = 'sync_tools_ad'")).not.toContain('old');
});

test('tables that are synced only now are pulled again in full, with those that still wait for it', () => {
  const database = start('1', [bays, tools]);
  writeMeta(database, 'repull_tables', 'sales');
  start('2', [{ ...bays, syncKey: ['id'] }, tools]);
  expect(readMeta(database, 'repull_tables')).toBe('sales,bays');
});

test('a file from before synced tables were noted pulls those that hold nothing', () => {
  const database = start('1', [bays, tools]);
  database.execute("DELETE FROM mobile_meta WHERE key = 'contract_synced'; INSERT INTO bays VALUES ('b1', 'Lift')");
  start('1', [{ ...bays, syncKey: ['id'] }, tools, { ...tools, name: 'racks' }]);
  expect(readMeta(database, 'repull_tables')).toBe('tools,racks');
});

test('an upgrade that fails leaves the file as it was, to be tried again', () => {
  const database = start('1', [bays]);
  const broken: ContractTable = { ...bays, indexes: { bays_idx: '(no_such_column)' } };
  expect(() => start('2', [tools, broken])).toThrow('no_such_column');
  expect(readMeta(database, 'contract')).toBe('1');
  start('2', [tools, bays]);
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
  expect(() => start('1', [bays])).toThrow(message);
  expect(connection.selectValue("SELECT name FROM sqlite_master WHERE name = 'bays'")).toBeUndefined();
});
