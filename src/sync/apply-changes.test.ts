import { beforeEach, expect, test } from 'vitest';
import type { AppDatabase } from '../core/database/database.ts';
import { insertRow } from '../core/database/rows.ts';
import { setSyncFlag } from '../core/sync-settings.ts';
import { openFreshDevice } from '../testing/test-store.ts';
import { applyPulledChanges } from './apply-changes.ts';
import type { PulledChange } from './sync-calls.ts';

const time = (second: number) => `2026-01-05T02:00:0${second}.000Z`;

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
const pull = (...changes: PulledChange[]) => applyPulledChanges(database, changes);
const outbox = () =>
  database
    .selectAll<Record<string, string>>('SELECT * FROM sync_outbox ORDER BY id')
    .map(({ op, table_name, row_id }) => `${op} ${table_name} ${row_id}`);
/** As if it had been sent long ago. */
const forget = () => database.execute('DELETE FROM sync_outbox');

test.each<[what: string, change: string, pulled: object | null, row: object | null, unsent: number]>([
  ['counts, whatever the clocks say', '', { name: 'there', updated_at: time(1) }, { name: 'there' }, 0],
  [
    'leaves what was changed here and not sent yet',
    "UPDATE customers SET phone = '0812', updated_at = '2026'",
    { name: 'there', phone: null, updated_at: time(9) },
    { name: 'there', phone: '0812', updated_at: time(9) },
    1,
  ],
  [
    'takes an unsent change along when it deletes the row',
    "UPDATE customers SET phone = '0812', updated_at = '2026'",
    null,
    null,
    0,
  ],
  ['waits for the server’s answer to a row that was deleted here', 'DELETE FROM customers', { name: 'there' }, null, 1],
  [
    'waits for the server’s answer to a new row',
    "DELETE FROM customers; INSERT INTO customers (id, name, created_at, updated_at) VALUES ('a', 'new', '', '')",
    null,
    { name: 'new' },
    2,
  ],
])('a pulled version %s', (_, sql, pulled, row, unsent) => {
  const customer = { id: 'a', name: 'here', created_at: '', updated_at: time(5) };
  insertRow(database, 'customers', customer);
  forget();
  if (sql) database.execute(sql);
  pull(change('customers', { ...customer, ...pulled }, pulled ? {} : { op: 'DELETE', data: null }));
  expect(database.selectOne("SELECT * FROM customers WHERE id = 'a'")).toEqual(row && expect.objectContaining(row));
  expect(outbox()).toHaveLength(unsent);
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
