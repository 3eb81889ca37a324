import { rmSync } from 'node:fs';
import { afterEach, expect, test } from 'vitest';
import { createServer } from '../server/app.ts';
import { makeNextBuild } from './support/next-build.ts';
import { Phone } from './support/phone.ts';

const phone = new Phone();
const nextBuild = makeNextBuild();

afterEach(async () => {
  await phone.discard();
  rmSync(nextBuild, { recursive: true });
});

test('the phone keeps its build when the server has a later one, and finds what it loads later', async () => {
  await phone.connect();
  await (await phone.open()).evaluate(() => navigator.serviceWorker.ready);

  await phone.disconnect();
  await phone.connect(createServer(nextBuild));
  const loadRegions = () => fetch('/later/regions-id.json').then(({ ok }) => ok);
  for (const _ of ['installs the later service worker', 'starts with it']) {
    await phone.kill();
    const page = await phone.open();
    await page.getByRole('button', { name: 'Buat toko baru' }).waitFor();
    await page.evaluate(async () => (await navigator.serviceWorker.ready).update());
    expect(await page.title()).toBe('Kovani Bengkel');
    expect(await page.evaluate(loadRegions)).toBe(true);
  }

  await phone.disconnect();
  expect(await (await phone.open()).evaluate(loadRegions)).toBe(true);
  expect(phone.problems).toEqual([]);
});
