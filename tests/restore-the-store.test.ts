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
  await page.getByText('Backup dibuat').waitFor();
}

/** From the menu of the newest backup. */
async function chooseFromMenu(label: string): Promise<void> {
  await page
    .getByRole('button', { name: /^Menu kovani/ })
    .first()
    .click();
  await page.getByText(label, { exact: true }).click();
}

test('the backup of a broken phone is restored on a new one, and everything is there', async () => {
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
  await page.getByTestId('restore-confirm').click();
  await signIn(page);
  await page.getByTestId('home-products').click();
  await page.getByText('Oli Yamalube').waitFor();
  rmSync(folder, { recursive: true });
  expect(phone.problems).toEqual([]);
});
