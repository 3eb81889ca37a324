import { spawnSync } from 'node:child_process';
import fs, { mkdtempSync, rmSync, type StatsFs } from 'node:fs';
import promises from 'node:fs/promises';
import { syncBuiltinESMExports } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { PGlite } from '@electric-sql/pglite';
import { expect, test, vi } from 'vitest';
import { removeInSteps } from '../store-list.ts';
import { embeddedDatabase, giveBackRoom, openEmbedded } from './embedded.ts';
import { openDatabase } from './open.ts';

/** A server that is killed right after a write. */
const killedServer = `
  import { openDatabase } from './server/database/open.ts';
  const database = await openDatabase(undefined, process.env.DATA_FOLDER);
  await database.query("INSERT INTO stores (id, created_at) VALUES ('s1', '')");
  process.kill(process.pid, 'SIGKILL');`;

function runServer(folder: string, code: string): string | null {
  const node = ['--import', 'tsx', '--input-type=module', '--eval', code];
  return spawnSync(process.execPath, node, { env: { ...process.env, DATA_FOLDER: folder } }).signal;
}

test('what was written outlives a server and a power cut, and two servers never share a folder', async () => {
  // Longer than the address of a socket may be.
  const folder = mkdtempSync(join(tmpdir(), `kovani-data-${'x'.repeat(100)}`));
  expect(runServer(folder, killedServer)).toBe('SIGKILL');

  const database = await openDatabase(undefined, folder);
  expect(await database.query('SELECT id FROM stores')).toEqual([{ id: 's1' }]);

  // It must have reached the disk before anybody is told that it is safe.
  const fsync = vi.spyOn(fs, 'fsyncSync');
  syncBuiltinESMExports();
  await database.query('SELECT id FROM stores');
  expect(fsync).not.toHaveBeenCalled();
  await database.query("INSERT INTO stores (id, created_at) VALUES ('s2', '')");
  expect(fsync).toHaveBeenCalled();
  fsync.mockRestore();
  syncBuiltinESMExports();

  await expect(openDatabase(undefined, folder)).rejects.toThrow('Another server is using the folder');
  rmSync(folder, { recursive: true });
});

test('while the server runs its log of writes is cleared, and new rows are only analysed', async () => {
  vi.useFakeTimers({ toFake: ['setInterval'] });
  const folder = mkdtempSync(join(tmpdir(), 'kovani-data-'));
  const { query } = await openEmbedded(folder);
  await query('CREATE TABLE sales AS SELECT generate_series(1, 20000)');
  // Each time a file of 16 MB is begun.
  for (let file = 0; file < 14; file++) {
    await query("SELECT pg_logical_emit_message(false, 'a', 'sale'), pg_switch_wal()");
  }
  // Postgres tells what was written once a second, and this takes less.
  await query('SELECT pg_stat_force_next_flush()');
  vi.advanceTimersByTime(60_000);
  const state = `SELECT pg_current_wal_lsn() - redo_lsn < 16000000 AS "isCleared", analyze_count AS analysed, vacuum_count AS vacuumed
    FROM pg_control_checkpoint(), pg_stat_user_tables`;
  await expect.poll(() => query(state)).toEqual([{ isCleared: true, analysed: 1, vacuumed: 0 }]);
  rmSync(folder, { recursive: true });
});

test('all that a server has written can be read, such as to take it elsewhere, without filling up a full disk', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'kovani-data-'));
  const write = `await database.query(\`INSERT INTO photos (store_id, kind, id, type, photo, bytes, uploaded_at)
    SELECT 's1', 'workshop', n, '', convert_to(string_agg(md5(n || ':' || m), ''), 'UTF8'), 0, ''
    FROM generate_series(1, 200) n, generate_series(1, 500) m GROUP BY n\`);
    await database.query('CHECKPOINT');`;
  runServer(folder, killedServer.replace('process.kill', `${write} process.kill`));
  const disk = vi.spyOn(promises, 'statfs').mockResolvedValue({ bavail: 0, bsize: 1 } as StatsFs);
  syncBuiltinESMExports();
  const { query } = await openDatabase(undefined, folder);
  disk.mockRestore();
  syncBuiltinESMExports();
  const log = () => query<{ bytes: number }>("SELECT pg_current_wal_insert_lsn() - '0/0' AS bytes");
  const [before] = await log();
  expect(await query('SELECT count(md5(photo)) AS photos FROM photos')).toEqual([{ photos: 200 }]);
  const [after] = await log();
  expect(Number(after?.bytes) - Number(before?.bytes)).toBeLessThan(100_000);
  rmSync(folder, { recursive: true });
});

test('the room of a removed shop goes back to the disk, but not where that could fill it up', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'kovani-data-'));
  const database = await openDatabase(undefined, folder);
  await database.query(
    `INSERT INTO changes (store_id, table_name, row_id, seq, op, updated_at, data, sent_by, sent_at)
     SELECT 's' || n % 2, 'sales', n, n, 'UPSERT', '', to_json(repeat('x', 1000)), 'd', '{}' FROM generate_series(1, 9000) n`,
  );
  await removeInSteps(database, 's0');
  const size = async () =>
    Number((await database.query<{ bytes: number }>("SELECT pg_total_relation_size('changes') AS bytes"))[0]?.bytes);
  const before = await size();

  const disk = vi.spyOn(promises, 'statfs').mockResolvedValue({ bavail: 1.9 * before, bsize: 1 } as StatsFs);
  syncBuiltinESMExports();
  expect(await giveBackRoom(database, folder)).toBe(2 * before);
  expect(await size()).toBe(before);
  disk.mockRestore();
  syncBuiltinESMExports();
  // The next start does this, and somebody tries again then.
  await database.query('VACUUM');
  expect(await giveBackRoom(database, folder)).toBe(0);
  expect(await size()).toBeLessThan(0.6 * before);
  rmSync(folder, { recursive: true });
});

test('a Postgres that has given up is left alone, and the next one goes on', async () => {
  const given: string[] = [];
  const open = async (): Promise<PGlite> => {
    const number = given.length;
    const answer = async (sql: string) => {
      given.push(`${number} ${sql}`);
      if (sql === 'INSERT') throw Object.assign(new Error('No space left on device'), { severity: 'PANIC' });
      return { rows: [] };
    };
    return { query: answer, exec: answer } as never;
  };
  const database = embeddedDatabase(open);
  const write = database.transaction(({ query }) => query('INSERT'));
  await Promise.all([expect(write).rejects.toThrow('No space left'), database.query('SELECT')]);
  expect(given).toEqual(['0 BEGIN', '0 INSERT', '2 SELECT']);
});

test('who asks again and again lets others be heard', async () => {
  const database = embeddedDatabase(async () => ({ query: async () => ({ rows: [] }) }) as never);
  const heard = vi.fn();
  setImmediate(heard);
  for (let question = 0; question < 10; question++) await database.query('SELECT');
  expect(heard).toHaveBeenCalled();
});
