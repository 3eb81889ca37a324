import { beforeEach, expect, test } from 'vitest';
import type { AppDatabase, SqlValue } from '../core/database/database.ts';
import { insertRow } from '../core/database/rows.ts';
import type { ContractTable } from '../core/schema/contract.ts';
import { setSyncFlag } from '../core/sync-settings.ts';
import { openFreshDevice, openMemoryDatabase } from '../testing/test-store.ts';
import { applyPulledChanges } from './apply-changes.ts';
import type { PulledChange } from './sync-calls.ts';

const time = (second: number) => `2026-01-05T02:00:0${second}.000Z`;
const own = 'device-m';

let database: AppDatabase;
beforeEach(() => {
  ({ database } = openFreshDevice());
  setSyncFlag(database, 'enabled', '1');
});

const unit = (id: string, name: string, at = time(5)) => ({ id, name, code: '', created_at: '', updated_at: at });

/** A change of another device, unless it says otherwise. */
const change = (table: string, data: Record<string, unknown>, rest: Partial<PulledChange> = {}): PulledChange => ({
  table,
  id: String(data.id),
  op: 'UPSERT',
  updatedAt: String(data.updated_at ?? time(5)),
  deviceId: 'device-z',
  data,
  ...rest,
});
const pull = (...changes: PulledChange[]) => applyPulledChanges(database, changes, own);
const names = () => database.selectAll<{ name: string }>('SELECT name FROM units ORDER BY id').map(({ name }) => name);
const outbox = () =>
  database
    .selectAll<Record<string, string>>('SELECT * FROM sync_outbox ORDER BY id')
    .map(({ op, table_name, row_id }) => `${op} ${table_name} ${row_id}`);
/** As if it had been sent long ago. */
const forget = () => database.execute('DELETE FROM sync_outbox');

test.each<[what: string, here: string | null, pulled: Partial<PulledChange> & { at?: string }, stays: string[]]>([
  ['a new row', null, {}, ['pulled']],
  ['a later version', time(4), {}, ['pulled']],
  ['an earlier version', time(6), {}, ['here']],
  ['one of the same time, from a device that sorts later', time(5), {}, ['pulled']],
  ['one of the same time, from a device that sorts earlier', time(5), { deviceId: 'device-a' }, ['here']],
  ['one of the same time, from nobody', time(5), { deviceId: null }, ['here']],
  ['an own version that is here', time(4), { deviceId: own }, ['here']],
  ['an own version that got lost', null, { deviceId: own }, ['pulled']],
  ['a later deletion', time(4), { op: 'DELETE', data: null }, []],
  ['an earlier deletion', time(6), { op: 'DELETE', data: null }, ['here']],
])('%s', (_, here, pulled, stays) => {
  if (here) insertRow(database, 'units', unit('a', 'here', here));
  forget();
  pull(change('units', unit('a', 'pulled'), pulled));
  expect(names()).toEqual(stays);
  expect(outbox()).toEqual([]);
});

test('what was deleted here and is not sent yet stays deleted, also on a device that made it', () => {
  insertRow(database, 'units', unit('a', 'here'));
  database.execute('DELETE FROM units');
  expect(pull(change('units', unit('a', 'x')), change('units', unit('a', 'x'), { deviceId: own }))).toEqual({
    applied: 0,
    skipped: 2,
    refused: 0,
  });
  expect(names()).toEqual([]);
});

test('rows come in any order, and only tables, settings and keys that are shared', () => {
  const variant = { id: 'v', item_id: 'later', created_at: '', updated_at: time(1) };
  const setting = (key: string) => change('settings', { key, value_json: '{}', updated_at: time(1) }, { id: key });
  const counts = pull(
    change('item_variants', variant),
    change('sync_flags', { key: 'applying', value: '1' }),
    change('no_such_table', { id: 'x' }),
    setting('server.access'),
    setting('workshop'),
    change('supplier_products', {}, { id: 'only-one-part' }),
  );
  expect(counts).toEqual({ applied: 2, skipped: 4, refused: 0 });
  expect(database.selectAll("SELECT key FROM settings WHERE key IN ('server.access', 'workshop')")).toHaveLength(1);
  // From here on parents are asked for again.
  expect(() => insertRow(database, 'item_variants', { ...variant, id: 'w' })).toThrow('FOREIGN KEY');
});

test('values fit their columns, or the row is refused and the others stay', () => {
  const counts = pull(
    change('units', { ...unit('a', 'ok'), fractional: true, version: '3', code: 12 }),
    change('units', { ...unit('b', 'text'), version: 'three' }),
    change('units', { ...unit('c', 'large'), version: 1e20 }),
    change('units', { id: 'd', name: 'without code' }),
    change('units', { ...unit('e', 'later'), 'colour" = 1; --': 'red', tags: ['x'] }),
  );
  expect(counts).toEqual({ applied: 2, skipped: 0, refused: 3 });
  expect(database.selectAll('SELECT id, fractional, version, code, deleted_at FROM units')).toEqual([
    { id: 'a', fractional: 1, version: 3, code: '12', deleted_at: null },
    { id: 'e', fractional: 0, version: 1, code: '', deleted_at: null },
  ]);
  expect(database.selectAll('SELECT * FROM sync_row_extras')).toEqual([
    { table_name: 'units', row_id: 'e', data_json: '{"colour\\" = 1; --":"red","tags":["x"]}' },
  ]);
});

test('an order whose details are damaged is refused, and the others stay', () => {
  const order = (id: string, details: string) =>
    change('service_orders', {
      ...{ id, number: id, kind: 'WORKSHOP', customer_id: 'c', details_json: details },
      ...{ received_at: time(1), created_at: time(1), updated_at: time(1) },
    });
  expect(pull(order('a', '{"plate":'), order('b', '{}'))).toEqual({ applied: 1, skipped: 0, refused: 1 });
});

test('the older of two stores that become one gives its name', () => {
  const profile = (id: string, createdAt: string) =>
    change('business_profile', { id, name: id, created_at: createdAt, updated_at: time(1) });
  pull(profile('b', time(2)), profile('c', time(3)), profile('a', time(1)));
  expect(database.selectAll('SELECT name FROM business_profile')).toEqual([{ name: 'a' }]);
});

/** A table whose rows can reach an end, and keep what was printed. */
const tickets: ContractTable = {
  name: 'tickets',
  syncKey: ['id'],
  merge: { terminal: { column: 'status', values: ['VOID'] }, sticky: ['printed_at'] },
  columns: {
    id: 'TEXT PRIMARY KEY NOT NULL',
    status: "TEXT NOT NULL DEFAULT 'OPEN'",
    note: 'TEXT',
    printed_at: 'TEXT',
    updated_at: 'TEXT NOT NULL',
  },
};

test.each<[what: string, here: object, pulled: object | null, result: object, isSentBack: boolean]>([
  [
    'a final state stays, though the other version is later',
    { status: 'VOID', note: 'here' },
    { note: 'there', at: 5 },
    { status: 'VOID', note: 'here', updated_at: '2026-01-05T02:00:05.001Z' },
    true,
  ],
  [
    'a final state comes, though it is earlier',
    { note: 'here', at: 6 },
    { status: 'VOID', note: 'there', at: 5 },
    { status: 'VOID', note: 'there', updated_at: '2026-01-05T02:00:06.001Z' },
    true,
  ],
  ['of two final states the later', { status: 'VOID', note: 'here' }, { status: 'VOID', at: 5 }, { note: null }, false],
  [
    'what was printed stays printed',
    { printed_at: 'noon', at: 4 },
    { note: 'there', at: 5 },
    { printed_at: 'noon', note: 'there' },
    true,
  ],
  ['what was printed is not deleted', { printed_at: 'noon' }, null, { printed_at: 'noon' }, true],
  ['what is later holds all by itself', {}, { printed_at: 'noon', at: 5 }, { printed_at: 'noon' }, false],
])('%s', (_, here, pulled, result, isSentBack) => {
  database = openMemoryDatabase({ ...database.contract, tables: [...database.contract.tables, tickets] });
  const row = ({ at = 4, ...rest }: { at?: number }): Record<string, SqlValue> => ({
    id: 't',
    status: 'OPEN',
    note: null,
    printed_at: null,
    updated_at: time(at),
    ...rest,
  });
  const stored = row(here);
  database.execute(`INSERT INTO tickets (${Object.keys(stored)}) VALUES (?, ?, ?, ?, ?)`, Object.values(stored));
  pull(change('tickets', row(pulled ?? { at: 5 }), pulled ? {} : { op: 'DELETE', data: null }));
  expect(database.selectOne('SELECT * FROM tickets')).toMatchObject(result);
  expect(outbox()).toEqual(isSentBack ? ['UPSERT tickets t'] : []);
});
