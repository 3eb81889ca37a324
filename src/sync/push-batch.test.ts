import { beforeEach, expect, test } from 'vitest';
import type { AppDatabase } from '../core/database/database.ts';
import { setSyncFlag } from '../core/sync-settings.ts';
import { openFreshDevice } from '../testing/test-store.ts';
import { pendingOutboxCount } from './outbox.ts';
import { acknowledgePushed, buildPushBatch, secondsToSend } from './push-batch.ts';

let database: AppDatabase;
beforeEach(() => {
  ({ database } = openFreshDevice());
  setSyncFlag(database, 'enabled', '1');
});

const addUnit = (id: string, name = '', updatedAt = '2026-01-05T02:00:00.000Z') =>
  database.execute('INSERT INTO units (id, name, code, created_at, updated_at) VALUES (?, ?, ?, ?, ?)', [
    id,
    name,
    '',
    '',
    updatedAt,
  ]);
const sent = () => buildPushBatch(database).changes.map(({ op, table, id }) => `${op} ${table} ${id}`);

test('a row goes out once, as it is now, with what only newer versions know of it', () => {
  addUnit('a', 'Set');
  addUnit('gone');
  database.execute("UPDATE units SET name = 'Pasang' WHERE id = 'a'; DELETE FROM units WHERE id = 'gone'");
  database.execute(`INSERT INTO sync_row_extras VALUES ('units', 'a', '{"colour":"red","name":"old"}')`);
  expect(pendingOutboxCount(database)).toBe(2);
  expect(buildPushBatch(database).changes).toMatchObject([
    { id: 'a', op: 'UPSERT', updatedAt: '2026-01-05T02:00:00.001Z', data: { name: 'Pasang', colour: 'red' } },
    { id: 'gone', op: 'DELETE', updatedAt: expect.stringMatching(/Z$/), data: null },
  ]);
});

test('what changes while a batch is on its way is sent again, and what is no longer shared is forgotten', () => {
  addUnit('a');
  addUnit('b');
  database.execute("INSERT INTO sync_outbox (table_name, row_id, op, at) VALUES ('lifts', 'l', 'UPSERT', '')");
  const batch = buildPushBatch(database);
  expect(batch.changes).toHaveLength(2);
  database.execute("UPDATE units SET name = 'Pasang' WHERE id = 'b'");
  acknowledgePushed(database, batch);
  expect(sent()).toEqual(['UPSERT units b']);
});

test('a change names every column that it counts for, as others may put them together in another way', () => {
  database.execute("INSERT INTO customers (id, name, created_at, updated_at) VALUES ('a', 'Ani', '', '')");
  acknowledgePushed(database, buildPushBatch(database));
  database.execute("UPDATE customers SET member_since = '2026-01-05', phone = '0812' WHERE id = 'a'");
  const [change] = buildPushBatch(database).changes;
  expect(Object.keys(change?.changedAt ?? {}).sort()).toEqual(['member_no', 'member_since', 'phone']);
});

test('a key of two columns may hold the sign that parts them', () => {
  database.execute("INSERT INTO supplier_products (supplier_id, variant_id, updated_at) VALUES ('s', 'v|1', '')");
  expect(buildPushBatch(database).changes).toMatchObject([{ id: 's|v|1', data: { variant_id: 'v|1' } }]);
});

test('a row that no server takes keeps nothing else waiting, and is told', () => {
  addUnit('a', 'x'.repeat(1_000_001));
  addUnit('b');
  const batch = buildPushBatch(database);
  expect(batch).toMatchObject({
    changes: [{ id: 'b' }],
    refused: [{ table: 'units', reason: 'INVALID' }],
    isLast: true,
  });
  acknowledgePushed(database, batch);
  expect(pendingOutboxCount(database)).toBe(0);
});

test('batches hold 500 rows, and less where these are large', () => {
  for (let row = 0; row <= 500; row++) addUnit(`${row}`);
  const first = buildPushBatch(database);
  expect([first.changes.length, first.isLast]).toEqual([500, false]);
  acknowledgePushed(database, first);
  for (const id of ['x', 'y', 'z']) addUnit(id, 'x'.repeat(300_000));
  expect(sent()).toEqual(['UPSERT units 500', 'UPSERT units x']);
  expect(buildPushBatch(database).isLast).toBe(false);
});

test('a request has half a minute, but for a large row alone', () => {
  const secondsFor = (...lengths: number[]) => {
    database.execute('DELETE FROM sync_outbox; DELETE FROM units; DELETE FROM sync_outbox');
    for (const [id, length] of lengths.entries()) addUnit(`${id}`, 'x'.repeat(length));
    return secondsToSend(buildPushBatch(database));
  };
  expect([secondsFor(5000), secondsFor(100_000, 100_000), secondsFor(200_000)]).toEqual([30, 30, 201]);
  expect(secondsFor(900_000)).toBe(300);
});
