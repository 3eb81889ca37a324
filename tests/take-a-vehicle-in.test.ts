import { expect, test } from 'vitest';
import { beginWithNewShop, page, phone } from './support/new-shop.ts';
import { addGoods, signIn } from './support/steps.ts';

beginWithNewShop();

async function writeDown(work: string, price: string): Promise<void> {
  await page.getByTestId('entry-add-line').click();
  await page.getByTestId('add-free').click();
  await page.getByTestId('free-kind-SERVICE').click();
  await page.getByTestId('free-desc').fill(work);
  await page.getByTestId('free-price').fill(price);
  await page.getByTestId('free-ok').click();
}

const visit = (text: string) => page.getByTestId(/^vehicle-visit-/).filter({ hasText: text });

test('a motorcycle rolls in, and is known when it comes again', async () => {
  await addGoods(page, { name: 'Oli mesin', price: '50000', stock: '10' });
  await page.getByTestId('home-entry').click();
  await page.getByTestId('plate-field').fill('b 1234 xyz');
  await page.getByText('Kendaraan baru').waitFor();
  await page.getByTestId('vehicle-brand').fill('Honda');
  await page.getByTestId('owner-name').fill('Siti');
  await page.getByTestId('owner-phone').fill('0812 3456 7890');
  await page.getByTestId('entry-km').fill('12.500');
  await page.getByTestId('complaint-Ganti oli').click();
  await page.getByTestId('entry-add-line').click();
  await page.getByTestId('add-part-Oli mesin').click();
  await page.getByTestId('qty-ok').click();
  await writeDown('Las knalpot', '75000');
  await page.getByTestId('entry-dp').fill('250000');
  await page.getByText('Simpan · Rp125.000').waitFor();
  await page.getByTestId('entry-save').click();
  await page.getByText('DP Rp250.000?').waitFor();
  await page.getByText('Estimasinya Rp125.000.').waitFor();
  await page.getByRole('button', { name: 'Periksa lagi' }).click();
  await page.getByTestId('entry-dp').fill('25000');
  // An impatient thumb takes the vehicle in once.
  await page.getByTestId('entry-save').evaluate((button: HTMLElement) => {
    button.click();
    button.click();
  });
  await page.getByTestId('done-queue-no').getByText('01').waitFor();
  await page.getByText('Estimasi disetujui — siap dikerjakan').waitFor();
  await page.getByText('DP diterima Rp25.000').waitFor();
  await page.getByText('Berikutnya dikerjakan').waitFor();

  await page.getByTestId('done-next').click();
  await page.getByTestId('plate-field').fill('1234');
  await page.getByTestId('plate-suggest-B1234XYZ').click();
  await page.getByText('Pemilik: Siti').waitFor();
  expect(await page.getByTestId('vehicle-brand').count()).toBe(0);
  await page.getByTestId('entry-km').fill('13000');
  // The phone rang, and Android threw the page away.
  await page.reload();
  await signIn(page);
  await page.getByTestId('home-entry').click();
  // The next customer may stand there by now.
  await page.getByText('Lanjutkan isian B 1234 XYZ').waitFor();
  await page.getByTestId('draft-continue').click();
  await page.getByText('Pemilik: Siti').waitFor();
  await page.getByTestId('complaint-Rem').click();
  await page.getByTestId('entry-save').click();
  await page.getByText('1 kendaraan di depan').waitFor();
  await page.goBack();

  await page.getByTestId('home-vehicles').click();
  await page.getByTestId('vehicles-search').fill('B 99');
  await page.getByText('Belum ada kendaraan "B 99"').waitFor();
  await page.getByTestId('vehicles-search').fill('B 12');
  await page.getByTestId('vehicle-B1234XYZ').click();
  await visit('Oli mesin, Las knalpot').waitFor();
  expect(await visit('WO-').count()).toBe(2);
  await page.getByTestId('vehicle-menu').click();
  await page.getByTestId('vehicle-plate').click();
  await page.getByTestId('plate-field').fill('B 1243 XYZ');
  await page.getByTestId('plate-change-save').click();
  await page.getByText('Plat diubah · 2 riwayat ikut pindah').waitFor();
  await page.getByRole('heading', { name: 'B 1243 XYZ' }).waitFor();
  expect(await visit('WO-').count()).toBe(2);
  await page.goBack();
  await page.goBack();

  // Mistyped again, and now both plates have a vehicle.
  await page.getByTestId('home-entry').click();
  await page.getByTestId('plate-field').fill('B 1243 XYZ');
  await page
    .getByTestId(/^open-order-/)
    .first()
    .waitFor();
  await page.getByTestId('plate-field').fill('B 1243 XY');
  await page.getByTestId('vehicle-type-CAR_SMALL').click();
  await page.getByTestId('owner-name').fill('siti');
  await page.getByTestId('entry-km').fill('13100');
  await page.getByTestId('complaint-Rem').click();
  await page.getByTestId('entry-add-line').click();
  await page.getByTestId('add-unpriced-Servis rem').click();
  await writeDown('Las knalpot', '75000');
  // No more than what the brakes may cost.
  await page.getByTestId('entry-dp').fill('100000');
  await page.getByTestId('entry-save').click();
  // Nobody has looked yet who that is.
  await page.getByRole('heading', { name: 'Siti sudah ada. Orangnya sama?' }).waitFor();
  await page.getByRole('button', { name: 'Lihat' }).click();
  await page.getByText('0812 3456 7890').click();
  await page.getByTestId('entry-save').click();
  await page.getByTestId('done-open').click();
  await page.getByTestId('order-vehicle').click();
  await page.getByTestId('vehicle-menu').click();
  await page.getByTestId('vehicle-plate').click();
  await page.getByTestId('plate-field').fill('B 1243 XYZ');
  await page.getByTestId('plate-change-save').click();
  await page.getByTestId('plate-known').getByText('Pemilik: Siti').waitFor();
  await page.getByTestId('plate-join').click();
  await page.getByText('Plat diubah · 1 riwayat ikut pindah').waitFor();
  await visit('WO-').nth(2).waitFor();
  await page.goBack();
  await page.goBack();
  await page.getByTestId('home-shift').click();
  await page.getByText('Rp125.000', { exact: true }).filter({ visible: true }).first().waitFor();
  expect(phone.problems).toEqual([]);
});
