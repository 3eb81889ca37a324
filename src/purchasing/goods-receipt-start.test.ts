import { beforeEach, expect, test } from 'vitest';
import { loadVariantUnits } from '../catalog/variant-units.ts';
import { insertRow, updateWhere } from '../core/database/rows.ts';
import { manageOutlet } from '../core/location.ts';
import { addGoods, addService, unitId } from '../testing/test-products.ts';
import { addSupplier } from '../testing/test-purchases.ts';
import { addOutlet } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { withUsualCosts } from './goods-receipt-line.ts';

let store: TestStore;
let oil: string;
let box: string;
let supplier: string;

beforeEach(() => {
  store = openWorkshop();
  const units = [{ id: null, unitId: unitId(store, 'box'), factorMilli: 1500, barcode: '899', sellPrice: null }];
  oil = addGoods(store, { name: 'Oli', unitId: unitId(store, 'l'), costPrice: 333, units });
  box = String(loadVariantUnits(store.context, oil)[0]?.id);
  supplier = addSupplier(store, { name: 'Maju', paymentTermDays: 30 });
  insertRow(store.database, 'supplier_products', {
    supplier_id: supplier,
    variant_id: oil,
    last_price: 2500,
    updated_at: '2026-01-01',
  });
});

const start = (supplierId: string | null = null) =>
  store.call.purchasing.startGoodsReceiptForm(supplierId, [{ variantId: oil, qtyMilli: 3000 }]);

test('starts with the goods that were asked for, at what the supplier charged last', async () => {
  const service = addService(store, 'Servis', 50_000);
  const wanted = [service, oil].map((variantId) => ({ variantId, qtyMilli: 3000 }));
  const { form } = await store.call.purchasing.startGoodsReceiptForm(supplier, wanted);
  expect(form).toMatchObject({
    taxRate: '11',
    paymentType: 'CREDIT',
    supplier: { code: 'SUP001', name: 'Maju', paymentTermDays: 30 },
  });
  expect(form.lines).toEqual([
    {
      variantId: oil,
      label: 'Oli',
      trackLot: false,
      lotNumber: '',
      lotExpiry: null,
      baseUnitCode: 'l',
      purchaseUnits: [{ id: box, code: 'box', factorMilli: 1500 }],
      unitId: null,
      qtyMilli: 3000,
      damagedQtyMilli: 0,
      unitCost: 2500,
      costSetByHand: false,
      usualCost: 2500,
    },
  ]);
});

test('a supplier who is no longer active is dropped, with the term', async () => {
  updateWhere(store.database, 'suppliers', { active: false }, 'id = ?', [supplier]);
  expect((await start(supplier)).form).toMatchObject({
    supplier: null,
    paymentType: 'CASH',
    lines: [{ unitCost: 333 }],
  });
});

test('where nobody can pay a debt later, a delivery begins as paid, whoever brings it', async () => {
  store.database.execute("UPDATE module_flags SET enabled = 0 WHERE key = 'finance'");
  expect((await start(supplier)).form.paymentType).toBe('CASH');
  expect((await store.call.purchasing.chooseReceiptSupplier(supplier, [])).usualPayment).toBe('CASH');
});

test('costs follow the supplier and the unit, except where somebody typed one', async () => {
  const { call } = store;
  // A carton's own code brings cartons.
  const inBoxes = await call.purchasing.scanReceiptGoods(null, ' 899 ');
  const inLitres = await call.purchasing.pickReceiptGoods(supplier, oil, 'no purchase unit');
  expect([inBoxes, inLitres]).toMatchObject([
    { unitId: box, unitCost: 500 },
    { unitId: null, unitCost: 2500 },
  ]);
  expect(await call.purchasing.scanReceiptGoods(null, '898')).toBeNull();
  if (!inBoxes || !inLitres) throw new Error('oil has a stock');

  const lines = [inBoxes, inLitres, { ...inLitres, unitCost: 7, costSetByHand: true }];
  const costsFrom = async (supplierId: string) => {
    const { usualCosts } = await call.purchasing.chooseReceiptSupplier(supplierId, [oil]);
    return withUsualCosts(lines, usualCosts).map(({ unitCost }) => unitCost);
  };
  expect(await costsFrom(supplier)).toEqual([3750, 2500, 7]);
  expect(await costsFrom(addSupplier(store))).toEqual([500, 333, 7]);
  updateWhere(store.database, 'supplier_products', { last_price: 0 }, 'variant_id = ?', [oil]);
  expect(await costsFrom(supplier)).toEqual([500, 333, 7]);
});

test('an outlet pays out of its own drawer, else the default account, a drawer or the first by name', async () => {
  const { database } = store;
  const chosen = async () => {
    const { accounts, form } = await start();
    return accounts.find(({ id }) => id === form.accountId)?.name;
  };
  const change = (sql: string) => database.execute(`UPDATE cash_accounts SET ${sql}`);
  expect(await chosen()).toBe('Laci Kasir');
  manageOutlet(database, addOutlet(store, 'Dago'));
  expect(await chosen()).toBe('Kas outlet Dago');
  change("active = 0, is_default = 0 WHERE name = 'Kas outlet Dago'");
  expect(await chosen()).toBe('Laci Kasir');
  change("is_default = (type = 'BANK')");
  expect(await chosen()).toBe('Rekening Bank');
  change("is_default = 0, type = 'OTHER'");
  expect(await chosen()).toBe('Laci Kasir');
  change('active = 0');
  expect(await chosen()).toBeUndefined();
});
