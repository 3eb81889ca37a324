import { beforeEach, expect, test } from 'vitest';
import { beginWithNewShop, page, phone } from './support/new-shop.ts';
import { addGoods, scan } from './support/steps.ts';

beginWithNewShop();

beforeEach(async () => {
  await addGoods(page, { name: 'Oli mesin', price: '50000', stock: '10' });
});

/** From the list of customers to the new one's own screen. */
async function addCustomer(name: string, number: string): Promise<void> {
  await page.getByTestId('customer-add').click();
  await page.getByTestId('customer-name').fill(name);
  await page.getByTestId('customer-phone').fill(number);
  await page.getByTestId('customer-save').click();
  await page.getByRole('heading', { name, exact: true }).waitFor();
}

test('a customer pays in, buys with the balance, and keeps it when two records become one', async () => {
  await page.getByTestId('home-customers').click();
  await addCustomer('Budi', '0812-3456-7890');
  await page.getByTestId('customer-topup').click();
  await page.getByLabel('Nominal', { exact: true }).fill('120000');
  await page.getByTestId('topup-save').click();
  await page.getByText('Saldo masuk Rp120.000.').waitFor();
  await page.getByTestId('topup-done').click();
  await page.goBack();
  await page.goBack();

  await page.getByTestId('home-goods').click();
  for (const isForgotten of [false, true]) {
    await page.getByRole('button', { name: /^Oli mesin/ }).click();
    await page.getByRole('tab', { name: 'Keranjang (1)' }).click();
    await page.getByRole('button', { name: 'Pilih' }).click();
    await page.getByText('0812-3456-7890').click();
    await page.getByTestId('sale-pay').click();
    if (!isForgotten) await page.getByText('Pakai saldo pelanggan (Rp120.000)').click();
    await page.getByTestId('pay-finish').click();
    if (isForgotten) {
      const question = page.getByRole('dialog', { name: 'Pakai saldo Budi?' });
      await question.getByRole('button', { name: 'Pakai saldo' }).click();
    }
    await page.getByTestId('sale-done').click();
  }
  await page.goBack();

  await page.getByTestId('home-customers').click();
  await addCustomer('Pak Budi', '');
  await page.getByTestId('customer-menu').click();
  await page.getByTestId('customer-merge').click();
  await page.getByTestId(/^merge-pick-/).click();
  await page.getByText('Pindah ke Pak Budi: saldo Rp20.000.').waitFor();
  // Who still looks for somebody there merges nobody.
  await page.getByTestId('merge-search').click();
  for (const end of ['Enter', 'Tab'] as const) await scan(page, '8993333333333', end);
  await page.getByText('Tidak ada pelanggan lain yang cocok.').waitFor();
  await page.getByTestId('merge-confirm').click();
  await page.getByText('Pelanggan digabungkan').waitFor();
  await page.getByText('Rp20.000', { exact: true }).waitFor();
  await page.getByText('atas nama Budi').first().waitFor();
  expect(phone.problems).toEqual([]);
});
