/*
 * Writes rows with plain SQL and reads back what the triggers noted in sync_outbox. Each test
 * starts on a fresh device with sync switched on, as the triggers rest without that flag. The
 * order of the notes matters as much as their content.
 */
import { beforeEach, expect, test } from 'vitest';
import { openFreshDevice } from '../../testing/test-store.ts';
import type { AppDatabase } from '../database/database.ts';
import { writeSetting } from '../settings.ts';
import { setSyncFlag } from '../sync-settings.ts';

let database: AppDatabase;
beforeEach(() => {
  ({ database } = openFreshDevice());
  setSyncFlag(database, 'enabled', '1');
});

const outbox = () =>
  database
    .selectAll<{ table_name: string; row_id: string; op: string }>('SELECT * FROM sync_outbox ORDER BY id')
    .map((change) => `${change.op} ${change.table_name} ${change.row_id}`);

const addUnit = (id: string) =>
  database.execute("INSERT INTO units (id, name, code, created_at, updated_at) VALUES (?, 'Set', 'set', '', '')", [id]);

test('every change of a synced row is noted for the server', () => {
  addUnit('u1');
  database.execute("UPDATE units SET name = 'Pasang' WHERE id = 'u1'");
  // A new key gives two notes, the old name's deletion first, because the outbox knows a row only
  // by its key.
  database.execute("UPDATE units SET id = 'u2'");
  database.execute('DELETE FROM units');
  expect(outbox()).toEqual([
    'UPSERT units u1',
    'UPSERT units u1',
    'DELETE units u1',
    'UPSERT units u2',
    'DELETE units u2',
  ]);
  // The unit was added with an empty updated_at, which is no time, so the trigger fell back to the
  // clock.
  const { at } = database.selectOne('SELECT at FROM sync_outbox') as { at: string };
  expect(at).toMatch(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/);
});

test('a row with two keys is named by both', () => {
  database.execute("INSERT INTO supplier_products (supplier_id, variant_id, updated_at) VALUES ('s1', 'v1', '')");
  database.execute("UPDATE supplier_products SET variant_id = 'v2'");
  expect(outbox()).toEqual([
    'UPSERT supplier_products s1|v1',
    'DELETE supplier_products s1|v1',
    'UPSERT supplier_products s1|v2',
  ]);
});

test('nothing is noted while sync is off or while pulled rows are written', () => {
  setSyncFlag(database, 'applying', '1');
  addUnit('u1');
  // Each flag is tried alone: u1 meets applying, u2 meets sync switched off, and u3 finds no
  // flags, which counts as off.
  setSyncFlag(database, 'applying', '0');
  setSyncFlag(database, 'enabled', '0');
  addUnit('u2');
  database.execute('DELETE FROM sync_flags');
  addUnit('u3');
  expect(outbox()).toEqual([]);
});

test('settings of this device alone never leave it', () => {
  const own = ['server.access', 'sync', 'device', 'device.location'] as const;
  for (const key of own) writeSetting(database, key, { token: 'x' });
  writeSetting(database, 'workshop', {});
  database.execute("DELETE FROM settings WHERE key = 'sync'");
  // The old key is shared and the new one isn't, so the row's deletion is noted without an UPSERT
  // to follow.
  database.execute("UPDATE settings SET key = 'device.old' WHERE key = 'workshop'");
  expect(outbox()).toEqual(['UPSERT settings workshop', 'DELETE settings workshop']);
});
