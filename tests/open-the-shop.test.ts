import { Hono } from 'hono';
import type { Page } from 'playwright-core';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createServer } from '../server/app.ts';
import { serveWithout } from './support/older-browser.ts';
import { Phone } from './support/phone.ts';
import { fillSetupWizard, signIn, typePin } from './support/steps.ts';

let phone: Phone;

beforeEach(async () => {
  phone = new Phone();
  await phone.connect();
});

afterEach(async () => {
  await phone.discard();
});

test('an owner opens a shop, locks the phone and signs in again', async () => {
  const page = await phone.open();
  await fillSetupWizard(page);
  await page.getByText('Halo, Ani · Pemilik').waitFor();

  await page.getByTestId('home-menu').click();
  await page.getByText('Kunci (ganti pengguna)').click();
  // Another app has the other half of the screen.
  await page.setViewportSize({ width: 360, height: 380 });
  await page.getByText('Ani', { exact: true }).click();
  expect(await page.getByRole('main').evaluate((keys) => keys.scrollWidth - keys.clientWidth)).toBe(0);
  await typePin(page, '9999');
  await page.getByText('Username atau PIN salah').waitFor();
  await typePin(page, '1234');
  await page.getByText('Halo, Ani').waitFor();

  await page.getByTestId('home-settings').click();
  await page.getByTestId('settings-activity').click();
  await page.getByText('Masuk · Staf').waitFor();
  await page.goBack();
  await page.goBack();
  await page.getByText('Halo, Ani').waitFor();
  expect(phone.problems).toEqual([]);
});

test('what a new owner has typed survives a lost page, but for the PIN', async () => {
  const page = await phone.open();
  const begin = () => page.getByRole('button', { name: 'Buat toko baru' }).click();
  const [name, pin] = [page.getByLabel('Nama bengkel'), page.getByLabel('PIN (4–8 angka)')];
  await begin();
  await pin.fill('1234');
  await name.fill('Bengkel Maju');
  await page.getByRole('radio', { name: /^Bengkel mobil/ }).click();
  await page.getByText('"Garansi servis 14 hari').waitFor();
  await page.waitForTimeout(500);
  await page.reload();
  await begin();
  await expect.poll(() => name.inputValue()).toBe('Bengkel Maju');
  expect(await page.getByRole('radio', { name: /^Bengkel mobil/ }).isChecked()).toBe(true);
  expect(await pin.inputValue()).toBe('');
});

test('the shop opens without a connection, though an answer was lost at first, in one window at a time', async () => {
  await phone.disconnect();
  let isLost = false;
  const server = new Hono().get('/assets/:file{backup-worker-.+}', async (context, next) => {
    if (isLost) return next();
    isLost = true;
    return context.text('', 502);
  });
  await phone.connect(server.route('/', createServer('dist/app')));
  // The minute until the next try is over in a moment.
  await (await phone.switchOn()).addInitScript(() => {
    const { setTimeout } = window;
    Object.assign(window, { setTimeout: (run: () => void, ms = 0) => setTimeout(run, ms === 60_000 ? 1000 : ms) });
  });
  const page = await phone.open();
  await fillSetupWizard(page);
  await page.evaluate(() => navigator.serviceWorker.ready);
  expect(isLost).toBe(true);
  await phone.disconnect();

  const second = await phone.open();
  await second.getByText('Aplikasi sudah terbuka di jendela lain').waitFor();
  await page.close();
  await second.getByText('Siapa yang bertugas?').waitFor();
});

test.each(['index', 'app', 'start-worker', 'worker', 'sqlite3'])(
  'a start that lost its %s file says what to do',
  async (lost) => {
    await phone.disconnect();
    const server = new Hono().get(`/assets/:file{${lost}-.+}`, (context) => context.notFound());
    await phone.connect(server.route('/', createServer('dist/app')));
    const page = await phone.open();
    await page.getByText('Periksa koneksi internet dan sisa penyimpanan HP').waitFor();

    await phone.disconnect();
    await phone.connect();
    await page.getByText('Coba lagi', { exact: true }).click();
    await page.getByRole('button', { name: 'Buat toko baru' }).waitFor();
  },
);

/** On the start page, whose styles alone say what stands there when. */
const letPass = (page: Page, seconds: number): Promise<void> =>
  page.evaluate((ms) => {
    for (const animation of document.getAnimations()) animation.currentTime = ms;
  }, 1000 * seconds);

test.each(['start-worker', 'worker'])(
  'a start waits for its %s file, and says what to do when that is lost',
  async (lost) => {
    await phone.disconnect();
    let lose: () => void = () => undefined;
    const isLost = new Promise<void>((resolve) => {
      lose = resolve;
    });
    const server = new Hono().get(`/assets/:file{${lost}-.+}`, (context) => isLost.then(() => context.notFound()));
    await phone.connect(server.route('/', createServer('dist/app')));
    const page = await phone.open();
    await page.locator('#app > *').first().waitFor({ state: 'attached' });
    const [isComing, hasFailed] = [
      page.getByText('Aplikasi sedang diunduh'),
      page.getByText('Aplikasi belum bisa dibuka'),
    ];
    for (const [seconds, texts] of [
      [20, [true, false]],
      [299, [true, false]],
      [301, [false, true]],
    ] as const) {
      await letPass(page, seconds);
      expect([await isComing.isVisible(), await hasFailed.isVisible()], `after ${seconds} s`).toEqual(texts);
    }
    lose();
    await page.getByText('Sebagian aplikasi belum termuat').waitFor();
  },
);

test.each(['FileSystemFileHandle.prototype.createSyncAccessHandle', 'StorageManager.prototype.getDirectory'])(
  'a browser that is too old to have %s is to be updated',
  async (missing) => {
    await phone.disconnect();
    await phone.connect(serveWithout([missing]));
    const advice = (await phone.open()).getByText('Perbarui Chrome lewat Play Store');
    // What stands there before the app has started holds the same words, for a browser that can't even start it.
    await advice.filter({ visible: true }).waitFor();
  },
);

test("the page runs no code but the app's own", async () => {
  const page = await phone.open();
  const foreignCode = 'document.body.dataset.foreign = "ran"';
  await page.evaluate((code) => {
    const script = document.createElement('script');
    script.textContent = code;
    const picture = document.createElement('div');
    picture.innerHTML = `<img src="/missing.png" onerror='${code}'>`;
    document.body.append(script, picture);
  }, foreignCode);
  await expect
    .poll(() => phone.problems.filter((problem) => problem.includes('Content Security Policy')).length)
    .toBe(2);
  expect(await page.locator('body').getAttribute('data-foreign')).toBeNull();
});

test('the app carries the notices of its libraries, also of its workers, and no first visit loads them', async () => {
  const read = async (path: string) => (await fetch(`${phone.address}${path}`)).text();
  expect(await read('later/licenses.txt')).toMatch(/## @sqlite\.org.+Copyright.+## comlink.+## react-dom/s);
  expect(await read('build.json')).not.toContain('later/');
});

test('a dead battery loses nothing that was saved', async () => {
  let page = await phone.open();
  await fillSetupWizard(page);
  for (let signIns = 1; signIns <= 3; signIns++) {
    await phone.kill();
    page = await phone.open();
    await signIn(page);
    await page.getByTestId('home-settings').click();
    await page.getByTestId('settings-activity').click();
    await page.getByTestId('activity-logins').click();
    await page.getByText(`Riwayat (${signIns})`).waitFor();
  }
});

/** Runs in the page: leaves the first of the files that a new store needs. */
async function cutFirstStartOff(): Promise<void> {
  const root = await navigator.storage.getDirectory();
  await root.removeEntry('.kovani-store', { recursive: true });
  const store = await root.getDirectoryHandle('.kovani-store', { create: true });
  await (await store.getDirectoryHandle('.opaque', { create: true })).getFileHandle('first', { create: true });
}

test('a first start that was cut off is made good by the next', async () => {
  const page = await phone.open();
  await page.getByRole('button', { name: 'Buat toko baru' }).waitFor();
  await page.goto(`${phone.address}icon.svg`);
  // The page that was left may hold its file for a moment.
  await vi.waitFor(() => page.evaluate(cutFirstStartOff), 60_000);
  await page.goto(phone.address);
  await fillSetupWizard(page);
});
