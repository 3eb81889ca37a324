import type { Page } from 'playwright-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { makeOperatorCode } from '../server/access/join-codes.ts';
import { createRoutes } from '../server/routes.ts';
import { readSettings } from '../server/settings.ts';
import { loseStore } from '../server/testing/lost-store.ts';
import { database } from '../server/testing/test-database.ts';
import { Phone } from './support/phone.ts';
import { addGoods, fillSetupWizard, signIn } from './support/steps.ts';

/** All phones get the app from it and meet there. */
const server = createRoutes({ database, settings: readSettings({}) });
let phones: Phone[];
let ani: Page;

async function switchOn(): Promise<Phone> {
  const phone = new Phone();
  phones.push(phone);
  await phone.connect(server);
  return phone;
}

beforeEach(async () => {
  phones = [];
  ani = await (await switchOn()).open();
  await fillSetupWizard(ani);
  await addGoods(ani, { name: 'Oli mesin', price: '50000', stock: '10' });
  await ani.getByTestId('home-customers').click();
  await ani.getByTestId('customer-add').click();
  await ani.getByTestId('customer-name').fill('Budi');
  await ani.getByTestId('customer-phone').fill('0812-3456-7890');
  await ani.getByTestId('customer-save').click();
  await ani.getByRole('heading', { name: 'Budi', exact: true }).waitFor();
  await ani.goBack();
  await ani.goBack();
  await openSync(ani);
  await ani.getByText('Setelah aktif, HP lain bisa ditambah di sini.').waitFor();
  await ani.getByRole('button', { name: 'Cadangkan ke server' }).click();
  await ani.getByRole('button', { name: 'Aktifkan' }).click();
  await ani.getByText('0 perubahan', { exact: true }).waitFor();
});

afterEach(async () => {
  for (const phone of phones) await phone.discard();
});

async function openSync(page: Page): Promise<void> {
  await page.getByTestId('home-settings').click();
  await page.getByTestId('settings-sync').click();
}

/** From the first phone's sync settings, and back to them. */
async function makeCode(): Promise<string> {
  await ani.getByText('Tambah HP ke toko ini').click();
  const code = await ani.getByTestId('join-code').innerText();
  await ani.getByText(new URL(ani.url()).host).waitFor();
  await ani.goBack();
  return code;
}

async function joinStore(deviceCode: string): Promise<Page> {
  const code = await makeCode();
  const page = await (await switchOn()).open();
  await page.getByText('Gabung ke toko yang sudah ada').click();
  await page.getByLabel('Kode gabung').fill(code);
  await download(page, deviceCode);
  await signIn(page);
  return page;
}

async function download(page: Page, deviceCode: string): Promise<void> {
  await page.getByLabel('Kode perangkat').fill(deviceCode);
  await page.getByRole('button', { name: 'Gabung & unduh data' }).click();
  await page.getByText('Tergabung ke Bengkel Maju').waitFor();
}

/** The server's id of the shop that has sent something last. */
async function findStore(): Promise<string> {
  const [store] = await database.query<{ id: string }>('SELECT id FROM stores ORDER BY newest DESC LIMIT 1');
  return String(store?.id);
}

async function sellOil(page: Page, pieces: number): Promise<void> {
  await page.getByTestId('home-goods').click();
  for (let piece = 1; piece <= pieces; piece++) await page.getByText('Oli mesin').click();
  await page.getByRole('tab', { name: 'Keranjang (1)' }).click();
  await page.getByTestId('sale-pay').click();
  await page.getByLabel('Uang diterima').fill('500000');
  await page.getByTestId('pay-finish').click();
  await page.getByTestId('sale-done').click();
  await page.goBack();
}

/** The newest sale. */
async function takeOneBack(page: Page): Promise<void> {
  await page.getByTestId('home-sales').click();
  await page.getByText('INV-').first().click();
  await page.getByRole('button', { name: 'Retur' }).click();
  await page.getByRole('button', { name: 'Tambah' }).click();
  await page.getByLabel('Alasan').fill('salah ukuran');
  await page.getByRole('button', { name: 'Simpan retur' }).click();
  await page.getByRole('button', { name: 'Selesai' }).click();
  await page.goBack();
  await page.goBack();
}

async function addStock(page: Page, pieces: string): Promise<void> {
  await page.getByTestId('home-products').click();
  await page.getByText('Oli mesin').click();
  await page.getByRole('button', { name: 'Koreksi stok' }).click();
  await page.getByLabel('Jumlah').fill(pieces);
  await page.getByText('Jadi 13 pcs').waitFor();
  await page.getByLabel('Alasan').fill('hitung ulang');
  await page.getByRole('button', { name: 'Simpan' }).click();
  await page.getByText('Stok disimpan').waitFor();
  await page.goBack();
  await page.goBack();
}

async function changeCustomer(page: Page, field: string, text: string): Promise<void> {
  await page.getByTestId('home-customers').click();
  await page.getByText('Budi').first().click();
  await page.getByTestId('customer-edit').click();
  await page.getByTestId(field).fill(text);
  await page.getByTestId('customer-save').click();
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  await page.goBack();
  await page.goBack();
}

async function payWithReceipt(page: Page): Promise<void> {
  await page.getByTestId('home-expenses').click();
  await page.getByTestId('expense-add').click();
  await page.getByTestId('expense-cat-Air').click();
  await page.getByLabel('Nominal').fill('20000');
  const camera = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: 'Kamera' }).click();
  await (await camera).setFiles('public/icon-512.png');
  await page.getByTestId('expense-save').click();
  await page.getByText(/^Pengeluaran \S+ tersimpan$/).waitFor();
  await page.getByText('ada foto nota').click();
  await page.getByRole('button', { name: 'Lihat foto nota' }).click();
  await page.getByRole('img', { name: 'Foto nota' }).waitFor();
  for (let layer = 0; layer < 3; layer++) await page.goBack();
}

async function syncNow(page: Page): Promise<void> {
  await openSync(page);
  await page.getByText('Sinkronkan sekarang').click();
  await page.getByText('0 perubahan', { exact: true }).waitFor();
  await page.goBack();
  await page.goBack();
}

async function expectStore(page: Page, { stock, cash }: { stock: string; cash: string }): Promise<void> {
  await page.getByTestId('home-products').click();
  await page.getByText(stock, { exact: true }).waitFor();
  await page.goBack();
  await page.getByTestId('home-shift').click();
  await page.getByText(cash, { exact: true }).filter({ visible: true }).first().waitFor();
  await page.goBack();
}

test('two phones work apart for a day and meet again, and a third has everything', async () => {
  const budi = await joinStore('H2');
  await ani.goBack();
  await ani.goBack();
  for (const phone of phones) await phone.disconnect();

  await sellOil(ani, 3);
  await takeOneBack(ani);
  await addStock(ani, '5');
  await changeCustomer(ani, 'customer-phone', '0812-3456-7899');
  await payWithReceipt(ani);
  // Whoever opens the app a second time must not sell there as well.
  const secondWindow = await (phones[0] as Phone).open();
  await secondWindow.getByText('Aplikasi sudah terbuka di jendela lain').waitFor();
  await sellOil(budi, 2);
  await changeCustomer(budi, 'customer-name', 'Budi Santoso');

  for (const phone of phones) await phone.connect(server);
  for (const page of [ani, budi, ani]) await syncNow(page);
  await openSync(ani);
  const third = await joinStore('H3');
  await ani.goBack();
  await ani.goBack();
  for (const page of [ani, budi, third]) {
    // 10 and 5, less 3 that were sold, 1 of which came back, and 2.
    await expectStore(page, { stock: '11 pcs', cash: 'Rp180.000' });
    await page.getByTestId('home-customers').click();
    await page.getByText('Budi Santoso').waitFor();
    await page.goBack();
  }
  for (const phone of phones) expect(phone.problems).toEqual([]);
});

test('a phone that moves to another outlet leaves no screen of the old one open', async () => {
  await ani.goBack();
  await ani.getByText('Cabang', { exact: true }).click();
  await ani.getByText('Tambah cabang').click();
  await ani.getByLabel('Nama cabang').fill('Dago');
  await ani.getByTestId('branch-code').fill('DGO');
  await ani.getByRole('button', { name: 'Simpan' }).click();
  await ani.getByRole('button', { name: 'Pindahkan HP ini' }).click();
  await ani.getByRole('dialog').getByText('Dago').click();
  // What lay over the sign-in would keep everybody out.
  await signIn(ani);
  for (const phone of phones) expect(phone.problems).toEqual([]);
});

test('an owner with a new phone and no PIN, who has begun a shop there by mistake, gets back into the right one', async () => {
  const page = await (await switchOn()).open();
  await fillSetupWizard(page);
  await openSync(page);
  await page.getByText('Gabung ke toko lain').click();
  await page.getByLabel('Kode gabung').fill(String((await makeOperatorCode(database, await findStore()))?.code));
  await page.getByRole('button', { name: 'Gabung', exact: true }).click();
  await page.getByText(/^Di HP ini sekarang: Bengkel Maju · 0 order servis · 0 transaksi\./).waitFor();
  await page.getByRole('button', { name: 'Ganti' }).click();
  await page.getByText('Gabung ke toko yang sudah ada').click();
  await download(page, 'H2');
  await page.getByTestId('new-owner-pin').click();
  await page.getByLabel('PIN baru (4–8 angka)').fill('8642');
  await page.getByLabel('Ulangi PIN baru').fill('8642');
  await page.getByRole('button', { name: 'Simpan' }).click();
  await page.getByText('PIN pemilik diganti').waitFor();
  await signIn(page, 'Ani', '8642');
  await page.getByTestId('home-products').click();
  await page.getByText('Oli mesin').waitFor();
  for (const phone of phones) expect(phone.problems).toEqual([]);
});

test('after the server has lost the store, one phone opens it anew and the other comes to it', async () => {
  const budi = await joinStore('H2');
  await loseStore(await findStore());
  await ani.getByText('Sinkronkan sekarang').click();
  await ani.getByRole('button', { name: 'Masuk lagi ke toko' }).click();
  await ani.getByRole('button', { name: 'Tidak ada HP yang bisa memberi kode' }).click();
  await ani.getByRole('button', { name: 'Buka lagi' }).click();
  await ani.getByText('Sinkron aktif').waitFor();

  await openSync(budi);
  await budi.getByText('Sinkronkan sekarang').click();
  await budi.getByRole('button', { name: 'Masuk lagi ke toko' }).click();
  await budi.getByLabel('Kode gabung').fill(await makeCode());
  await budi.getByRole('button', { name: 'Masuk', exact: true }).click();
  await budi.getByText('Sinkron aktif').waitFor();
  await budi.getByText('Perangkat di toko ini').click();
  await budi.getByText('H2 · HP ini').waitFor();
  await budi.getByRole('button', { name: 'Keluarkan H1' }).waitFor();
});
