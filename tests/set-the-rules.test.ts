import { expect, test } from 'vitest';
import { beginWithNewShop, page, phone } from './support/new-shop.ts';
import { addGoods } from './support/steps.ts';

/** The smallest picture there is. */
const qrisPicture = {
  name: 'qris.png',
  mimeType: 'image/png',
  buffer: Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg==',
    'base64',
  ),
};

beginWithNewShop();

test('what the owner sets is there when the next customer pays', async () => {
  await addGoods(page, { name: 'Oli mesin', price: '50000', stock: '10' });
  await page.getByTestId('home-settings').click();

  await page.getByTestId('settings-profile').click();
  await page.getByLabel('Pajak (%)').fill('11');
  await page.getByText('Harga sudah termasuk pajak').click();
  await page.getByRole('button', { name: 'Simpan' }).click();
  await page.getByText('Profil disimpan').waitFor();

  await page.getByTestId('settings-payments').click();
  const picking = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: 'Pilih gambar' }).click();
  await (await picking).setFiles(qrisPicture);
  await page.getByText('Gambar QRIS disimpan').waitFor();
  await page.goBack();
  await page.goBack();

  await page.getByTestId('home-goods').click();
  await page.getByText('Oli mesin').click();
  await page.getByRole('tab', { name: 'Keranjang (1)' }).click();
  await page.getByTestId('sale-pay').click();
  await page.getByRole('dialog').getByText('Rp55.500').first().waitFor();
  await page.getByLabel('Cara bayar').selectOption('QRIS (statis)');
  await page.getByRole('img', { name: 'QRIS toko' }).waitFor();
  expect(phone.problems).toEqual([]);
});

test('points are given once the owner has switched them on', async () => {
  await page.getByTestId('home-settings').click();
  await page.getByTestId('settings-points').click();
  await page.getByText('Pelanggan dapat poin').click();
  await page.getByTestId('points-value').fill('50');
  await page.getByText('Servis Rp500.000 dapat 50 poin = Rp2.500').waitFor();
  await page.getByTestId('tier-SILVER').click();
  await page.getByTestId('tier-multiplier').fill('2');
  await page.getByTestId('tier-ok').click();
  await page.getByText('Servis Rp500.000 dapat 100 poin = Rp5.000').waitFor();
  await page.getByTestId('tier-GOLD').click();
  await page.getByTestId('tier-birthday-points').fill('20');
  await page.getByTestId('tier-ok').click();
  await page.getByText('ulang tahun: 20 poin').waitFor();
  await page.getByTestId('points-save').click();
  await page.getByText('Program poin disimpan').waitFor();
  await page.goBack();
  await page.getByTestId('home-customers').click();
  await page.getByRole('button', { name: 'Pelanggan baru' }).click();
  await page.getByRole('textbox', { name: 'Nama', exact: true }).fill('Budi');
  await page.getByRole('button', { name: 'Simpan', exact: true }).click();
  await page.getByText('0 poin (senilai Rp0)').waitFor();
  expect(phone.problems).toEqual([]);
});

test('the parts of a package aren’t lost by a tap on another kind of vehicle', async () => {
  await addGoods(page, { name: 'Oli mesin', price: '50000', stock: '10' });
  await page.getByTestId('home-settings').click();
  await page.getByTestId('settings-workshop').click();
  await page.getByTestId('mode-BOTH').click();
  await page.goBack();
  await page.goBack();
  await page.getByTestId('home-services').click();
  await page.getByTestId('service-Servis ringan').click();
  await page.getByTestId('service-price-CAR_SMALL').fill('150000');
  await page.getByTestId('service-save').click();
  await page.getByText('Mobil kecil Rp150.000').waitFor();
  await page.getByTestId('service-package-Servis ringan').click();
  await page.getByTestId('pkg-add').click();
  await page.getByTestId('pkg-pick-Oli mesin').click();
  await page.getByTestId('pkg-type-CAR_SMALL').click();
  await page.getByText('Isian belum disimpan').waitFor();
  await page.getByRole('button', { name: 'Lanjut mengisi' }).click();
  await page.getByTestId('pkg-save').click();
  await page.getByText('Paket Motor disimpan. Mobil kecil belum ada part.').waitFor();
  await page.getByTestId('pkg-type-CAR_SMALL').click();
  await page.getByText('Belum ada part. Paket tanpa part = jasa biasa.').waitFor();
  expect(phone.problems).toEqual([]);
});
