import { expect, test } from 'vitest';
import { beginWithNewShop, page, phone } from './support/new-shop.ts';
import { addGoods, addStaff, handOver, scan } from './support/steps.ts';

beginWithNewShop();

/** The first photo is so large that it isn't saved before the second comes from the camera. */
async function takeTwoPhotos(): Promise<void> {
  await page.getByTestId('order-photo-add').waitFor();
  await page.evaluate(() => {
    const read = window.createImageBitmap.bind(window);
    const waiting: (() => void)[] = [];
    window.createImageBitmap = ((file: Blob) =>
      new Promise((resolve) => {
        waiting.push(() => resolve(read(file)));
        if (waiting.length === 2) for (const goOn of waiting) goOn();
      })) as typeof window.createImageBitmap;
  });
  for (const picture of ['public/icon-512.png', 'public/icon-192.png']) {
    const camera = page.waitForEvent('filechooser');
    await page.getByTestId('order-photo-add').click();
    await (await camera).setFiles(picture);
  }
  await page.getByText('Foto kondisi (2)').waitFor();
}

const openOrder = async () => {
  await page.getByTestId('home-orders').click();
  await page.getByText('B 1234 XYZ').click();
  await page.getByText('Riwayat', { exact: true }).waitFor();
};

test('a mechanic finds more than the customer came for, the work goes over the board, and he is paid his share of it', async () => {
  await page.getByTestId('home-settings').click();
  await page.getByTestId('settings-staff').click();
  await addStaff(page, 'Dedi', 'PETUGAS');
  await page.goBack();
  await page.getByTestId('settings-workshop').click();
  await page.getByTestId('opt-stamp').click();
  await page.getByTestId('stamp-every').fill('1');
  await page.getByTestId('stamp-save').click();
  await page.getByText('Servis ke-2 gratis').waitFor();
  await page.goBack();
  await page.goBack();
  await page.getByText('Kendaraan masuk').click();
  await page.getByTestId('plate-field').fill('B 1234 XYZ');
  await page.getByTestId('entry-km').fill('12000');
  await page.getByTestId('entry-complaint').fill('Rem bunyi');
  await page.getByTestId('entry-save').click();
  await page.getByTestId('done-open').click();
  await takeTwoPhotos();

  // A new workshop has its first services.
  await page.getByTestId('wo-add-line').click();
  await page.getByTestId('add-service-Servis rem').click();
  await page.getByTestId('wo-line-Servis rem - Motor').click();
  await page.getByTestId('line-mechanic').click();
  await page.getByText('Dedi · Mekanik').click();
  await page.getByText('Mekanik: Dedi').waitFor();
  await page.goBack();

  await handOver(page, 'Dedi', '5678');
  await page.getByText('Rem bunyi').click();
  expect(await page.getByText('Rp35.000').count()).toBe(0);
  await page.getByTestId('wo-finding').click();
  await page.getByTestId('finding-text').fill('Kampas habis');
  await page.getByTestId('finding-save').click();
  await page.getByText('Perlu harga').waitFor();
  await page.goBack();
  await page.getByText('1 temuan perlu harga').waitFor();

  await handOver(page, 'Ani', '1234');
  await openOrder();
  expect(await page.getByTestId('wo-approve-store').isEnabled()).toBe(false);
  await page.getByTestId('wo-line-Kampas habis').click();
  await page.getByTestId('line-edit').click();
  await page.getByTestId('free-kind-SERVICE').click();
  await page.getByTestId('free-price').fill('65000');
  await page.getByTestId('free-ok').click();
  await page.getByTestId('wo-total').getByText('Rp100.000').waitFor();
  await page.getByTestId('wo-approve-store').click();
  await page.getByText('Estimasi disetujui di tempat').waitFor();
  await page.goBack();
  await page.goBack();

  await handOver(page, 'Dedi', '5678');
  await page.getByRole('button', { name: 'Mulai kerjakan' }).click();
  await page.getByRole('tab', { name: 'Dikerjakan (1)' }).click();
  await page.getByRole('button', { name: 'Selesai, siap diambil' }).click();
  await page.getByText('Pelanggan tidak punya nomor HP.').waitFor();
  await page.getByRole('button', { name: 'Nanti' }).click();
  await page.getByRole('tab', { name: 'Dikerjakan (0)' }).waitFor();

  await handOver(page, 'Ani', '1234');
  await page.getByTestId('home-ready').getByText('1').click();
  await page.getByText('B 1234 XYZ').click();
  await page.getByTestId('order-pickup').click();
  // Who gives a name to pay later, and then has the money after all.
  await page.getByTestId('pickup-name').click();
  await page.getByText('Tambah pelanggan baru').click();
  await page.getByTestId('new-customer-name').fill('Joko');
  await page.getByRole('button', { name: 'Simpan' }).click();
  await page.getByText('Piutang Joko').waitFor();
  await page.getByRole('button', { name: 'Uang pas' }).click();
  await page.getByTestId('pay-finish').click();
  await page.getByTestId('sale-done').click();
  await page.goBack();
  await page.goBack();

  await page.getByTestId('home-commissions').click();
  await page.getByRole('tab', { name: 'Aturan' }).click();
  await page.getByTestId('commission-rule-add').click();
  await page.getByTestId('commission-rule-value').fill('10');
  await page.getByTestId('commission-rule-save').click();
  await page.getByText('10% dari nilai layanan (setelah diskon)').waitFor();
  await page.getByRole('tab', { name: 'Laporan' }).click();
  await page.getByTestId('commission-Dedi').getByText('Rp10.000').click();
  await page.getByTestId('commission-pay').click();
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await page.getByTestId('payout-save').click();
  await page.getByText(/^Slip komisi KMS-\S+ disalin/).waitFor();
  const slip = await page.evaluate(() => navigator.clipboard.readText());
  expect(slip).toMatch(/Mekanik: Dedi\n/);
  expect(slip).toMatch(/Rp35\.000 x 10%: Rp3\.500\n/);
  expect(slip).toMatch(/Rp65\.000 x 10%: Rp6\.500\n/);
  expect(slip).toMatch(/DIBAYAR: Rp10\.000\n/);
  await page.goBack();
  await page.getByTestId('commission-Dedi').getByText('Sudah dibayar').waitFor();
  await page.goBack();
  await page.getByTestId('home-report').click();
  await page.getByTestId('report-mech-Dedi').getByText('Rp10.000').waitFor();
  await page.goBack();

  // The regular comes again, and nobody has looked at the card.
  await page.getByTestId('home-entry').click();
  await page.getByTestId('plate-field').fill('B 1234 XYZ');
  await page.getByTestId('entry-km').fill('14000');
  await page.getByText('Rusak lagi? Ketuk untuk klaim garansi').click();
  expect(await page.getByLabel('KM sekarang').inputValue()).toBe('14000');
  await page.goBack();
  await page.getByTestId('complaint-Rem').click();
  await page.getByTestId('entry-add-line').click();
  await page.getByTestId('add-service-Servis rem').click();
  await page.getByTestId('entry-save').click();
  await page.getByRole('heading', { name: 'Kartu cap penuh. Servis kali ini gratis?' }).waitFor();
  await page.getByRole('button', { name: 'Ya, gratis' }).click();
  await page.getByText('Estimasi Rp0').waitFor();
  expect(phone.problems).toEqual([]);
});

test('the customer decides line by line, a part is ordered and comes, and the vehicle is ready', async () => {
  const tap = (id: string) => page.getByTestId(id).click();
  await addGoods(page, { name: 'Kampas rem', price: '80000', stock: '0', barcode: '8992222222222' });
  await tap('home-suppliers');
  await tap('supplier-add');
  await page.getByTestId('sup-name').fill('Jaya Motor');
  await tap('sup-save');
  await page.getByRole('heading', { name: 'Jaya Motor' }).waitFor();
  await page.goBack();
  await page.goBack();
  await tap('home-entry');
  await page.getByTestId('plate-field').fill('B 1234 XYZ');
  await page.getByTestId('entry-km').fill('12000');
  await tap('complaint-Rem');
  await page.getByTestId('owner-name').fill('Siti');
  await tap('entry-save');
  await tap('done-open');
  await tap('wo-add-line');
  await tap('add-service-Servis rem');
  await page.getByTestId('wo-line-Servis rem - Motor').waitFor();
  await tap('wo-add-line');
  await tap('add-search');
  await scan(page, '8992222222222');
  await tap('qty-ok');
  await page.getByTestId('wo-line-Kampas rem').waitFor();
  await tap('wo-line-Servis rem - Motor');
  await tap('line-decline');
  await page.getByText('Ditolak · di tempat').waitFor();
  await tap('wo-approve-phone');
  await page.getByText('Disetujui · telepon').waitFor();

  await tap('wo-line-Kampas rem');
  await tap('line-order-part');
  await page.getByTestId('order-part-supplier').selectOption({ label: 'Jaya Motor' });
  await tap('order-part-save');
  await page.getByRole('button', { name: 'Kirim WA' }).click();
  await page.getByText('- Kampas rem × 1 (untuk WO-').waitFor();
  await page.getByRole('button', { name: 'Tutup' }).click();
  await tap('order-start');
  await page.getByText('Order menunggu part').waitFor();

  await tap('order-inspection');
  await tap('grade-tires-URGENT');
  await page.getByText('Hasil: 1 segera').waitFor();
  await tap('inspection-to-estimate');
  await page.getByText('1 usulan ditambahkan ke estimasi — kasir memberi harga').waitFor();
  await page.goBack();
  await page.getByText('Ban depan & belakang (segera)').click();
  await tap('line-remove');

  await tap('wo-line-Kampas rem');
  await tap('line-part-arrived');
  await page.getByText('Pelanggan tidak punya nomor HP — kabari langsung.').waitFor();
  await page.getByRole('button', { name: 'Nanti' }).click();
  await tap('order-ready');
  await page.getByTestId('next-advice').fill('Ganti ban');
  await tap('next-save');
  await page.getByRole('button', { name: 'Nanti' }).click();
  await page.getByText('Saran mekanik: Ganti ban').waitFor();
  await page.getByTestId('order-rework').waitFor();

  // She says on the phone that she wants new brakes after all.
  await tap('wo-line-Servis rem - Motor');
  await tap('line-approve');
  await tap('new-work-to-do');
  await page.getByTestId('decision-reason').fill('Berubah pikiran');
  await tap('decision-change-save');
  await page.getByText('Belum dikerjakan: Servis rem - Motor').waitFor();
  await page.getByTestId('order-ready').waitFor();

  // What is picked for a finding that names two things takes its place, and the second one is billed, too.
  await tap('wo-finding');
  await page.getByTestId('finding-text').fill('Ganti oli dan kampas');
  await tap('finding-save');
  await tap('wo-line-Ganti oli dan kampas');
  await tap('line-edit');
  await tap('finding-pick');
  await tap('add-service-Ganti oli (jasa)');
  await page.getByText("Temuan mekanik: 'Ganti oli dan kampas'").waitFor();
  await tap('finding-more');
  await tap('add-part-Kampas rem');
  await tap('qty-ok');
  await tap('finding-all');
  await page.getByTestId('wo-total').getByText('Rp205.000').waitFor();

  // She has answered before, and hears of this before it is ready, wherever somebody says so.
  await tap('order-ready');
  await page.getByTestId('late-work').getByText('Ganti oli (jasa) - Motor').waitFor();
  await page.getByRole('button', { name: 'Belum, tanya dulu' }).click();
  // Nor does the vehicle wait for an answer to what nobody has done.
  await tap('order-ready');
  await page.getByRole('button', { name: 'Tidak dikerjakan' }).click();
  await tap('next-save');
  await page.getByRole('button', { name: 'Nanti' }).click();
  await page.getByText('Masih ada 2 item yang menunggu keputusan pelanggan').waitFor();
  await tap('order-rework');
  await page.getByRole('button', { name: 'Mengerti' }).click();
  await page.goBack();
  await tap('home-approval');
  await tap('board-next-B 1234 XYZ');
  await tap('late-work-agreed');
  await page.getByRole('button', { name: 'Nanti' }).click();
  await page.getByRole('tab', { name: 'Dikerjakan (0)' }).waitFor();
  expect(phone.problems).toEqual([]);
});
