import { expect, test, vi } from 'vitest';
import { openInMemory } from '../testing/test-database.ts';
import { embeddedDatabase } from './embedded.ts';
import { moveData } from './move-data.ts';
import { createTables } from './tables.ts';

test('all shops move to another Postgres as they are, but not to where others are', async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  const [from, to] = [embeddedDatabase(openInMemory), embeddedDatabase(openInMemory)];
  for (const database of [from, to]) await createTables(database);
  await from.query("INSERT INTO stores (id, newest, created_at) VALUES ('s', 1772413200000, '2026-03-02')");
  await from.query(
    `INSERT INTO changes (store_id, table_name, row_id, seq, op, updated_at, data, sent_by, sent_at)
     SELECT 's', 'items', 'r' || n, n, 'UPSERT', '', '{"name": "Oli \\"1 l\\"", "b":1, "a":null}', 'd', '{}'
     FROM generate_series(1, 450) n`,
  );
  const photo = new Uint8Array([0xff, 0xd8, 0, 1, 92]);
  await from.query("INSERT INTO photos VALUES ('s', 'workshop', 'p', 'image/jpeg', $1, 5, '2026-03-02')", [photo]);
  await moveData(from, to);
  for (const sql of [
    'SELECT * FROM stores',
    'SELECT *, data::text FROM changes ORDER BY seq',
    'SELECT * FROM photos',
  ]) {
    expect(await to.query(sql)).toEqual(await from.query(sql));
  }
  await expect(moveData(from, to)).rejects.toThrow('There are shops');
});

test('half an emoji in what one phone once reported keeps nobody from moving', async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  const [from, to] = [embeddedDatabase(openInMemory), embeddedDatabase(openInMemory)];
  for (const database of [from, to]) await createTables(database);
  const error = JSON.stringify({ message: 'Ban 🛵\ud83d', stack: 'at C:\\ud83d' });
  await from.query("INSERT INTO device_errors VALUES ('s', 'd', 'h', '2026-03-02', 1, $1::text::json)", [error]);
  await moveData(from, to);
  expect(await to.query('SELECT error FROM device_errors')).toEqual([
    { error: { message: 'Ban 🛵\ufffd', stack: 'at C:\\ud83d' } },
  ]);
});
