import { expect, test } from 'vitest';
import { ymdText } from '../src/core/dates.ts';
import { daysAgo } from '../src/core/time.ts';
import { beginWithNewShop, page, phone } from './support/new-shop.ts';
import { addStaff, handOver } from './support/steps.ts';

beginWithNewShop();

const open = (tile: string) => page.getByTestId(tile).click();
const fillAmount = (amount: string) => page.getByLabel('Nominal').fill(amount);

test('the owner pays a bill, brings cash to the company and finds both in the cash book', async () => {
  await open('home-shift');
  await page.getByRole('button', { name: 'Kas masuk' }).click();
  await page.getByText('Bayar piutang dicatat pemilik di Piutang.').waitFor();
  await fillAmount('500000');
  await page.getByLabel('Keterangan').fill('Uang kecil');
  await page.getByRole('dialog').getByRole('button', { name: 'Simpan' }).click();
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  // Her own money is none of the drawer's other moves.
  await page.getByRole('button', { name: 'Kas keluar' }).click();
  await page.getByText('Biaya usaha, kasbon staf, dan uang pribadi dicatat di Pengeluaran.').waitFor();
  await page.getByRole('button', { name: 'Catat pengeluaran' }).click();
  await page.getByLabel('Prive (uang pribadi pemilik)').waitFor();
  await page.goBack();
  await page.goBack();

  await open('home-expenses');
  await page.getByTestId('expense-add').click();
  // Each refusal takes the user to its field.
  await page.getByTestId('expense-save').click();
  await page.getByText('Pilih kategori dulu').waitFor();
  await page.getByTestId('expense-cat-Air').click();
  await page.getByTestId('expense-save').click();
  await page.getByText('Nominal harus lebih dari 0').waitFor();
  await page.keyboard.type('75000');
  // A cheap phone still reads the photo of the receipt when its user saves.
  await page.evaluate(() => {
    const read = window.createImageBitmap.bind(window);
    window.createImageBitmap = (async (file: Blob) => {
      await new Promise((resolve) => setTimeout(resolve, 500));
      return read(file);
    }) as typeof window.createImageBitmap;
  });
  const camera = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: 'Kamera' }).click();
  await (await camera).setFiles('public/icon-512.png');
  await page.getByTestId('expense-save').click();
  await page.getByText('foto nota belum terkirim').waitFor();
  await page.getByText('Total pengeluaran hari ini').waitFor();
  await page.getByText('-Rp75.000').waitFor();
  await page.goBack();

  await open('home-cash');
  await page.getByRole('button', { name: 'Setor ke kas perusahaan' }).click();
  await page.getByText('Ke bank? Pakai Transfer antar akun.').waitFor();
  await page.getByText('Maksimal Rp425.000').waitFor();
  await fillAmount('400000');
  await page.getByRole('button', { name: 'Setor', exact: true }).click();
  await page.getByText('Setoran Rp400.000 tercatat').waitFor();
  await page.getByRole('button', { name: 'Transfer antar akun' }).click();
  const chosen = (label: string) => page.getByLabel(label).locator('option:checked').textContent();
  expect([await chosen('Dari akun'), await chosen('Ke akun')]).toEqual(['Laci Kasir (Rp25.000)', 'Rekening Bank']);
  await page.getByRole('button', { name: 'Batal' }).click();
  await page.goBack();

  await open('home-mutations');
  await page.getByText('Mutasi (4)').waitFor();
  const saved = page.waitForEvent('download');
  await page.getByRole('button', { name: 'Ekspor' }).click();
  await page.getByText('Ekspor PDF').click();
  expect((await saved).suggestedFilename()).toMatch(/^pemasukan-pengeluaran-\d+\.pdf$/);
  await page.goBack();

  await page.getByText('Rp25.000', { exact: true }).waitFor();

  // What she took home yesterday is no business of the categories.
  await open('home-expenses');
  await page.getByTestId('expense-add').click();
  await page.getByLabel('Prive (uang pribadi pemilik)').click();
  await page.getByTestId('expense-cat-Air').waitFor({ state: 'detached' });
  await fillAmount('20000');
  await page.getByLabel('Tanggal & jam').fill(`${ymdText(new Date(daysAgo(1)))}T12:00`);
  await page.getByTestId('expense-save').click();
  await page.getByText(/tersimpan di \d+ \w{3}/).waitFor();
  await page.getByText('Kemarin', { exact: true }).click();
  await page.getByText('Prive', { exact: true }).waitFor();
  expect(phone.problems).toEqual([]);
});

test('the owner pays more than the books know of, and a count puts the drawer and its account right', async () => {
  await page.getByRole('button', { name: 'Hitung uang laci', exact: true }).click();
  // Or else the shop's own change would be a surplus in somebody's name.
  await page.getByText('Ada uang kembalian di laci sekarang?').waitFor();
  await page.getByLabel('Uang di laci').fill('50000');
  await page.getByRole('button', { name: 'Lanjut hitung' }).click();
  await page.getByTestId('count-expected').getByText('Rp50.000').waitFor();
  await page.getByRole('button', { name: 'Batal' }).click();

  await open('home-expenses');
  await page.getByTestId('expense-add').click();
  await page.getByTestId('expense-cat-Air').click();
  await fillAmount('150000');
  await page.getByText('Di laci ini hanya tercatat Rp50.000').waitFor();
  await page.getByTestId('expense-save').click();
  await page.getByText('Total pengeluaran hari ini').waitFor();
  await page.goBack();

  await page.getByRole('button', { name: 'Hitung uang laci', exact: true }).click();
  await page.getByTestId('count-expected').getByText('-Rp100.000').waitFor();
  await page.getByTestId('count-amount').fill('70000');
  await page.getByTestId('count-save').click();
  await page.getByText('Lebih Rp170.000').waitFor();
  await open('home-cash');
  await page.getByText('Saldo kas cabang', { exact: true }).waitFor();
  // The balance, the drawer and its account.
  expect(await page.getByText('Rp70.000', { exact: true }).filter({ visible: true }).count()).toBe(3);
  expect(phone.problems).toEqual([]);
});

test('while several cashiers are on duty, the owner says whose drawer the money is from', async () => {
  await open('home-settings');
  await open('settings-staff');
  await addStaff(page, 'Budi', 'CASHIER');
  await open('cash-staff-offer-shift');
  await addStaff(page, 'Dewi', 'CASHIER');
  await page.goBack();
  await page.goBack();
  const begin = async (cash: string) => {
    await page.getByLabel('Modal awal di laci').fill(cash);
    await page.getByRole('button', { name: 'Buka shift' }).click();
  };
  await handOver(page, 'Budi', '5678');
  await open('home-shift');
  await begin('200000');
  await page.getByText('Shift dibuka').waitFor();
  await page.getByRole('button', { name: 'Kas masuk' }).click();
  await fillAmount('390000');
  await page.getByLabel('Keterangan').fill('Setoran sopir');
  await page.getByRole('dialog').getByRole('button', { name: 'Simpan' }).click();
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  await page.goBack();
  await handOver(page, 'Dewi', '5678');
  await open('home-shift');
  // Budi's takings are his until he has closed his shift.
  await begin('580000');
  await page.getByText('Termasuk uang Budi?').waitFor();
  await page.getByRole('button', { name: 'Ya, tunggu dulu' }).click();
  await begin('200000');
  await page.getByText('Shift dibuka').waitFor();
  await page.goBack();
  await handOver(page, 'Ani', '1234');
  await open('home-cash');
  await page.getByRole('button', { name: 'Transfer antar akun' }).click();
  await fillAmount('50000');
  await page.getByRole('button', { name: 'Transfer', exact: true }).click();
  await page.getByText('Pilih dulu laci siapa').waitFor();
  await page.getByTestId('whose-drawer').selectOption('Dewi (Rp200.000)');
  await page.getByRole('button', { name: 'Transfer', exact: true }).click();
  await page.getByText('Transfer Rp50.000 tercatat').waitFor();
  expect(phone.problems).toEqual([]);
});
