import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { createServer } from './app.ts';

const folder = mkdtempSync(join(tmpdir(), 'kovani-served-'));
mkdirSync(join(folder, 'assets'));
for (const file of ['index.html', 'assets/app-1a2b.js', 'assets/app-1a2b.js.br'])
  writeFileSync(join(folder, file), file);
const server = createServer(folder, folder);

afterAll(() => rmSync(folder, { recursive: true }));

test('the browser keeps what is named by its content and asks for all else', async () => {
  const cacheControl = async (path: string) => (await server.request(path)).headers.get('Cache-Control');

  expect(await cacheControl('/assets/app-1a2b.js')).toContain('immutable');
  expect(await cacheControl('/')).toBe('no-cache');
  expect(await cacheControl('/assets/app-3c4d.js')).toBe('no-cache');
});

test.each([
  { taken: 'gzip, deflate, br, zstd', encoding: 'br', file: 'assets/app-1a2b.js.br' },
  { taken: 'gzip', encoding: null, file: 'assets/app-1a2b.js' },
])('a browser that takes $taken gets $file', async ({ taken, encoding, file }) => {
  const answer = await server.request('/assets/app-1a2b.js', { headers: { 'Accept-Encoding': taken } });
  expect(await answer.text()).toBe(file);
  expect(answer.headers.get('Content-Encoding')).toBe(encoding);
  expect(answer.headers.get('Content-Type')).toContain('text/javascript');
});

test('a phone gets the rest of a new version when its connection was cut off', async () => {
  const answer = await server.request('/updates/index.html', { headers: { Range: 'bytes=6-' } });
  expect([answer.status, await answer.text()]).toEqual([206, 'html']);
});
