import { expect, test } from 'vitest';
import { timeText, ymdText } from '../src/core/dates.ts';
import { beginWithNewShop, page, phone } from './support/new-shop.ts';
import { addGoods, scan } from './support/steps.ts';

beginWithNewShop();

test('in the evening the owner closes the day, looks into the drawer and says who gets the figures', async () => {
  await addGoods(page, { name: 'Aki', price: '350000', stock: '2' });
  await page.getByTestId('home-goods').click();
  await page.getByText('Aki').click();
  await page.getByRole('tab', { name: 'Keranjang (1)' }).click();
  await page.getByTestId('sale-pay').click();
  await page.getByLabel('Uang diterima').fill('400000');
  await page.getByTestId('pay-finish').click();
  await page.getByTestId('sale-done').click();
  await page.goBack();

  await page.getByTestId('home-eod').click();
  await page.getByText('Tunai (1×)').waitFor();
  // The drawer of the day opened by itself, and closes by itself.
  await page.getByText('Penjualan per laci (1)').waitFor();
  expect(await page.getByText('belum ditutup').count()).toBe(0);
  await page.getByText('Kemarin', { exact: true }).click();
  await page.getByText('Belum ada pembayaran').waitFor();
  await page.goBack();

  await page.getByTestId('home-report').click();
  await page.getByTestId('report-revenue').getByText('Rp350.000').waitFor();
  await page.getByTestId('report-menu').click();
  await page.getByTestId('open-shift-recap').click();
  await page.getByText('Sisa kemarin Rp0 · masuk Rp350.000 · keluar Rp0').waitFor();
  const saved = page.waitForEvent('download');
  await page.getByRole('button', { name: 'Ekspor' }).click();
  await page.getByText('Ekspor Excel (.xlsx)').click();
  expect((await saved).suggestedFilename()).toMatch(/^uang-laci_[\d-]+\.xlsx$/);
  await page.goBack();
  await page.goBack();

  await page.getByTestId('home-settings').click();
  await page.getByTestId('settings-daily-mail').click();
  // A mail goes out through the server, which doesn't know this shop yet.
  await page.getByText('HP ini belum terhubung ke server.').waitFor();
  expect(await page.getByLabel('Kirim laporan harian otomatis').isDisabled()).toBe(true);
  await page.getByLabel('Kirim ke e-mail').fill('ani@bengkel.id');
  await page.getByRole('button', { name: 'Simpan' }).click();
  await page.getByText('Pengaturan laporan harian disimpan').waitFor();
  expect(phone.problems).toEqual([]);
});

test('a shift begins and ends with an amount that somebody has typed, and a zero too few is asked about, as is cash that was missing', async () => {
  await page.getByTestId('home-shift').click();
  await page.getByRole('button', { name: 'Cara mencatat uang laci' }).click();
  await page.getByTestId('cash-mode-SHIFT').click();
  await page.getByTestId('cash-mode-confirm-go').click();
  await page.getByText('Sekarang Dengan shift').waitFor();
  await page.goBack();
  const begin = page.getByRole('button', { name: 'Buka shift' });
  await begin.waitFor();
  expect(await begin.isDisabled()).toBe(true);
  await page.getByLabel('Modal awal di laci').fill('500000');
  await begin.click();
  await page.getByText('Shift dibuka').waitFor();
  await page.goBack();

  await page.getByTestId('home-eod').click();
  await page.getByRole('button', { name: '1 shift belum ditutup' }).click();
  await page.getByTestId('count-amount').fill('50000');
  await page.getByTestId('count-save').click();
  await page.getByText('Kurang satu nol?').waitFor();
  await page.getByRole('button', { name: 'Perbaiki' }).click();
  await page.getByTestId('count-amount').fill('420000');
  await page.getByTestId('count-save').click();
  await page.getByText('Shift Ani ditutup').waitFor();
  await page.goBack();

  // What was missing is in the bank already.
  await page.getByTestId('home-cash').click();
  await page.getByRole('button', { name: 'Transfer antar akun' }).click();
  await page.getByLabel('Nominal').fill('80000');
  await page.getByRole('button', { name: 'Transfer', exact: true }).click();
  await page.getByText('kurang Rp80.000').waitFor();
  await page.goBack();
  await page.getByRole('button', { name: 'Batal' }).click();
  // Who has the slip of the bank at hand tells its time.
  const later = (hours: number) => new Date(Date.now() + hours * 3_600_000);
  await page.clock.setSystemTime(later(2));
  await page.getByRole('button', { name: 'Transfer antar akun' }).click();
  await page.getByLabel('Nominal').fill('80000');
  await page.getByLabel('Diambil pada').fill(`${ymdText(later(1))}T${timeText(later(1))}`);
  await page.getByRole('button', { name: 'Transfer', exact: true }).click();
  await page.getByRole('button', { name: 'Ya, sebelumnya' }).click();
  await page.getByText('Transfer Rp80.000 tercatat').waitFor();
  expect(phone.problems).toEqual([]);
});

test('what a scanner types while the drawer is counted is no money, however slow it is', async () => {
  await page.getByTestId('home-shift').click();
  await page.getByRole('button', { name: 'Hitung uang laci' }).last().click();
  const amount = page.getByRole('dialog').getByLabel('Uang di laci');
  await amount.fill('50000');
  await scan(page, '8990000000017');
  await page.getByText('Barcode tidak dipakai di sini.').waitFor();
  expect(await amount.inputValue()).toBe('50.000');
  await amount.fill('');
  await amount.pressSequentially('8990000000017', { delay: 70 });
  await page.keyboard.press('Enter');
  await page.getByText('Ini barcode, bukan nominal').waitFor();
  await page.getByRole('button', { name: 'Lanjut hitung' }).click();
  await page.waitForTimeout(300);
  expect(await amount.isVisible()).toBe(true);
});
