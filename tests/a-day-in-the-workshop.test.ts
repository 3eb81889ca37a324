import type { Page } from 'playwright-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createRoutes } from '../server/routes.ts';
import { readSettings } from '../server/settings.ts';
import { database } from '../server/testing/test-database.ts';
import { Phone } from './support/phone.ts';
import { addGoods, fillSetupWizard } from './support/steps.ts';

const server = createRoutes({ database, settings: readSettings({ SECRET_KEY: 'k' }) });
let phone: Phone;
let page: Page;

beforeEach(async () => {
  phone = new Phone();
  phone.seeksBarriers = true;
  await phone.connect(server);
  page = await phone.open();
  await fillSetupWizard(page);
  await openSync();
  await page.getByRole('button', { name: 'Cadangkan ke server' }).click();
  await page.getByRole('button', { name: 'Aktifkan' }).click();
  await page.getByText('0 perubahan', { exact: true }).waitFor();
  await page.goBack();
  await page.goBack();
});

afterEach(async () => {
  await phone.discard();
});

const tap = (id: string) => page.getByTestId(id).click();
const fill = (id: string, text: string) => page.getByTestId(id).fill(text);
const seeText = (text: string | RegExp) => page.getByText(text).filter({ visible: true }).first().waitFor();

async function openSync(): Promise<void> {
  await tap('home-settings');
  await tap('settings-sync');
}

/** On the page of the server that the link in a message leads to. */
async function customerAgrees(): Promise<void> {
  await page.context().route('https://wa.me/**', (route) => route.fulfill({ body: 'WhatsApp' }));
  const chat = page.waitForEvent('popup');
  await tap('wo-send-wa');
  await (await chat).close();
  const link = new URL(await page.getByTestId('track-link-url').innerText());
  const customer = await page.context().newPage();
  await customer.goto(new URL(link.pathname, page.url()).href);
  await customer.getByLabel('4 angka terakhir nomor HP Anda').fill('7890');
  await customer.getByRole('button', { name: 'Setujui yang dicentang' }).click();
  await customer.getByText('Terima kasih, jawaban Anda sudah kami terima.').waitFor();
  await customer.close();
  // The phone hears of it with its next exchange.
  await page.getByRole('button', { name: 'Buka' }).waitFor();
}

/** A part that was ordered for somebody comes in, and is paid later. */
async function receivePart(name: string, cost: string): Promise<void> {
  await tap('home-receipts');
  await tap('receipt-add');
  await tap('gr-supplier');
  await fill('supplier-search', 'Jaya Motor');
  await tap('supplier-add');
  await tap('sup-save');
  await tap('gr-add-item');
  await page.getByText(name).click();
  await fill('gl-qty', '1');
  await fill('gl-cost', cost);
  await tap('gl-ok');
  await tap('gr-pay-CREDIT');
  await page.getByRole('button', { name: /^Simpan · / }).click();
  await tap('parts-arrived-ok');
  await page.goBack();
  await page.goBack();
}

/** The work is done, and the customer hears of it later. */
async function finishWork(): Promise<void> {
  await tap('order-ready');
  await page.getByRole('button', { name: 'Nanti' }).click();
}

test('a day in the workshop ends with every rupiah and every part accounted for', async () => {
  await addGoods(page, { name: 'Kampas rem', price: '80000', stock: '5' });
  await addGoods(page, { name: 'Piringan', price: '120000', stock: '0' });

  await tap('home-entry');
  await fill('plate-field', 'B 1234 XYZ');
  await fill('entry-km', '12000');
  await tap('complaint-Rem');
  await fill('owner-name', 'Siti');
  await fill('owner-phone', '0812 3456 7890');
  await fill('entry-dp', '30000');
  await tap('entry-save');
  await page.getByTestId('track-link-url').waitFor();
  await tap('done-open');
  for (const line of ['service-Servis rem', 'part-Kampas rem', 'part-Piringan']) {
    await tap('wo-add-line');
    await tap(`add-${line}`);
    if (line.startsWith('part')) await tap('qty-ok');
  }
  await tap('order-inspection');
  await tap('grade-tires-URGENT');
  await seeText('Hasil: 1 segera');
  await tap('inspection-to-estimate');
  await seeText('1 usulan ditambahkan ke estimasi — kasir memberi harga');
  await page.goBack();
  await page.getByText('Ban depan & belakang (segera)').click();
  await tap('line-edit');
  await tap('free-kind-PART');
  await fill('free-price', '25000');
  await tap('free-ok');
  await tap('wo-line-Piringan');
  await tap('line-order-part');
  await tap('order-part-save');
  await customerAgrees();
  await tap('order-start');
  await seeText('Order menunggu part');
  await page.goBack();

  await receivePart('Piringan', '70000');
  await tap('home-orders');
  await page.getByText('B 1234 XYZ', { exact: true }).click();
  await tap('order-ready');
  await tap('next-save');
  await page.getByRole('button', { name: 'Nanti' }).click();

  // 35.000 + 80.000 + 120.000 + 25.000, of which 30.000 were paid beforehand.
  await tap('order-pickup');
  await seeText('Rp230.000');
  await fill('pickup-amount-0', '100000');
  await page.getByTestId('pickup-method-0').selectOption({ label: 'Transfer' });
  await tap('pickup-tender-add');
  await fill('pickup-amount-1', '150000');
  await seeText('Kembalian');
  await tap('pay-finish');
  await seeText('Rp20.000');
  await tap('sale-done');

  // The cashier has taken the wrong order: the customer pays anew, and a part of it later.
  await page.getByText(/^Dibayar: INV/).click();
  await page.getByRole('button', { name: 'Batalkan' }).click();
  await page.getByLabel('Alasan pembatalan').fill('Salah order');
  await page.getByRole('button', { name: 'Batalkan transaksi' }).click();
  const voided = page.getByRole('dialog', { name: 'Transaksi dibatalkan' });
  for (const amount of ['Rp130.000', 'Rp100.000', 'Rp30.000']) await voided.getByText(amount).waitFor();
  await voided.getByText(/^Order .* jadi belum dibayar: tagih lewat order itu\.$/).waitFor();
  await voided.getByRole('button', { name: 'Selesai' }).click();
  await page.goBack();
  await tap('order-pickup');
  await fill('pickup-amount-0', '200000');
  await page.getByText('Sisa jadi piutang (bayar nanti)').click();
  await tap('pay-finish');
  await seeText('Sisa (piutang)');
  await tap('sale-done');
  await seeText(/^Dibayar: INV\S+ \(belum lunas\)$/);

  await tap('order-claim');
  await page.getByRole('checkbox', { name: 'Servis rem - Motor' }).click();
  await fill('claim-problem', 'Masih bunyi');
  await tap('claim-save');
  await seeText(/^Klaim garansi WRN-\S+ dibuat — gratis untuk pelanggan$/);
  await tap('order-start');
  await finishWork();
  await tap('order-pickup');
  await seeText('LUNAS');
  await tap('pay-finish');
  await tap('sale-done');
  for (let screen = 0; screen < 3; screen++) await page.goBack();

  // 30.000 beforehand and 200.000 at the pickup that stands.
  await page.getByRole('button', { name: 'Uang di laci Rp230.000' }).waitFor();
  await tap('home-payables');
  await seeText('Rp70.000');
  await page.goBack();
  await tap('home-receivables');
  await page.getByTestId('receivables-summary').getByText('Rp30.000').waitFor();
  await page.goBack();
  await tap('home-products');
  await page.getByText('4 pcs').waitFor();
  await page.getByText('0 pcs').waitFor();
  expect(phone.problems).toEqual([]);
});
