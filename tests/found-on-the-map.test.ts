import type { Page } from 'playwright-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { Phone } from './support/phone.ts';
import { addStaff, fillSetupWizard, handOver } from './support/steps.ts';

let phone: Phone;
let page: Page;

/** Every phone stands in front of the shop. */
beforeEach(async () => {
  phone = new Phone();
  await phone.connect();
  const browser = await phone.switchOn();
  await browser.grantPermissions(['geolocation']);
  await browser.setGeolocation({ latitude: -6.914744, longitude: 107.60981, accuracy: 8 });
  page = await phone.open();
});

afterEach(async () => {
  await phone.discard();
});

test('a new shop is on the map once its owner has told where it is', async () => {
  await fillSetupWizard(page, async () => {
    await page.getByTestId('map-region-search').fill('sukasari');
    await page.getByText('Sukasari, Kota Bandung').click();
    await page.getByTestId('map-gps').click();
    await page.getByText('✓ Titik terbaca').waitFor();
  });
  await page.getByText('Toko dibuat. Usaha Anda tampil di peta Kovani.').waitFor();
  expect(await page.getByTestId('map-reminder').count()).toBe(0);
  expect(phone.problems).toEqual([]);
});

test('the owner is reminded of the map until they want no more, and again when a cashier has sent the point', async () => {
  await fillSetupWizard(page);
  await page.getByTestId('map-reminder').getByText('Belum ada kategori, wilayah & titik lokasi').click();
  await page.getByText('Wajib untuk tampil').waitFor();
  await page.goBack();
  await page.getByTestId('map-reminder-close').click();
  await page.getByTestId('map-reminder').waitFor({ state: 'detached' });

  await page.getByTestId('home-settings').click();
  await page.getByTestId('settings-staff').click();
  await addStaff(page, 'Budi', 'CASHIER');
  await page.getByTestId('cash-staff-offer-keep').click();
  await page.goBack();
  await page.goBack();
  await handOver(page, 'Budi', '5678');
  expect(await page.getByTestId('map-reminder').count()).toBe(0);
  await page.getByTestId('home-settings').click();
  await page.getByTestId('send-outlet-point').click();
  await page.getByTestId('send-point-confirm').click();
  await page.getByText('Titik lokasi dikirim').waitFor();
  await page.goBack();

  await handOver(page, 'Ani', '1234');
  const reminder = page.getByTestId('map-reminder');
  await reminder.getByText('dikirim oleh Budi').waitFor();
  await reminder.getByRole('button', { name: 'Setujui' }).click();
  await page.getByText('Titik lokasi Toko Utama disimpan').waitFor();
  // Nothing is new any more.
  await reminder.waitFor({ state: 'detached' });
  expect(phone.problems).toEqual([]);
});
