import type { Page } from 'playwright-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { Phone } from './support/phone.ts';
import { addGoods, doubleTap, fillSetupWizard, typePin } from './support/steps.ts';

let phone: Phone;
let page: Page;

beforeEach(async () => {
  phone = new Phone();
  await phone.connect();
  page = await phone.open();
  await fillSetupWizard(page);
  await addGoods(page, { name: 'Oli mesin', price: '50000', stock: '10' });
});

afterEach(async () => {
  await phone.discard();
});

async function takeOil(pieces: number): Promise<void> {
  await page.getByTestId('home-goods').click();
  for (let piece = 1; piece <= pieces; piece++) await page.getByText('Oli mesin').click();
  await page.getByRole('tab', { name: 'Keranjang (1)' }).click();
}

async function sellOil(pieces: number): Promise<void> {
  await takeOil(pieces);
  await page.getByTestId('sale-pay').click();
  await page.getByLabel('Uang diterima').fill('200000');
  await page.getByTestId('pay-finish').click();
}

/** On the drawer's own screen; the home screen behind it says the same. */
const cashInDrawer = (amount: string) => page.getByText(amount, { exact: true }).filter({ visible: true }).first();

test('goods are sold for cash, and one of them comes back', async () => {
  await sellOil(3);
  await page.getByText('Kembalian').waitFor();
  await page.getByTestId('sale-done').click();
  await page.getByText('Stok 7 pcs').waitFor();
  await page.goBack();

  await page.getByTestId('home-sales').click();
  await page.getByText('INV-').first().click();
  await page.getByRole('button', { name: 'Retur' }).click();
  await page.getByRole('button', { name: 'Tambah' }).click();
  // Without a reason the form goes to that field.
  await page.getByRole('button', { name: 'Simpan retur' }).click();
  await page.getByText('Isi alasan retur').waitFor();
  await page.keyboard.type('salah ukuran');
  await page.getByRole('button', { name: 'Simpan retur' }).click();
  await page.getByText('Retur tersimpan').waitFor();
  await page.getByRole('button', { name: 'Selesai' }).click();
  await page.goBack();
  await page.goBack();

  await page.getByTestId('home-products').click();
  await page.getByText('8 pcs').waitFor();
  await page.goBack();
  await page.getByTestId('home-shift').click();
  await cashInDrawer('Rp100.000').waitFor();
  expect(phone.problems).toEqual([]);
});

test('a double tap presses one button', async () => {
  await takeOil(1);
  await doubleTap(page.getByTestId('sale-pay'), 'Pembayaran', { atLowerEdge: true });
  await page.getByLabel('Uang diterima').fill('200000');
  await doubleTap(page.getByTestId('pay-finish'), 'Transaksi tersimpan');
  await page.getByRole('dialog', { name: 'Transaksi tersimpan' }).getByText('Rp150.000').waitFor();
});

test('a battery that dies during a payment leaves the whole sale or none of it', async () => {
  let sold = 0;
  for (const millisecondsToLive of [0, 15, 40, 400]) {
    await sellOil(1);
    await new Promise((resolve) => setTimeout(resolve, millisecondsToLive));
    await phone.kill();

    page = await phone.open();
    await page.getByText('Ani', { exact: true }).click();
    await typePin(page, '1234');
    await page.getByTestId('home-products').click();
    const stock = await page.getByText(/^\d+ pcs$/).innerText();
    const left = Number.parseInt(stock, 10);
    expect([10 - sold, 9 - sold]).toContain(left);
    sold = 10 - left;
    await page.goBack();

    await page.getByTestId('home-sales').click();
    await page.getByText(sold === 0 ? /^Belum ada transaksi/ : `${sold} transaksi`, { exact: true }).waitFor();
    await page.goBack();
    await page.getByTestId('home-shift').click();
    await cashInDrawer(sold === 0 ? 'Rp0' : `Rp${sold * 50}.000`).waitFor();
    await page.goBack();
  }
  expect(sold).toBeGreaterThan(0);
});
