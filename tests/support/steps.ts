import type { Page } from 'playwright-core';

/** From the welcome screen of a fresh device to the home menu of the owner "Ani" with the PIN 1234. */
export async function fillSetupWizard(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Buat toko baru' }).click();
  await page.getByLabel('Nama bengkel').fill('Bengkel Maju');
  await page.getByLabel('Nama pemilik').fill('Ani');
  await page.getByLabel('Username').fill('ani');
  await page.getByLabel('PIN (4–8 angka)').fill('1234');
  await page.getByLabel('Ulangi PIN').fill('1234');
  await page.getByTestId('terms-accept-box').click();
  await page.getByTestId('create-store').click();
  await page.getByText('Halo, Ani').waitFor();
}

export async function typePin(page: Page, pin: string): Promise<void> {
  for (const digit of pin) await page.getByRole('button', { name: digit, exact: true }).click();
  await page.getByRole('button', { name: 'OK' }).click();
}

/** From the home menu of whoever works now to that of the next one. */
export async function handOver(page: Page, name: string, pin: string): Promise<void> {
  await page.getByTestId('home-menu').click();
  await page.getByText('Kunci (ganti pengguna)').click();
  await page.getByText(name, { exact: true }).click();
  await typePin(page, pin);
  await page.getByText(`Halo, ${name}`).waitFor();
}

/** Adds goods from the home menu and comes back to it. */
export async function addGoods(page: Page, goods: { name: string; price: string; stock: string }): Promise<void> {
  await page.getByTestId('home-products').click();
  await page.getByRole('button', { name: 'Barang baru' }).click();
  await page.getByText('punya stok sendiri').click();
  await page.getByLabel('Nama barang').fill(goods.name);
  await page.getByLabel('Harga jual').fill(goods.price);
  await page.getByLabel('Stok awal').fill(goods.stock);
  await page.getByRole('button', { name: 'Simpan' }).click();
  await page.getByText(goods.name).waitFor();
  await page.goBack();
  await page.getByText('Halo, Ani').waitFor();
}
