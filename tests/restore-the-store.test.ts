import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { Phone } from './support/phone.ts';
import { addGoods, fillSetupWizard, signIn } from './support/steps.ts';

let phone: Phone;
let page: Page;

beforeEach(async () => {
  phone = new Phone();
  await phone.connect();
  page = await phone.open();
});

afterEach(async () => {
  await phone.discard();
});

async function openBackups(): Promise<void> {
  await page.getByTestId('home-settings').click();
  await page.getByTestId('settings-backup').click();
}

async function backUp(): Promise<void> {
  await openBackups();
  await page.getByRole('button', { name: 'Backup sekarang' }).click();
  await page.getByText('Backup dibuat. Filenya baru ada di HP ini.').waitFor();
}

/** From the menu of the newest backup. */
async function chooseFromMenu(label: string): Promise<void> {
  await page
    .getByRole('button', { name: /^Menu kovani/ })
    .first()
    .click();
  await page.getByText(label, { exact: true }).click();
}

test('a backup is restored on a new phone with everything in it, also when its owner has forgotten the PIN', async () => {
  await fillSetupWizard(page);
  await addGoods(page, { name: 'Oli Yamalube', price: '55000', stock: '12' });
  await backUp();
  const saving = page.waitForEvent('download');
  await chooseFromMenu('Bagikan file');
  const folder = mkdtempSync(join(tmpdir(), 'kovani-backup-'));
  const file = join(folder, 'dari WhatsApp.sqlite');
  await (await saving).saveAs(file);
  await page.getByText(/disimpan di folder Download/).waitFor();
  expect(phone.problems).toEqual([]);
  await phone.discard();

  phone = new Phone();
  await phone.connect();
  page = await phone.open();
  const choosing = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: 'Pulihkan dari file' }).click();
  await (await choosing).setFiles(file);
  await page.getByText('Bengkel Maju · 0 order servis · 0 transaksi.').waitFor();
  await page.getByText('PIN pemilik lupa? Buat yang baru').click();
  await page.getByLabel('PIN baru (4–8 angka)').fill('8642');
  await page.getByLabel('Ulangi PIN baru').fill('8642');
  await page.getByTestId('restore-confirm').click();
  await signIn(page, 'Ani', '8642');
  await page.getByTestId('home-products').click();
  await page.getByText('Oli Yamalube').waitFor();
  rmSync(folder, { recursive: true });
  expect(phone.problems).toEqual([]);
});

async function goodsInStore(): Promise<string[]> {
  await page.getByTestId('home-products').click();
  await page.getByText('Oli').waitFor();
  const names = [];
  for (const name of ['Oli', 'Busi']) if ((await page.getByText(name, { exact: true }).count()) > 0) names.push(name);
  await page.goBack();
  return names;
}

test('a restore that is cut off leaves the old store or the new one, never half of each', async () => {
  await fillSetupWizard(page);
  await addGoods(page, { name: 'Oli', price: '55000', stock: '12' });
  await backUp();
  const backup = await page.getByText(/^kovani-.*sqlite$/).innerText();
  await page.goBack();
  await page.goBack();

  for (const latest of [200, 500, 900]) {
    // Whoever finds only one kind of goods is in the restored store, and begins anew.
    if ((await goodsInStore()).length === 1) await addGoods(page, { name: 'Busi', price: '18000', stock: '9' });
    await openBackups();
    await page.getByRole('button', { name: `Menu ${backup}` }).click();
    await page.getByText('Pulihkan', { exact: true }).click();
    await page.getByTestId('restore-confirm').click();
    const moment = Math.random() * latest;
    await new Promise((resolve) => setTimeout(resolve, moment));
    await phone.kill();

    page = await phone.open();
    await signIn(page);
    const goods = (await goodsInStore()).join(' & ');
    expect(['Oli', 'Oli & Busi'], `cut off after ${moment} ms`).toContain(goods);
  }
});

test('a backup that is cut off leaves nothing behind, and the next one is whole, also without a connection', async () => {
  await fillSetupWizard(page);
  await page.evaluate(async () => void (await navigator.serviceWorker.ready));
  await phone.disconnect();
  const foldersOfPhone = () =>
    page.evaluate(async () => {
      const names = [];
      for await (const name of (await navigator.storage.getDirectory()).keys()) names.push(name);
      return names;
    });
  for (const latest of [100, 300, 600]) {
    await openBackups();
    await page.getByRole('button', { name: 'Backup sekarang' }).click();
    const moment = Math.random() * latest;
    await new Promise((resolve) => setTimeout(resolve, moment));
    await phone.kill();

    page = await phone.open();
    await signIn(page);
    await expect.poll(foldersOfPhone, { message: `cut off after ${moment} ms` }).not.toContain('backup-copy');
  }
  await backUp();
  await expect.poll(foldersOfPhone).not.toContain('backup-copy');
  await chooseFromMenu('Pulihkan');
  await page.getByText('Bengkel Maju · 0 order servis · 0 transaksi.').waitFor();
  expect(phone.problems).toEqual([]);
});

/** Runs in the page: writes nonsense over the database, or removes it. */
async function loseStore(isGone: boolean): Promise<void> {
  const root = await navigator.storage.getDirectory();
  if (isGone) return root.removeEntry('.kovani-store', { recursive: true });
  const pool = await (await root.getDirectoryHandle('.kovani-store')).getDirectoryHandle('.opaque');
  for await (const handle of pool.values()) {
    const file = await (handle as FileSystemFileHandle).getFile();
    if (!/^\/kovani[-\d]*\.db\0/.test(await file.slice(0, 20).text())) continue;
    const writer = await (handle as FileSystemFileHandle).createWritable({ keepExistingData: true });
    await writer.write({ type: 'write', position: 4096 + 50, data: new Uint8Array(20_000).fill(7) });
    await writer.close();
  }
}

test('a store whose file is damaged or gone comes back from its last backup, or the phone begins anew', async () => {
  const startWithout = async (isGone: boolean) => {
    // Where the app doesn't run, its files can be got at.
    await page.goto(new URL('/icon.svg', page.url()).href);
    // The browser lets them go a moment after the page that had them open.
    await expect
      .poll(() => page.evaluate(loseStore, isGone).then(() => 'lost', String))
      .not.toContain('NoModification');
    await page.goto(new URL('/', page.url()).href);
  };
  await fillSetupWizard(page);
  await backUp();
  for (const isGone of [false, true]) {
    await startWithout(isGone);
    await page.getByText('Bengkel Maju · 0 order servis · 0 transaksi.').waitFor();
    expect(await page.getByText('Buat toko baru').count()).toBe(0);
    await page.getByRole('button', { name: 'Pulihkan backup terakhir' }).click();
    await signIn(page);
  }
  await startWithout(true);
  await page.getByRole('button', { name: 'Mulai tanpa data lama' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Mulai tanpa data lama' }).click();
  await fillSetupWizard(page);
});
