import { beforeEach, expect, test } from 'vitest';
import { beginWithNewShop, openAgain, page, phone } from './support/new-shop.ts';
import { addGoods, addStaff, beginNewGoods, doubleTap, handOver, scan, signIn } from './support/steps.ts';

beginWithNewShop();

beforeEach(async () => {
  await addGoods(page, { name: 'Oli mesin', price: '50000', stock: '10' });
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
  await page.getByText('Berapa uang di laci sebelum penjualan pertama?').waitFor();
  await cashInDrawer('Rp100.000').waitFor();
  expect(phone.problems).toEqual([]);
});

test('a transfer keeps the photo that proves it, and waits until somebody has seen the money', async () => {
  await page.getByTestId('home-goods').click();
  await page.getByText('Oli mesin').click();
  await page.getByRole('tab', { name: 'Keranjang (1)' }).click();
  await page.getByTestId('sale-pay').click();
  await page.getByLabel('Cara bayar').selectOption({ label: 'Transfer' });
  await page.getByText('Nominal Rp50.000 — pastikan uang sudah masuk').waitFor();
  await page.getByTestId('proof-add').click();
  const gallery = page.waitForEvent('filechooser');
  await page.getByTestId('proof-gallery').click();
  await (await gallery).setFiles('public/icon-512.png');
  await page.getByTestId('proof-replace').waitFor();
  await page.getByTestId('pay-finish').click();
  await page.getByTestId('sale-done').click();
  await page.goBack();

  await page.getByTestId('home-sales').click();
  await page.getByText('INV-').first().click();
  await page.getByText('Transfer Rp50.000 perlu dicek').waitFor();
  await page.getByTestId('payment-received').click();
  await page.getByTestId('payment-to-check').waitFor({ state: 'detached' });
  await page.getByRole('button', { name: 'Lihat' }).click();
  const picture = page.getByRole('img', { name: 'Bukti' }).last();
  await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(512);
  expect(phone.problems).toEqual([]);
});

test('a cashier asks for a void, and the owner is led to the sale from home', async () => {
  const goHome = async () => {
    while (!(await page.getByTestId('home-menu').isVisible())) {
      await page.goBack();
      await page.waitForTimeout(500);
    }
  };
  await page.getByTestId('home-settings').click();
  await page.getByTestId('settings-staff').click();
  await addStaff(page, 'Dewi', 'CASHIER');
  await page.getByTestId('cash-staff-offer-shift').click();
  await goHome();
  await handOver(page, 'Dewi', '5678');
  await page.getByTestId('home-shift').click();
  await page.getByLabel('Modal awal di laci').fill('100000');
  await page.getByRole('button', { name: 'Buka shift' }).click();
  await page.getByText('Shift dibuka').waitFor();
  await goHome();
  await sellOil(1);
  await page.getByTestId('sale-done').click();
  await page.goBack();
  await page.getByTestId('home-sales').click();
  await page.getByText('INV-').first().click();
  await page.getByRole('button', { name: 'Batalkan' }).click();
  await page.getByText('Hanya sebagian kembali? Pakai Retur, dengan PIN supervisor.').waitFor();
  await page.getByLabel('Alasan pembatalan').fill('salah input barang');
  await page.getByRole('button', { name: 'Minta ke pemilik' }).click();
  await page.getByText('Permintaan pembatalan dikirim ke pemilik').waitFor();
  await goHome();

  await handOver(page, 'Ani', '1234');
  await page.getByTestId('home-void-card').getByText('Dewi').click();
  await page.getByTestId('void-request').getByRole('button', { name: 'Tolak' }).click();
  await page.getByText('Permintaan Dewi untuk membatalkan ditolak').waitFor();
  // The money is in the cashier's drawer, and the owner has none.
  await page.getByRole('button', { name: 'Retur' }).click();
  await page.getByRole('button', { name: 'Tambah' }).click();
  await page.getByLabel('Alasan retur').fill('salah ukuran');
  await page.getByRole('button', { name: 'Simpan retur' }).click();
  await page.getByText('Biar kasir yang menyimpan retur ini, dengan PIN Anda.').waitFor();
  await page.getByRole('button', { name: 'Nanti' }).click();
  await page.goBack();
  await page.getByRole('button', { name: 'Keluar tanpa simpan' }).click();
  await page.goBack();
  await page.getByTestId('home-void-card').waitFor({ state: 'detached' });
});

test('on a computer the keyboard takes the money, and a scanner that types leaves it alone', async () => {
  await takeOil(1);
  await page.getByTestId('sale-pay').click();
  const received = page.getByLabel('Uang diterima');
  await received.fill('60000');
  await page.waitForTimeout(400);
  await scan(page, '8991234567890');
  await page.getByText('Barcode belum dipakai. Tutup dulu jendela ini, lalu scan lagi.').waitFor();
  expect(await received.inputValue()).toBe('60.000');

  // This one types as slowly as a person.
  await received.pressSequentially('8991234567890', { delay: 70 });
  await page.keyboard.press('Enter');
  await page.getByTestId('kembalian').getByText('Rp600.008.941.234').waitFor();

  await page.getByRole('button', { name: 'Rp100.000' }).click();
  await page.keyboard.press('Enter');
  const done = page.getByRole('dialog', { name: 'Transaksi tersimpan' });
  await done.getByText('Rp50.000').last().waitFor();
  await page.waitForTimeout(500);
  await page.keyboard.press('Enter');
  await done.waitFor({ state: 'detached' });
  await page.getByText('Stok 9 pcs').waitFor();
});

test('after codes that nobody knows, the next one is sold and doesn’t seem refused', async () => {
  await addGoods(page, { name: 'Busi', price: '15000', stock: '9', barcode: '8992222222222' });
  await page.getByTestId('home-goods').click();
  await page.getByText('Busi', { exact: true }).waitFor();
  for (let attempt = 0; attempt < 3; attempt++) await scan(page, '8993333333333');
  await page.getByText('Kode "8993333333333" tidak dikenal').waitFor();
  await scan(page, '8992222222222');
  await page.getByRole('tab', { name: 'Keranjang (1)' }).waitFor();
  expect(await page.getByTestId('error-bar').count()).toBe(0);

  await page.getByTestId('sale-search').fill('bus');
  for (const end of ['Enter', 'Tab'] as const) {
    await scan(page, '8993333333333', end);
    await page.getByText('Kode "8993333333333" tidak dikenal').waitFor();
    await scan(page, '8992222222222', end);
    await page.getByTestId('error-bar').waitFor({ state: 'detached' });
  }
  await page.getByRole('tab', { name: 'Keranjang (1)' }).click();
  await page.getByText('3 × Rp15.000').waitFor();
});

test('a scanned code takes the place of an old one, and is nobody’s name', async () => {
  await addGoods(page, { name: 'Busi', price: '15000', stock: '9', barcode: '8992222222222' });
  await page.getByTestId('home-products').click();
  await page.getByText('Busi', { exact: true }).click();
  await page.getByRole('button', { name: 'Ubah' }).click();
  const barcode = page.getByLabel('Barcode (opsional)');
  await barcode.click();
  await scan(page, '8993333333333');
  expect(await barcode.inputValue()).toBe('8993333333333');
  await page.getByRole('button', { name: 'Simpan' }).click();
  await page.getByText('Barang disimpan').waitFor();
  await page.goBack();
  await page.goBack();

  await page.getByTestId('home-customers').click();
  await page.getByTestId('customer-add').click();
  const name = page.getByTestId('customer-name');
  await name.fill('Budi');
  await scan(page, '8993333333333');
  await page.getByText('Barcode tidak dipakai di sini.').waitFor();
  expect(await name.inputValue()).toBe('Budi');
});

test('a double tap presses one button', async () => {
  await addGoods(page, { name: 'Busi', price: '50000', stock: '5' });
  await page.getByTestId('home-goods').click();
  for (const name of ['Busi', 'Oli mesin']) await page.getByText(name).click();
  await page.getByRole('tab', { name: 'Keranjang (2)' }).click();
  // With its row goes the button, and the next row's comes into its place.
  await doubleTap(page.getByTestId('cart-line-0').getByRole('button', { name: 'Kurangi' }), null);
  await page.getByTestId('cart-line-0').getByText('Oli mesin').waitFor();
  // Up to Chrome 128, nothing within it can lie over a dialog.
  await page.addStyleTag({ content: '#app { contain: layout }' });
  await doubleTap(page.getByTestId('sale-pay'), 'Pembayaran', { atLowerEdge: true });
  await page.getByLabel('Uang diterima').fill('200000');
  await doubleTap(page.getByTestId('pay-finish'), 'Transaksi tersimpan');
  await page.getByRole('dialog', { name: 'Transaksi tersimpan' }).getByText('Rp150.000').waitFor();
});

test('what is typed into a discount replaces the one before, but goes on after a look into another app', async () => {
  await takeOil(1);
  const browser = await page.context().newCDPSession(page);
  const lookElsewhere = async () => {
    const otherApp = await page.context().newPage();
    await browser.send('Emulation.setFocusEmulationEnabled', { enabled: false });
    await page.waitForFunction(() => !document.hasFocus());
    await otherApp.close();
    await browser.send('Emulation.setFocusEmulationEnabled', { enabled: true });
    await page.waitForFunction(() => document.hasFocus());
  };
  for (const [digits, price] of [
    ['2000', 'Rp48.000'],
    ['5000', 'Rp45.000'],
  ] as const) {
    await page.getByTestId('cart-line-0').getByText('Oli mesin').click();
    await page.getByTestId('line-discount').click();
    await page.getByTestId('discount-value').and(page.locator(':focus')).waitFor();
    await page.keyboard.type(digits.slice(0, 2));
    await lookElsewhere();
    await page.keyboard.type(digits.slice(2));
    await page.getByText(`Harga jadi ${price}`).waitFor();
    await page.getByTestId('discount-ok').click();
    await page.getByTestId('sale-pay').getByText(price).waitFor();
  }
});

test('a page that is thrown away comes back with what was begun, or with what became of it', async () => {
  await beginNewGoods(page);
  await page.getByLabel('Nama barang').fill('Kampas rem');
  await page.reload();
  await signIn(page);
  await beginNewGoods(page);
  await expect.poll(() => page.getByLabel('Nama barang').inputValue()).toBe('Kampas rem');
  await page.goBack();
  await page.getByRole('button', { name: 'Keluar tanpa simpan' }).click();
  await page.goBack();

  await takeOil(2);
  await page.getByTestId('sale-pay').click();
  await page.getByLabel('Uang diterima').fill('200000');
  await page.reload();
  await signIn(page);
  await page.getByTestId('home-goods').click();
  await page.getByText('2 × Rp50.000').waitFor();

  await page.getByTestId('sale-pay').click();
  await page.getByLabel('Uang diterima').fill('200000');
  await page.getByTestId('pay-finish').click();
  for (const handledByNow of [false, true]) {
    await page.getByRole('dialog', { name: 'Transaksi tersimpan' }).getByText('Kembalian').waitFor();
    if (handledByNow) await page.getByTestId('sale-done').click();
    await page.reload();
    await signIn(page);
    await page.getByTestId('home-goods').click();
  }
  await page.getByText('Stok 8 pcs').waitFor();
  await page.getByRole('tab', { name: 'Keranjang (0)' }).waitFor();
});

test('a battery that dies during a payment leaves the whole sale or none of it, and the cashier sees which', async () => {
  let sold = 0;
  for (const millisecondsToLive of [0, 15, 40, null]) {
    await sellOil(1);
    // What the cashier has seen as saved is there, however long that took.
    if (millisecondsToLive === null) await page.getByTestId('sale-done').waitFor();
    else await new Promise((resolve) => setTimeout(resolve, millisecondsToLive));
    await phone.kill();

    await openAgain();
    await signIn(page);
    await page.getByTestId('home-products').click();
    const stock = await page.getByText(/^\d+ pcs$/).innerText();
    const left = Number.parseInt(stock, 10);
    expect(millisecondsToLive === null ? [9 - sold] : [10 - sold, 9 - sold]).toContain(left);
    const isSold = left < 10 - sold;
    sold = 10 - left;
    await page.goBack();

    await page.getByTestId('home-goods').click();
    if (isSold) await page.getByTestId('sale-done').click();
    else await page.getByRole('button', { name: 'Kosongkan' }).click();
    await page.getByRole('tab', { name: 'Keranjang (0)' }).waitFor();
    await page.goBack();

    await page.getByTestId('home-sales').click();
    await page.getByText(sold === 0 ? /^Belum ada transaksi/ : `${sold} transaksi`, { exact: true }).waitFor();
    await page.goBack();
    await page.getByTestId('home-shift').click();
    await cashInDrawer(sold === 0 ? 'Rp0' : `Rp${sold * 50}.000`).waitFor();
    await page.goBack();
  }
});
