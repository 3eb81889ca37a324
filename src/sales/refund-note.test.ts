import { expect, test, vi } from 'vitest';
import { manageOutlet } from '../core/location.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addGoods, unitId } from '../testing/test-products.ts';
import { sell, takeBack } from '../testing/test-sales.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, testPin } from '../testing/test-store.ts';

test('the note tells what came back, what was paid and who approved it', async () => {
  vi.setSystemTime(new Date(2026, 4, 9, 8, 5));
  const store = openWorkshop();
  const { call, database } = store;
  const box = { id: null, unitId: unitId(store, 'box'), factorMilli: 12_000, sellPrice: 60_000, barcode: null };
  const bolts = addGoods(store, { name: 'Baut', unitId: unitId(store, 'pcs'), sellPrice: 5_000, units: [box] });
  const uomId = String(database.selectOne('SELECT id FROM variant_units')?.id);
  const lines = [
    { key: 'a', variantId: bolts, qtyMilli: 1_000, uomId },
    { key: 'b', variantId: bolts, qtyMilli: 1_000, uomId },
  ];
  const payments = [{ method: 'CASH' as const, amount: 110_000 }];
  const sale = await sell(store, [], { lines, payments, customerId: addCustomer(store, 'Budi') });
  addStaff(store, 'Citra', 'SUPERVISOR');
  workAs(store, addStaff(store, 'Dewi', 'CASHIER'));
  const { refundId, number } = await call.sales.refundSale({
    saleId: sale.saleId,
    items: [
      { saleItemId: String(sale.itemIds[0]), qtyMilli: 6_000, restock: true },
      { saleItemId: String(sale.itemIds[1]), qtyMilli: 1_000, restock: false },
    ],
    method: 'STORE_CREDIT',
    reason: 'Ukuran salah',
    idempotencyKey: 'refund-1',
    supervisorCredentials: { username: 'citra', pin: testPin },
  });

  const note = await call.sales.loadRefundNote(refundId, { copy: true });
  expect(note).toMatchObject({ subject: `Nota retur ${number}`, print: null });
  expect(note.text).toBe(`Bengkel Maju
NOTA RETUR
*** SALINAN ***
--------------------------------
No: RFD-20260509-0001
Tanggal: 09/05/2026 08:05
Struk asal: INV-20260509-0001
Kasir: Dewi
Disetujui: Citra
Pelanggan: Budi
--------------------------------
Baut
0,5 box: Rp30.000
Baut
1: Rp5.000
  (tidak kembali ke stok)
--------------------------------
TOTAL RETUR: Rp35.000
Mengurangi piutang: Rp10.000
Dikembalikan (Saldo pelanggan): Rp25.000
Sisa saldo: Rp25.000
--------------------------------
Alasan: Ukuran salah

Pelanggan                  Kasir


(________)            (________)

Usahamu juga bisa pakai Kovani.
https://kovani.example/bengkel`);
});

test('a plain return in cash shows nothing that it does not have', async () => {
  const store = openWorkshop();
  const sale = await sell(store, [[addGoods(store, { name: 'Oli', sellPrice: 50_000 }), 1_000]]);
  const { refundId } = await takeBack(store, sale, { 0: 1_000 });
  const { text } = await store.call.sales.loadRefundNote(refundId);
  expect(text).toMatch(/TOTAL RETUR: Rp50\.000\nDikembalikan \(Tunai\): Rp50\.000\n-+\nAlasan/);
  expect(text).not.toMatch(/SALINAN|Disetujui/);
  await expect(store.call.sales.loadRefundNote('?')).rejects.toMatchObject({ message: 'Retur tidak ditemukan' });
});

test('the note sends customers to the outlet where they have bought', async () => {
  const store = openWorkshop();
  await store.call.store.saveBusinessProfile({ address: 'Jl. Utama 1' });
  manageOutlet(store.database, addOutlet(store, 'Timur', { address: 'Jl. Timur 2' }));
  const sale = await sell(store, [[addGoods(store, { sellPrice: 50_000 }), 1_000]]);
  const { refundId } = await takeBack(store, sale, { 0: 1_000 });
  expect((await store.call.sales.loadRefundNote(refundId)).text).toMatch(/^Bengkel Maju · Timur\nJl\. Timur 2\nNOTA/);
});
