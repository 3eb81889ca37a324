import { expect, test } from 'vitest';
import { beginWithNewShop, page, phone } from './support/new-shop.ts';
import { addGoods, addStaff, handOver, signIn } from './support/steps.ts';

beginWithNewShop();

async function changeOwnPin(from: string, to: string): Promise<void> {
  await page.getByLabel('PIN sekarang').fill(from);
  await page.getByLabel('PIN baru (4–8 angka)').fill(to);
  await page.getByLabel('Ulangi PIN baru').fill(to);
  await page.getByRole('button', { name: 'Simpan' }).click();
}

test('a cashier and a mechanic share the phone with the owner, each with a PIN and rights of their own', async () => {
  await page.getByTestId('home-settings').click();
  await page.getByTestId('settings-staff').click();
  await addStaff(page, 'Budi', 'CASHIER');
  await page.getByTestId('cash-staff-offer-keep').click();
  await addStaff(page, 'Dedi', 'PETUGAS');
  await page.getByText('Mekanik · dedi').waitFor();
  await page.goBack();
  await page.goBack();

  await handOver(page, 'Budi', '5678');
  await page.getByTestId('home-menu').click();
  await page.getByText('Ganti PIN saya').click();
  await changeOwnPin('9999', '8765');
  await page.getByText('Username atau PIN salah').waitFor();
  await changeOwnPin('5678', '8765');
  await page.getByText('PIN diganti').waitFor();
  await handOver(page, 'Budi', '8765');
  await page.getByTestId('home-goods').waitFor();
  await page.getByTestId('home-settings').click();
  await page.getByTestId('settings-printer').waitFor();
  expect(await page.getByTestId('settings-staff').count()).toBe(0);
  await page.goBack();

  await handOver(page, 'Dedi', '5678');
  expect(await page.getByTestId('home-goods').count()).toBe(0);
  expect(phone.problems).toEqual([]);
});

test('a cart is paid although its cashier may not give its discount any more', async () => {
  await addGoods(page, { name: 'Busi', price: '15000', stock: '9' });
  await page.getByTestId('home-settings').click();
  await page.getByTestId('settings-staff').click();
  await addStaff(page, 'Dewi', 'CASHIER');
  await page.getByTestId('cash-staff-offer-keep').click();
  await page.goBack();
  await page.goBack();
  await handOver(page, 'Dewi', '5678');
  await page.getByTestId('home-goods').click();
  await page.getByText('Busi', { exact: true }).click();
  await page.getByRole('tab', { name: 'Keranjang (1)' }).click();
  await page.getByTestId('cart-discount').click();
  await page.getByTestId('discount-value').fill('1000');
  await page.getByTestId('discount-ok').click();
  await page.getByText('Diskon nota Rp1.000').waitFor();

  await page.reload();
  await signIn(page);
  await page.getByTestId('home-settings').click();
  await page.getByTestId('settings-staff').click();
  await page.getByRole('button', { name: 'Peran' }).click();
  await page.getByTestId('role-row-Kasir').click();
  await page.getByTestId('perm-sales.discount').click();
  await page.getByTestId('role-save').click();
  await page.getByText('Peran disimpan').waitFor();
  for (let screen = 0; screen < 3; screen++) await page.goBack();

  await handOver(page, 'Dewi', '5678');
  await page.getByTestId('home-goods').click();
  await page.getByTestId('cart-discount-remove').click();
  await page.getByTestId('sale-pay').getByText('Rp15.000').click();
  await page.getByTestId('pay-finish').click();
  await page.getByTestId('sale-done').waitFor();
});
