import { rmSync } from 'node:fs';
import { Hono } from 'hono';
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeEach, expect, test } from 'vitest';
import { createServer } from '../server/app.ts';
import { makeNextBuild, nextVersion, publishNextBuild } from './support/next-build.ts';
import { Phone } from './support/phone.ts';
import { addGoods, fillSetupWizard, signIn } from './support/steps.ts';

const nextBuild = makeNextBuild();
const folders = [nextBuild];
let phone: Phone;

beforeEach(async () => {
  phone = new Phone();
  await phone.connect();
});

afterEach(() => phone.discard());

afterAll(() => {
  for (const folder of folders) rmSync(folder, { recursive: true });
});

/** The server has the next version, but tells nobody before it is allowed to. */
async function releaseNextBuild(minVersion = ''): Promise<() => void> {
  const updates = await publishNextBuild(nextBuild, minVersion);
  folders.push(updates);
  let release: () => void = () => undefined;
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  const server = new Hono().get('/updates/*', async (_, next) => {
    await released;
    await next();
  });
  await phone.disconnect();
  await phone.connect(server.route('/', createServer('dist/app', updates)));
  return release;
}

/** In a new shop, the phone hears of the next version while oil lies in the cart. */
async function releaseDuringSale(minVersion?: string): Promise<Page> {
  const page = await phone.open();
  await fillSetupWizard(page);
  await addGoods(page, { name: 'Oli mesin', price: '50000', stock: '10' });
  const release = await releaseNextBuild(minVersion);
  // The app would give up asking while a slow machine is still on its way to the cart.
  await page.addInitScript(() => {
    AbortSignal.timeout = () => new AbortController().signal;
    // Missing before Chrome 116.
    Reflect.deleteProperty(AbortSignal, 'any');
  });
  await page.reload();
  await signIn(page);
  await page.getByTestId('home-goods').click();
  await page.getByText('Oli mesin').click();
  const answered = page.waitForResponse(/latest\.json/);
  release();
  await answered;
  await page.getByRole('tab', { name: 'Keranjang (1)' }).click();
  return page;
}

const nextScript = '/assets/index-next.js';

const loadedScripts = (page: Page) =>
  page.evaluate(() => Array.from(document.scripts, ({ src }) => new URL(src).pathname));

/** The app starts again in its next version by itself. */
async function signInToNextVersion(page: Page): Promise<void> {
  await signIn(page);
  await page.getByTestId('home-settings').click();
  await page.getByTestId('settings-updates').click();
  await page.getByText(`Versi di HP ini: ${nextVersion}`).waitFor();
  await page.goBack();
  await page.getByTestId('settings-backup').click();
  await page.getByText('-sebelum-pembaruan.sqlite').waitFor();
  await page.goBack();
  await page.goBack();
}

test('the phone keeps its build when the server has a later one, and finds what it loads later', async () => {
  await (await phone.open()).evaluate(() => navigator.serviceWorker.ready);
  await phone.disconnect();
  await phone.connect(createServer(nextBuild));
  const loadRegions = () => fetch('/later/regions-id.json').then(({ ok }) => ok);
  for (const _ of ['installs the later service worker', 'starts with it']) {
    await phone.kill();
    const page = await phone.open();
    await page.getByRole('button', { name: 'Buat toko baru' }).waitFor();
    await page.evaluate(async () => (await navigator.serviceWorker.ready).update());
    expect(await loadedScripts(page)).not.toContain(nextScript);
    expect(await page.evaluate(loadRegions)).toBe(true);
  }

  await phone.disconnect();
  expect(await (await phone.open()).evaluate(loadRegions)).toBe(true);
  expect(phone.problems).toEqual([]);
});

test('a new version waits until the sale is done, can be put off, and is installed when the owner likes', async () => {
  const page = await releaseDuringSale();
  await page.getByTestId('sale-pay').click();
  await page.getByLabel('Uang diterima').fill('50000');
  await page.getByTestId('pay-finish').click();
  await page.getByTestId('sale-done').click();
  const offer = page.getByText(`Versi baru ${nextVersion} tersedia`);
  expect(await offer.count()).toBe(0);
  await page.goBack();
  await offer.waitFor();
  await page.getByRole('button', { name: 'Nanti' }).click();

  await page.getByTestId('home-settings').click();
  await page.getByTestId('settings-updates').click();
  await page.getByText('Kasir lebih cepat.').waitFor();
  await page.getByRole('button', { name: 'Unduh & pasang' }).click();
  await page.getByText('Pembaruan terpasang.').waitFor();
  await signInToNextVersion(page);
  expect(await offer.count()).toBe(0);
  await page.getByTestId('home-products').click();
  await page.getByText('9 pcs').waitFor();
  expect(phone.problems).toEqual([]);
});

test('on a small phone a version with long notes is seen coming, and who goes back hears where to go on', async () => {
  const updates = await publishNextBuild(nextBuild, '', Array(30).fill('Kasir lebih cepat.'));
  folders.push(updates);
  const never = new Promise<undefined>(() => undefined);
  const slow = new Hono().get('/updates/*', ({ req }, next) => (req.path.endsWith('.json') ? next() : never));
  await phone.disconnect();
  await phone.connect(slow.route('/', createServer('dist/app', updates)));
  const page = await phone.open({ width: 360, height: 640 });
  await fillSetupWizard(page);
  await page.getByRole('button', { name: 'Perbarui' }).click();
  const progress = page.getByText(/^Mengunduh/);
  await progress.waitFor();
  expect((await progress.boundingBox())?.y).toBeLessThan(600);
  await page.goBack();
  await page.getByText('belum dipasang. Lanjutkan di Pengaturan → Pembaruan aplikasi').waitFor();
  expect(phone.problems).toEqual([]);
});

test('a forced version comes after the sale, and brings back what a lost page had begun', async () => {
  let page = await releaseDuringSale(nextVersion);
  await page.getByText('1 × Rp50.000').waitFor();
  await phone.kill();
  page = await phone.open();
  await page.getByText('Aplikasi perlu diperbarui').waitFor();
  const waiting = await phone.open();
  await waiting.getByText('Aplikasi sudah terbuka di jendela lain').waitFor();
  const startsAgain = page.waitForEvent('load');
  await page.getByRole('button', { name: 'Perbarui sekarang' }).click();
  await startsAgain;
  await page.close();

  // The window that has waited must not work on with the old version.
  page = waiting;
  await signInToNextVersion(page);
  await page.getByTestId('home-goods').click();
  await page.getByText('1 × Rp50.000').waitFor();
  expect(phone.problems).toEqual([]);
});

test('an update that is cut off leaves the old version or the new one, never half of each', async () => {
  (await releaseNextBuild(nextVersion))();
  let page = await phone.open();
  for (let millisecondsToLive = 50; !(await loadedScripts(page)).includes(nextScript); millisecondsToLive *= 2) {
    await page.getByRole('button', { name: 'Perbarui sekarang' }).click();
    await new Promise((resolve) => setTimeout(resolve, millisecondsToLive));
    await phone.kill();
    page = await phone.open();
  }
  await page.getByRole('button', { name: 'Buat toko baru' }).waitFor();
  expect(phone.problems).toEqual([]);
});
