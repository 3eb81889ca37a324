import { beforeEach, expect, test, vi } from 'vitest';
import { loadVariantUnits } from '../catalog/variant-units.ts';
import { currentLocationId, manageOutlet } from '../core/location.ts';
import { selectPeriodPreset } from '../core/periods.ts';
import { addGoods, unitId } from '../testing/test-products.ts';
import { addSupplier, delivery } from '../testing/test-purchases.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import type { GoodsReceiptSearch } from './goods-receipt-list.ts';
import { receivedItemDetails } from './received-item-text.ts';

let store: TestStore;
let oil: string;

beforeEach(() => {
  store = openWorkshop();
  const units = [{ id: null, unitId: unitId(store, 'box'), factorMilli: 12_000, barcode: null, sellPrice: null }];
  oil = addGoods(store, { name: 'Oli', unitId: unitId(store, 'l'), units });
});

test('the deliveries of a period are listed and added up, to each user those of the own outlets', async () => {
  const { call, database } = store;
  const main = currentLocationId(database);
  const [maju, jaya] = [addSupplier(store, { name: 'Maju' }), addSupplier(store, { name: 'Jaya' })];
  const receive = async (time: string, supplierId: string, unitCost: number, supplierInvoiceNo = '') => {
    vi.setSystemTime(time);
    return call.purchasing.postGoodsReceipt(
      delivery(store, supplierId, [{ variantId: oil, unitCost }], { supplierInvoiceNo }),
    );
  };
  await receive('2026-02-28T16:59:59Z', maju, 1);
  await receive('2026-02-28T17:00:00Z', maju, 20, 'F-77');
  await receive('2026-03-02T03:00:00Z', jaya, 300);
  manageOutlet(database, addOutlet(store, 'Timur'));
  const { receiptId } = await receive('2026-03-03T03:00:00Z', jaya, 4000);
  manageOutlet(database, main);

  const wanted = { period: selectPeriodPreset('month'), search: '', supplierId: null, limit: 2 };
  const list = (change: Partial<GoodsReceiptSearch> = {}) =>
    call.purchasing.listGoodsReceipts({ ...wanted, ...change });
  expect(await list()).toMatchObject({ receipts: [{ total: 4000 }, { total: 300 }], count: 3, total: 4320 });
  expect(await list({ supplierId: maju })).toMatchObject({ count: 1, total: 20 });
  expect(await list({ search: 'f-77' })).toMatchObject({ count: 1, total: 20 });
  workAs(store, addStaff(store, 'Gito', 'GUDANG', { location_ids_json: JSON.stringify([main]) }));
  expect(await list()).toMatchObject({ count: 2, total: 320, mayAdd: true });
  await expect(call.purchasing.loadGoodsReceiptDetail(receiptId)).rejects.toMatchObject({
    code: 'OTHER_OUTLET',
    message: 'Dokumen ini milik cabang Timur — di luar akses Anda',
  });
});

test('a delivery tells what came, in what, and what it cost in the end', async () => {
  const { call } = store;
  const box = String(loadVariantUnits(store.context, oil)[0]?.id);
  const goods = [
    { variantId: oil, uomId: box, qtyMilli: 2000, damagedQtyMilli: 500, unitCost: 100_000 },
    { variantId: addGoods(store, { name: 'Busi' }), unitCost: 50_000 },
  ];
  const credit = { paymentType: 'CREDIT', extraCost: 2000 } as const;
  const { receiptId } = await call.purchasing.postGoodsReceipt(delivery(store, addSupplier(store), goods, credit));
  const detail = await call.purchasing.loadGoodsReceiptDetail(receiptId);
  expect(detail).toMatchObject({
    receipt: { supplierName: 'PT Maju', userName: 'Ani', accountName: null, subtotal: 200_000, total: 202_000 },
    payable: { amount: 202_000, status: 'OPEN' },
    mayOpenPayable: true,
  });
  // 8333 a litre is what is stored of Rp100.000 for 12.
  expect(detail.items.map(receivedItemDetails)).toEqual([
    '2 box (24 l) · Rp99.996/box · Rp8.333/l · rusak 0,5 box (6 l) (tidak masuk stok) · modal akhir Rp8.417/l',
    '1 · Rp50.000/satuan · modal akhir Rp50.500/satuan',
  ]);
  await expect(call.purchasing.loadGoodsReceiptDetail('gone')).rejects.toThrow('Penerimaan barang tidak ditemukan');
});
