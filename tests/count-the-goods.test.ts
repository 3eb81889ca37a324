import { beforeEach, expect, test } from 'vitest';
import { beginWithNewShop, page, phone } from './support/new-shop.ts';
import { addGoods, scan, signIn } from './support/steps.ts';

beginWithNewShop();

beforeEach(async () => {
  await addGoods(page, { name: 'Oli mesin', price: '50000', stock: '10' });
});

test('who leaves a count can save it on the way out', async () => {
  await page.getByTestId('home-opname').click();
  await page.getByRole('button', { name: 'Mulai stok opname' }).click();
  await page.getByRole('button', { name: 'Mulai', exact: true }).click();
  await page.getByLabel('Jumlah dihitung').fill('7');
  await page.goBack();
  await page.getByRole('dialog').getByRole('button', { name: 'Simpan', exact: true }).click();
  await page.getByText('1 dihitung').waitFor();
  expect(phone.problems).toEqual([]);
});

test('a count beside the list outlives a turned tablet, is asked about before another opens, and stays away once thrown away', async () => {
  const sideways = { width: 1280, height: 800 };
  const count = page.getByLabel('Jumlah dihitung');
  const counts = page.getByRole('button', { name: /^OPN-/ });
  const question = page.getByText('Hitungan belum disimpan');
  await page.setViewportSize(sideways);
  await page.getByTestId('home-opname').click();
  for (const started of [1, 2]) {
    await page.getByRole('button', { name: 'Mulai stok opname' }).click();
    await page.getByRole('button', { name: 'Mulai', exact: true }).click();
    await expect.poll(() => counts.count()).toBe(started);
  }
  await count.fill('7');
  await page.setViewportSize({ width: 800, height: 1280 });
  await count.waitFor({ state: 'hidden' });
  await scan(page, '8991111111111');
  await page.getByText('Barcode tidak dipakai di sini.').waitFor();
  await page.goBack();
  await question.waitFor();
  await page.keyboard.press('Escape');
  await page.setViewportSize(sideways);
  await count.waitFor();
  expect(await count.inputValue()).toBe('7');

  await counts.last().click();
  await page.getByRole('button', { name: 'Keluar tanpa simpan' }).click();
  await page.getByRole('heading', { name: /-0001$/ }).waitFor();
  await counts.first().click();
  await page.getByRole('heading', { name: /-0002$/ }).waitFor();
  expect(await count.inputValue()).toBe('');
  expect(phone.problems).toEqual([]);
});

test('what is typed and tapped while a slow phone still draws the last digit all counts', async () => {
  await page.getByTestId('home-opname').click();
  await page.getByRole('button', { name: 'Mulai stok opname' }).click();
  await page.getByRole('button', { name: 'Mulai', exact: true }).click();
  const count = page.getByLabel('Jumlah dihitung');
  await count.click();
  // A busy phone hands over at once what was typed meanwhile.
  await page.evaluate(() => {
    for (const digit of '125') document.execCommand('insertText', false, digit);
  });
  expect(await count.inputValue()).toBe('125');
  await page.getByRole('button', { name: 'Tambah' }).evaluate(async (plus: HTMLElement) => {
    for (let tap = 1; tap <= 3; tap++) {
      plus.click();
      await null;
    }
  });
  expect(await count.inputValue()).toBe('128');
});

test('a scan leads to its goods from wherever one types, and the count before it stays', async () => {
  await addGoods(page, { name: 'Ban', price: '150000', stock: '4', barcode: '8991111111111' });
  await addGoods(page, { name: 'Busi', price: '15000', stock: '9', barcode: '8992222222222' });
  await page.setViewportSize({ width: 1280, height: 800 });
  await page.getByTestId('home-products').click();
  // What is booked after a scan mustn't go to the goods that were looked at before.
  const oil = page.getByRole('button', { name: /^Oli mesin/ });
  const book = page.getByRole('button', { name: 'Stok masuk' });
  for (const place of [
    page.getByRole('heading', { name: 'Oli mesin' }),
    page.getByLabel('Cari nama, SKU, atau barcode'),
  ]) {
    await oil.click();
    await book.waitFor();
    await place.click();
    await scan(page, '8991111111111');
    await oil.waitFor({ state: 'hidden' });
    await page.getByText('Ban', { exact: true }).waitFor();
    expect(await book.count()).toBe(0);
    await page.getByRole('button', { name: 'Hapus' }).click();
  }
  await page.setViewportSize({ width: 360, height: 800 });
  await page.goBack();

  await page.getByTestId('home-opname').click();
  await page.getByRole('button', { name: 'Mulai stok opname' }).click();
  await page.getByRole('button', { name: 'Mulai', exact: true }).click();
  await page.getByText('0 dari 3 barang dihitung').waitFor();
  const count = page.getByLabel('Jumlah dihitung');
  const scanAndCount = async (code: string, pieces: string) => {
    await scan(page, code);
    await expect.poll(() => count.count()).toBe(1);
    await expect.poll(() => count.evaluate((field) => field === document.activeElement)).toBe(true);
    await page.keyboard.type(pieces);
  };
  await scanAndCount('8991111111111', '5');
  await scanAndCount('8992222222222', '7');
  const search = page.getByLabel('Cari nama, SKU, atau barcode');
  await search.click();
  await scan(page, '8993333333333');
  await page.getByText('Barcode 8993333333333 tidak ada di opname ini').waitFor();
  await page.keyboard.type('Busi');
  expect(await search.inputValue()).toBe('Busi');
  await scanAndCount('8992222222222', '8');
  await page.getByRole('button', { name: 'Hapus' }).click();
  await page.getByText('2 dari 3 barang dihitung').waitFor();
  await page.getByText('Selisih +1 pcs').waitFor();
  // Who types from paper goes on to the next goods, also where a count differs.
  await count.first().press('Tab');
  expect(await count.nth(1).evaluate((field) => field === document.activeElement)).toBe(true);
  await page.getByText('Selisih -1 pcs').waitFor();
});

test('what was counted survives a lost page, and is posted once', async () => {
  await page.getByTestId('home-opname').click();
  await page.getByRole('button', { name: 'Mulai stok opname' }).click();
  await page.getByRole('button', { name: 'Mulai', exact: true }).click();
  await page.getByLabel('Jumlah dihitung').fill('7,5');
  await page.getByText('Selisih -2,5 pcs').waitFor();
  await page.reload();

  await signIn(page);
  await page.getByTestId('home-opname').click();
  await page.getByText('0 dihitung').click();
  await page.getByText('1 dari 1 barang dihitung').waitFor();
  await page.getByRole('button', { name: 'Ubah stok' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Ubah stok' }).click();
  await page.getByText('Jumlah hitung harus bilangan bulat untuk satuan ini').waitFor();
  await page.getByLabel('Jumlah dihitung').fill('7');
  await page.getByRole('button', { name: 'Ubah stok' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Ubah stok' }).click();
  await page.getByText('Dihitung 7 pcs · Selisih -3 pcs').waitFor();
  await page.goBack();
  await page.goBack();

  await page.getByTestId('home-products').click();
  await page.getByText('7 pcs', { exact: true }).waitFor();
  expect(phone.problems).toEqual([]);
});

test('a package opens from the list of goods, and its contents are refused with words where there can’t be such a part', async () => {
  await page.getByTestId('home-products').click();
  // In a low window, what is tapped while somebody types stays where it is, and there is a way back.
  await page.setViewportSize({ width: 640, height: 240 });
  await page.getByLabel('Cari nama, SKU, atau barcode').fill('oli');
  await page.getByText('Oli mesin').click({ delay: 200 });
  await page.getByText('Stok sekarang').waitFor();
  await page.getByRole('button', { name: 'Kembali' }).click();
  await page.setViewportSize({ width: 360, height: 800 });
  await page.getByRole('button', { name: 'Barang baru' }).click();
  await page.getByText('Paket barang').click();
  await page.getByLabel('Nama paket').fill('Paket ganti oli');
  await page.getByRole('button', { name: 'Tambah isi' }).click();
  await page.locator('[data-testid^="gp-item-"]').click();
  await page.getByLabel('Jumlah').fill('0,5');
  await page.getByRole('button', { name: 'Simpan' }).click();
  await page.getByText('Jumlah Oli mesin harus bilangan bulat').waitFor();
  await page.getByLabel('Jumlah').fill('2');
  await page.getByRole('button', { name: 'Simpan' }).click();
  await page.getByText('bisa 5').waitFor();
  await page.getByText('Paket ganti oli').click();
  await page.getByText('Isi per paket').waitFor();
  await page.getByRole('button', { name: 'Ubah' }).click();
  await page.getByText('Ubah paket').waitFor();
  expect(phone.problems).toEqual([]);
});
