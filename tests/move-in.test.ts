import { expect, test } from 'vitest';
import { beginWithNewShop, page, phone } from './support/new-shop.ts';

/** As another app writes it, and Excel on Windows saves it. */
const customers = `Laporan pelanggan;;;
Nama Lengkap;Nomor Whatsapp;Sisa Hutang;Kota
José \x96 Motor;0812-3456-7890;75.000;Bogor
Ani;081234567891;;Bandung
`;

beginWithNewShop();

test('a shop moves in with the customers of its former app', async () => {
  const choose = async (csv: string) => {
    const chooserOpens = page.waitForEvent('filechooser');
    await page.getByTestId('migration-pick-customers').click();
    const chooser = await chooserOpens;
    await chooser.setFiles({ name: 'pelanggan.csv', mimeType: 'text/csv', buffer: Buffer.from(csv, 'latin1') });
  };
  await page.getByTestId('home-settings').click();
  await page.getByTestId('settings-backup').click();
  await page.getByTestId('import-data').click();

  await choose(customers.replace('081234567891', '0812'));
  await page.getByTestId('mapping-pick-3').selectOption({ label: 'Alamat' });
  await page.getByTestId('mapping-continue').click();
  await page.getByText('Baris 4: nomor HP tidak valid (terlalu pendek): 0812').waitFor();
  expect(await page.getByTestId('import-save').isDisabled()).toBe(true);
  await page.goBack();

  await choose(customers);
  await page.getByText('Memakai pasangan kolom yang sama dengan impor sebelumnya.').waitFor();
  await page.getByText('José – Motor · +6281234567890').waitFor();
  await page.getByTestId('import-save').click();
  await page.getByTestId('import-confirm').click();
  await page.getByText('2 data baru, 0 diperbarui, 0 tidak berubah.').waitFor();
  await page.getByTestId('import-done').click();
  await page.getByText('Sudah diimpor: 2 pelanggan.').waitFor();
  await page.goBack();
  await page.goBack();
  await page.goBack();
  await page.getByTestId('home-receivables').click();
  await page.getByTestId('receivables-summary').getByText('Rp75.000').waitFor();
  expect(phone.problems).toEqual([]);
});
