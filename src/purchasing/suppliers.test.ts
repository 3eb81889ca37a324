import { beforeEach, expect, test } from 'vitest';
import { addGoods } from '../testing/test-products.ts';
import { addSupplier, delivery, supplierInput } from '../testing/test-purchases.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';

let store: TestStore;
beforeEach(() => {
  store = openWorkshop();
});

const codes = () =>
  store.database.selectAll<{ code: string }>('SELECT code FROM suppliers ORDER BY rowid').map(({ code }) => code);

test('a supplier without a code gets the next free one, and others keep theirs', async () => {
  const { call } = store;
  const first = addSupplier(store, { code: ' SUP003 ' });
  const second = addSupplier(store);
  addSupplier(store);
  expect(codes()).toEqual(['SUP003', 'SUP002', 'SUP004']);
  await call.purchasing.saveSupplier(
    supplierInput({ code: 'SUP003', name: 'Baru', email: ' a@b.co ', phone: ' ' }),
    first,
  );
  expect((await call.purchasing.loadSupplierDetail(first)).supplier).toMatchObject({
    code: 'SUP003',
    name: 'Baru',
    email: 'a@b.co',
    phone: null,
    version: 2,
  });
  await expect(call.purchasing.saveSupplier(supplierInput({ code: 'SUP003' }), second)).rejects.toMatchObject({
    code: 'CONFLICT',
    message: 'Kode supplier SUP003 sudah dipakai',
  });
  // Two phones have given it apart.
  store.database.execute("UPDATE suppliers SET code = 'SUP003'");
  await call.purchasing.saveSupplier(supplierInput({ code: 'SUP003', phone: '0812' }), second);
  await call.purchasing.saveSupplier(supplierInput(), second);
  expect(codes()).toEqual(['SUP003', 'SUP004', 'SUP003']);
  await call.purchasing.deleteSupplier(first);
});

test.each([
  [{ name: ' ' }, 'name: Nama supplier wajib diisi'],
  [{ email: '.a@b.co' }, 'email: Email tidak valid'],
  [{ email: 'a..b@c.co' }, 'email: Email tidak valid'],
  [{ email: 'a.@b.co' }, 'email: Email tidak valid'],
  [{ email: 'a@b.c' }, 'email: Email tidak valid'],
  [{ paymentTermDays: -1 }, 'paymentTermDays: Too small: expected number to be >=0'],
  [{ paymentTermDays: 366 }, 'paymentTermDays: Tempo bayar maksimal 365 hari'],
])('%o is refused', async (change, message) => {
  const saving = store.call.purchasing.saveSupplier(supplierInput(change), null);
  await expect(saving).rejects.toMatchObject({ code: 'VALIDATION', message });
});

test.each(['+62 812-3456', '08123456', 'pt maju'])('"%s" finds the supplier, however that was typed', async (query) => {
  addSupplier(store, { name: 'PT  Maju', phone: '0812 3456' });
  addSupplier(store, { name: 'Jaya', phone: '021 555' });
  const found = () => store.call.purchasing.searchSuppliers({ query });
  expect(await found()).toMatchObject([{ name: 'PT Maju' }]);
  // As earlier versions stored it.
  store.database.execute("UPDATE suppliers SET name = 'PT  Maju' WHERE name = 'PT Maju'");
  expect(await found()).toHaveLength(1);
});

test('a supplier with a past is switched off, another is deleted', async () => {
  const { call, database } = store;
  const [used, unused] = [addSupplier(store, { name: 'Maju' }), addSupplier(store, { name: 'Jaya' })];
  const goods = [{ variantId: addGoods(store, { name: 'Oli' }), unitCost: 5000 }];
  await call.purchasing.postGoodsReceipt(delivery(store, used, goods, { paymentType: 'CREDIT' }));
  expect(await call.purchasing.deleteSupplier(used)).toBe('DEACTIVATED');
  expect(await call.purchasing.deleteSupplier(unused)).toBe('DELETED');
  await expect(call.purchasing.deleteSupplier(unused)).rejects.toThrow('Supplier tidak ditemukan');

  const active = { includeInactive: false };
  expect(await call.purchasing.searchSuppliers(active)).toEqual([]);
  expect(await call.purchasing.searchSuppliers({ query: 'sup001' })).toMatchObject([
    { name: 'Maju', isActive: false, payableBalance: 5000 },
  ]);
  await call.purchasing.setSupplierActive(used, true);
  expect(await call.purchasing.searchSuppliers(active)).toHaveLength(1);

  const detail = await call.purchasing.loadSupplierDetail(used);
  expect(detail).toMatchObject({ isUsed: true, payableBalance: 5000, totalPurchases: 5000, mayManage: true });
  expect(detail.products).toMatchObject([{ label: 'Oli', lastPrice: 5000 }]);
  expect([detail.receipts.length, detail.openPayables?.length]).toEqual([1, 1]);
  workAs(store, addStaff(store, 'Gito', 'GUDANG'));
  expect(await call.purchasing.loadSupplierDetail(used)).toMatchObject({ openPayables: null, payableBalance: 5000 });
  database.execute("UPDATE module_flags SET enabled = 0 WHERE key = 'purchasing'");
  expect(await call.purchasing.loadSupplierDetail(used)).toMatchObject({ mayManage: false });
});
