import { spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openDatabase } from './open.ts';

/** A server that is killed right after a write. */
const killedServer = `
  import { openDatabase } from './server/database/open.ts';
  const database = await openDatabase(undefined, process.env.DATA_FOLDER);
  await database.query("INSERT INTO stores (id, created_at) VALUES ('s1', '')");
  process.kill(process.pid, 'SIGKILL');`;

test('what was written outlives a server, and two never share a folder', { timeout: 60_000 }, async () => {
  const folder = mkdtempSync(join(tmpdir(), 'kovani-data-'));
  const node = ['--import', 'tsx', '--input-type=module', '--eval', killedServer];
  const { signal } = spawnSync(process.execPath, node, { env: { ...process.env, DATA_FOLDER: folder } });
  expect(signal).toBe('SIGKILL');

  const database = await openDatabase(undefined, folder);
  expect(await database.query('SELECT id FROM stores')).toEqual([{ id: 's1' }]);
  await expect(openDatabase(undefined, folder)).rejects.toThrow('Another server is using the folder');
  rmSync(folder, { recursive: true });
});
