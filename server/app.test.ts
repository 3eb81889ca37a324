import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createServer } from './app.ts';

test('the browser keeps what is named by its content and asks for all else', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'kovani-served-'));
  mkdirSync(join(folder, 'assets'));
  for (const file of ['index.html', 'assets/app-1a2b.js']) writeFileSync(join(folder, file), 'x');
  const server = createServer(folder);
  const cacheControl = async (path: string) => (await server.request(path)).headers.get('Cache-Control');

  expect(await cacheControl('/assets/app-1a2b.js')).toContain('immutable');
  expect(await cacheControl('/')).toBe('no-cache');
  expect(await cacheControl('/assets/app-3c4d.js')).toBe('no-cache');
  rmSync(folder, { recursive: true });
});
