import { expect, test } from 'vitest';
import { beginWithNewShop, page, phone } from './support/new-shop.ts';
import { addStaff, handOver } from './support/steps.ts';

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
