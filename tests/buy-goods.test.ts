import { beforeEach, expect, test } from 'vitest';
import { beginWithNewShop, page, phone } from './support/new-shop.ts';
import { addGoods, scan, signIn } from './support/steps.ts';

beginWithNewShop();

beforeEach(async () => {
  await addGoods(page, { name: 'Oli mesin', price: '65000', stock: '2' });
});

/** The phone throws the page away, and its user comes back to the form. */
async function losePage(): Promise<void> {
  await page.reload();
  await signIn(page);
  await page.getByTestId('home-receipts').click();
  await page.getByTestId('receipt-add').click();
}

test('a delivery survives a lost page, and is paid in two parts', async () => {
  await page.getByTestId('home-receipts').click();
  await page.getByTestId('receipt-add').click();
  await page.getByTestId('gr-supplier').click();
  await page.getByTestId('supplier-search').fill('Jaya Motor');
  await page.getByTestId('supplier-add').click();
  await page.getByTestId('sup-tempo').fill('14');
  await page.getByTestId('sup-save').click();
  await page.getByTestId('gr-add-item').click();
  await page.getByText('Oli mesin').click();
  await page.getByTestId('gl-qty').fill('10');
  await page.getByTestId('gl-qty').press('Tab');
  await page.keyboard.type('40000');
  await page.getByTestId('gl-damaged').fill('1');
  await page.getByTestId('gl-ok').click();
  await page.getByTestId('gr-extra').fill('9000');
  await page.getByText('modal akhir Rp41.000/pcs').waitFor();

  await losePage();
  await page.getByTestId('gr-supplier').getByText('Jaya Motor').waitFor();
  // Who gives a term is owed the money, unless somebody says otherwise.
  await page.getByTestId('gr-paid-now-switch').click();
  await page.getByTestId('gr-paid-now').fill('100000');
  await page.getByRole('button', { name: 'Simpan · Rp369.000' }).click();
  await page.getByTestId('gr-result-remaining').getByText('Rp269.000').waitFor();
  // The form that comes back shows what became of it.
  await losePage();
  await page.getByTestId('receipt-payable').click();
  await page.getByTestId('payable-pay').click();
  await page.getByTestId('payable-pay-save').click();
  await page.getByText('Utang lunas').waitFor();
  await page.getByTestId('payable-remaining').getByText('Lunas').waitFor();
  for (let screen = 0; screen < 2; screen++) await page.goBack();

  const supplier = page.getByTestId('receipts-supplier');
  await supplier.click();
  await page.getByRole('dialog').getByText('Jaya Motor').click();
  await supplier.getByText('Jaya Motor').waitFor();
  // A tablet is turned: the list goes on showing what it is narrowed down to.
  await page.setViewportSize({ width: 1280, height: 800 });
  await page.getByText('Pilih barang masuk di kiri').waitFor();
  expect(await supplier.innerText()).toBe('Jaya Motor');
  await page.goBack();

  await page.getByTestId('home-products').click();
  await page.getByText('11 pcs').waitFor();
  expect(phone.problems).toEqual([]);
});

test('a scanner that types brings goods onto a delivery, and leaves its figures alone', async () => {
  await addGoods(page, { name: 'Busi', price: '15000', stock: '9', barcode: '8992222222222' });
  await page.getByTestId('home-receipts').click();
  await page.getByTestId('receipt-add').click();
  await page.getByTestId('gr-extra').fill('9000');
  await scan(page, '8992222222222');
  await page.getByTestId('gr-line-0').getByText('Busi').waitFor();
  expect(await page.getByTestId('gr-extra').inputValue()).toBe('9.000');
});

test('how somebody has said that a delivery is paid stays, whoever turns out to bring it', async () => {
  await page.getByTestId('home-receipts').click();
  await page.getByTestId('receipt-add').click();
  await page.getByTestId('gr-pay-CASH').click();
  await page.getByTestId('gr-supplier').click();
  await page.getByTestId('supplier-add').click();
  await page.getByTestId('sup-name').fill('Jaya Motor');
  await page.getByTestId('sup-tempo').fill('14');
  await page.getByTestId('sup-save').click();
  await page.getByText('tempo 14 hari').waitFor();
  expect(await page.getByTestId('gr-pay-CASH').getAttribute('aria-pressed')).toBe('true');
});

async function beginDeliveryOf(supplier: string): Promise<void> {
  await page.getByTestId('home-suppliers').click();
  await page.getByTestId('supplier-add').click();
  await page.getByTestId('sup-name').fill(supplier);
  await page.getByTestId('sup-save').click();
  await page.getByTestId('supplier-new-receipt').click();
}

test('a delivery that was begun at its supplier comes back with them, and not at another one', async () => {
  await beginDeliveryOf('Jaya Motor');
  await page.getByTestId('gr-add-item').click();
  await page.getByText('Oli mesin').click();
  await page.getByTestId('gl-ok').click();
  await page.getByTestId('gr-line-0').waitFor();

  await losePage();
  await page.getByTestId('gr-line-0').waitFor();
  await page.getByTestId('gr-supplier').getByText('Jaya Motor').waitFor();

  await page.reload();
  await signIn(page);
  await beginDeliveryOf('Sinar');
  await page.getByRole('dialog').getByText('Jaya Motor').waitFor();
  await page.getByTestId('draft-new').click();
  await page.getByTestId('gr-supplier').getByText('Sinar').waitFor();
  expect(await page.getByTestId('gr-line-0').count()).toBe(0);
});

test('a bill that was entered before is asked about, together with a price that has a zero too many', async () => {
  await beginDeliveryOf('Jaya Motor');
  const fillIn = async (cost: string) => {
    await page.getByTestId('gr-add-item').click();
    await page.getByTestId(/^gp-item-/).click();
    await page.getByTestId('gl-cost').fill(cost);
    await page.getByTestId('gl-ok').click();
    await page.getByTestId('gr-invoice').fill('F-100');
    await page.getByTestId('gr-save').click();
  };
  await fillIn('40000');
  await page.getByTestId('gr-result-done').click();
  await page.getByTestId('supplier-new-receipt').click();
  await fillIn('400000');
  const question = page.getByRole('dialog');
  await question.getByText('Nota F-100 dari Jaya Motor sudah dicatat').waitFor();
  await question.getByText('Oli mesin: Rp400.000 per pcs, biasanya Rp40.000').waitFor();
  await question.getByRole('button', { name: 'Periksa lagi' }).click();
  await page.getByTestId('gr-save').click();
  // A bill may be delivered in parts.
  await page.getByTestId('gr-sure').click();
  await page.getByTestId('gr-result-done').waitFor();
  expect(phone.problems).toEqual([]);
});

test('what a supplier got by "Kas keluar" is asked about, and takes no more out of the drawer', async () => {
  await page.getByTestId('home-shift').click();
  for (const [way, amount] of [
    ['Kas masuk', '100000'],
    ['Kas keluar', '40000'],
    ['Kas keluar', '15000'],
    ['Kas keluar', '25000'],
  ] as const) {
    await page.getByRole('button', { name: way }).click();
    await page.getByLabel('Nominal').fill(amount);
    await page.getByLabel('Keterangan').fill('Oli');
    await page.getByRole('dialog').getByRole('button', { name: 'Simpan' }).click();
    await page.getByRole('dialog').waitFor({ state: 'detached' });
  }
  await page.goBack();
  await beginDeliveryOf('Jaya Motor');
  await page.getByTestId('gr-add-item').click();
  await page.getByTestId(/^gp-item-/).click();
  await page.getByTestId('gl-cost').fill('40000');
  await page.getByTestId('gl-ok').click();
  await page.getByRole('button', { name: 'Simpan · Rp40.000 · lunas dari Laci Kasir' }).click();
  await page.getByText(/^Sudah dicatat sebagai Kas keluar Rp40\.000 \(Ani, \d\d:\d\d: Oli\)\?$/).waitFor();
  await page.getByTestId('gr-paid-before').click();
  await page.getByTestId('gr-result-done').click();

  // The next one is paid in two parts.
  await page.getByTestId('supplier-new-receipt').click();
  await page.getByTestId('gr-add-item').click();
  await page.getByTestId(/^gp-item-/).click();
  await page.getByTestId('gl-ok').click();
  await page.getByTestId('gr-pay-CREDIT').click();
  await page.getByTestId('gr-paid-now-switch').click();
  await page.getByTestId('gr-paid-now').fill('15000');
  await page.getByTestId('gr-save').click();
  await page.getByTestId('gr-paid-before').click();
  await page.getByRole('button', { name: 'Lihat rincian' }).click();
  await page.getByTestId('receipt-payable').click();
  await page.getByTestId('payable-pay').click();
  await page.getByTestId('payable-pay-save').click();
  await page.getByTestId('gr-paid-before').click();
  await page.getByText('Utang lunas').waitFor();
  for (let screen = 0; screen < 4; screen++) await page.goBack();
  await page.getByTestId('home-shift').click();
  await page.getByText('Rp20.000', { exact: true }).last().waitFor();
  expect(phone.problems).toEqual([]);
});

test('a part that comes for the first time is added from its delivery, and counted once', async () => {
  await beginDeliveryOf('Jaya Motor');
  await page.getByTestId('gr-add-item').click();
  // A barcode that nobody knows yet is no name.
  await scan(page, '8991102380607');
  await page.getByRole('button', { name: 'Part baru' }).click();
  expect(await page.getByTestId('new-part-name').inputValue()).toBe('');
  await page.getByRole('button', { name: 'Batal' }).click();
  await page.getByTestId('gp-search').fill('Kampas rem');
  await page.getByRole('button', { name: 'Part baru' }).click();
  await page.getByTestId('new-part-price').fill('45000');
  await page.getByTestId('new-part-save').click();
  await page.getByTestId('gl-qty').fill('6');
  await page.getByTestId('gl-ok').click();
  await page.getByTestId('gr-save').click();
  await page.getByText('Harga beli belum diisi: Kampas rem').waitFor();
  await page.getByTestId('gr-sure').click();
  await page.getByTestId('gr-result-done').click();
  await page.goBack();
  await page.goBack();
  await page.getByTestId('home-products').click();
  await page.getByText('6 pcs', { exact: true }).waitFor();
  expect(phone.problems).toEqual([]);
});
