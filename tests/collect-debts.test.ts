import { expect, test } from 'vitest';
import { beginWithNewShop, page, phone } from './support/new-shop.ts';
import { addGoods } from './support/steps.ts';

beginWithNewShop();

test('what a customer still owes is asked for by WhatsApp, and paid in two parts', async () => {
  await page.context().route('https://wa.me/**', (route) => route.fulfill({ body: 'WhatsApp' }));
  await addGoods(page, { name: 'Aki', price: '350000', stock: '2' });
  await page.getByTestId('home-goods').click();
  await page.getByText('Aki').click();
  await page.getByRole('tab', { name: 'Keranjang (1)' }).click();
  await page.getByTestId('sale-pay').click();
  await page.getByText('Bayar nanti perlu nama').waitFor();
  await page.getByRole('button', { name: 'Batal' }).click();
  await page.getByRole('button', { name: 'Pilih' }).click();
  await page.getByText('Tambah pelanggan baru').click();
  await page.getByTestId('new-customer-name').fill('Tono');
  await page.getByTestId('new-customer-phone').fill('0812-3456-7890');
  await page.getByRole('button', { name: 'Simpan' }).click();
  await page.getByTestId('sale-pay').click();
  await page.getByText('Sisa jadi piutang (bayar nanti)').click();
  await page.getByLabel('Uang diterima').fill('50000');
  await page.getByText('Piutang Tono').waitFor();
  await page.getByTestId('pay-finish').click();
  await page.getByTestId('sale-done').click();
  await page.goBack();

  await page.getByTestId('home-receivables').click();
  await page.getByTestId('receivables-summary').getByText('Rp300.000').waitFor();
  await page.getByText('Tono').click();
  const chatOpens = page.context().waitForEvent('page');
  await page.getByTestId('receivable-remind').click();
  const chat = await chatOpens;
  await chat.waitForURL(/^https:\/\/wa\.me\/6281234567890\?text=Halo%20Tono/);
  await chat.close();
  await page.getByText('Pengingat WhatsApp dikirim ke 0812-3456-7890 (sisa Rp300.000)').waitFor();

  await page.getByTestId('receivable-pay').click();
  await page.getByTestId('receivable-pay-amount').fill('100000');
  await page.getByTestId('receivable-pay-save').click();
  await page.getByText('Pembayaran dicatat · sisa Rp200.000').waitFor();
  await page.getByTestId('receivable-pay').click();
  await page.getByRole('button', { name: 'Lunasi semua' }).click();
  await page.getByTestId('receivable-pay-save').click();
  await page.getByText('Piutang lunas').waitFor();
  await page.goBack();
  await page.getByText('Tidak ada piutang yang belum lunas.').waitFor();
  await page.goBack();
  // What came in for the sale and for its debt lies in the drawer.
  await page.getByRole('button', { name: 'Uang di laci Rp350.000' }).waitFor();
  expect(phone.problems).toEqual([]);
});
