import type { Page } from 'playwright-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createRoutes } from '../server/routes.ts';
import { readSettings } from '../server/settings.ts';
import { database } from '../server/testing/test-database.ts';
import { Phone } from './support/phone.ts';
import { addStaff, fillSetupWizard, handOver, signIn } from './support/steps.ts';

/** Phones get the app from it, and customers the pages of shops. */
const server = createRoutes({ database, settings: readSettings({}) });
let phone: Phone;
let page: Page;

/** Every phone stands in front of the shop. */
beforeEach(async () => {
  phone = new Phone();
  await phone.connect(server);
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

test('an owner puts the workshop on the map, and a customer finds it', async () => {
  await fillSetupWizard(page);
  await page.getByTestId('map-reminder').getByText('Belum ada').click();
  await page.getByTestId('pp-listed').click();
  await page.getByTestId('pp-more').click();
  await page.getByTestId('pp-wa').fill('123');
  await page.getByTestId('pp-more').click();
  await page.getByTestId('pp-save').click();
  // Everything that is missing is marked, also what was folded away.
  await page.getByText('Periksa 5 isian yang ditandai merah').waitFor();
  await page.getByTestId('pp-error-area').getByText('Pilih kecamatan').waitFor();
  await page.getByTestId('pp-error-location').getByText('Isi titik lokasi cabang').waitFor();
  await page.getByTestId('pp-error-whatsapp').waitFor();

  await page.getByTestId('pp-wa').fill('0812-3456-7890');
  await page.getByTestId('pp-region-search').fill('cibiru');
  await page.getByText('Cibiru, Kota Bandung, Jawa Barat').click();
  await page.getByTestId('pp-address').fill('Jl. Raya Cibiru 12');
  await page.getByTestId('pp-point').fill('https://www.google.com/maps/@-6.914744,107.709810,17z');
  await page.getByText('✓ Titik terbaca: -6.9147, 107.7098').waitFor();
  await page.getByTestId('pp-pick-types').click();
  await page.getByTestId('pp-type-search').fill('steam');
  await page.getByTestId('pp-pick-kendaraan.cuci-kendaraan').click();
  await page.getByTestId('pp-pick-done').click();
  const preview = page.getByTestId('pp-preview');
  await preview.getByText('Bengkel Maju').waitFor();
  await preview.getByText('Jl. Raya Cibiru 12 · Cibiru, Kota Bandung, Jawa Barat').waitFor();
  await page.getByTestId('pp-save').click();
  await page.getByText('Profil peta disimpan').waitFor();

  // What is due is published a minute later, or when the app is opened again.
  await page.reload();
  await signIn(page);
  await page.getByTestId('home-settings').click();
  await page.getByTestId('settings-profile').click();
  await page.getByText('Tampil di aplikasi pelanggan').click();
  const address = await page.getByText(/\/toko\//).innerText();
  const customer = await phone.open();
  await customer.goto(address);
  await customer.getByRole('heading', { name: 'Bengkel Maju' }).waitFor();
  await customer.getByText('Jl. Raya Cibiru 12').waitFor();
  await customer.getByText('Cuci kendaraan').waitFor();
  expect(phone.problems).toEqual([]);
});

test('an outlet abroad stands on the map too', async () => {
  await fillSetupWizard(page);
  await page.getByTestId('map-reminder').getByText('Belum ada').click();
  await page.getByTestId('pp-listed').click();
  await page.getByTestId('pp-country').click();
  await page.getByTestId('pp-country-search').fill('singa');
  await page.getByTestId('pp-country-SG').click();
  await page.getByTestId('pp-region-search').fill('singapura');
  await page.getByText('Singapore, Singapura').click();
  await page.getByText('Zona waktu: Asia/Singapore').waitFor();
  await page.getByTestId('pp-point').fill('1.28967, 103.85007');
  await page.getByTestId('pp-save').click();
  await page.getByText('Profil peta disimpan').waitFor();

  await page.getByTestId('home-settings').click();
  await page.getByTestId('settings-profile').click();
  await page.getByText('Tampil di aplikasi pelanggan').click();
  await page.getByText('Negara: Singapura').waitFor();
  expect(phone.problems).toEqual([]);
});
