import { beforeEach, expect, test } from 'vitest';
import { insertRow, updateWhere } from '../core/database/rows.ts';
import { addProduct, goods, unitId, withVariants } from '../testing/test-products.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { loadVariantUnits } from './variant-units.ts';

let store: TestStore;
let oil: string;
let box: string;

beforeEach(() => {
  store = openWorkshop();
  const units = [{ id: null, unitId: unitId(store, 'box'), factorMilli: 1500, barcode: null, sellPrice: null }];
  const product = goods({ name: 'Oli', unitId: unitId(store, 'l'), costPrice: 333, units });
  oil = String(addProduct(store, product).variantIds[0]);
  box = String(loadVariantUnits(store.context, oil)[0]?.id);
  const stamps = { created_at: '2026-01-01', updated_at: '2026-01-01' };
  insertRow(store.database, 'suppliers', { id: 'maju', name: 'Maju', ...stamps });
  insertRow(store.database, 'supplier_products', {
    supplier_id: 'maju',
    variant_id: oil,
    supplier_sku: 'M-1',
    last_price: 2500,
    updated_at: '2026-01-01',
  });
});

const start = (supplierId: string | null = null) =>
  store.call.catalog.startGoodsReceiptForm(supplierId, [{ variantId: oil, qtyMilli: 3000 }]);

test('starts with the goods that were asked for, at what the supplier charged last', async () => {
  const service = String(addProduct(store, withVariants([{}], { itemType: 'SERVICE' })).variantIds[0]);
  const form = await store.call.catalog.startGoodsReceiptForm('maju', [
    { variantId: service, qtyMilli: 1000 },
    { variantId: oil, qtyMilli: 3000 },
  ]);
  expect(form).toMatchObject({ taxRateText: '11', supplierId: 'maju', supplier: { name: 'Maju' } });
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
    },
  ]);
});

test('costs follow the supplier and the unit, except where somebody typed one', async () => {
  const inBoxes = await store.call.catalog.newGoodsReceiptLine(oil, box);
  const inLitres = await store.call.catalog.newGoodsReceiptLine(oil, 'no purchase unit');
  if (!inBoxes || !inLitres) throw new Error('oil has a stock');
  const lines = [inBoxes, inLitres, { ...inLitres, unitCost: 7, costSetByHand: true }];
  const costs = async (supplierId: string | null) =>
    (await store.call.catalog.fillUnitCosts(supplierId, lines)).map(({ unitCost }) => unitCost);

  expect(await costs('maju')).toEqual([3750, 2500, 7]);
  expect(await costs(null)).toEqual([500, 333, 7]);
  updateWhere(store.database, 'supplier_products', { last_price: 0 }, 'variant_id = ?', [oil]);
  expect(await store.call.catalog.loadSupplierPrices('maju', [oil, 'gone'])).toEqual(
    new Map([[oil, { supplierSku: 'M-1', price: 333 }]]),
  );
});

test('a supplier who is no longer active is dropped', async () => {
  updateWhere(store.database, 'suppliers', { active: false }, 'id = ?', ['maju']);
  expect(await start('maju')).toMatchObject({ supplierId: null, supplier: null, lines: [{ unitCost: 333 }] });
  expect(await start('gone')).toMatchObject({ supplierId: 'gone', supplier: null });
});

test('money comes from the default account, else the drawer, else the first by name', async () => {
  const chosen = async () => {
    const { accounts, accountId } = await start();
    return accounts.find(({ id }) => id === accountId)?.name;
  };
  const change = (sql: string) => store.database.execute(`UPDATE cash_accounts SET ${sql}`);
  change("is_default = 0, name = 'A Bank' WHERE type = 'BANK'");
  expect(await chosen()).toBe('Laci Kasir');
  change('is_default = 0');
  expect(await chosen()).toBe('Laci Kasir');
  change("is_default = 1 WHERE type = 'BANK'");
  expect(await chosen()).toBe('A Bank');
  change("is_default = 0, type = 'OTHER'");
  expect(await chosen()).toBe('A Bank');
  change('active = 0');
  expect(await chosen()).toBeUndefined();
});

test('is closed to whoever may not see purchases', async () => {
  workAs(store, addStaff(store, 'Budi', 'CASHIER'));
  await expect(start()).rejects.toMatchObject({ code: 'FORBIDDEN' });
});
