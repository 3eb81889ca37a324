import { beforeEach, expect, test } from 'vitest';
import { addCartLine, type Cart, emptyCart } from '../pos/cart.ts';
import { addGoods } from '../testing/test-products.ts';
import { expectRefusals, sell } from '../testing/test-sales.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import type { BusinessSettings } from './business-profile.ts';

let store: TestStore;
beforeEach(() => {
  store = openWorkshop();
});

const settings = async () => (await store.call.store.loadBusinessProfile()).settings;

test('changed rules count from the next sale on', async () => {
  const { call } = store;
  const oil = addGoods(store, { name: 'Oli', sellPrice: 50_030 });
  await call.store.saveBusinessProfile({ taxRateBps: 1100, taxInclusive: false, roundingUnit: 500 });
  await call.store.saveBusinessProfile({ maxCashierDiscountBps: 750, allowNegativeStock: false });

  workAs(store, addStaff(store, 'Budi', 'CASHIER'));
  const cart: Cart = {
    ...addCartLine(emptyCart, { variantId: oil, uomId: null }),
    discount: { type: 'PERCENT', value: 800 },
  };
  // 50.030 less 8 % is 46.028, with tax 51.091.
  expect(await call.pos.loadCartBill(cart)).toMatchObject({ total: 51_000, needsApproval: true });
  await expect(sell(store, [[oil, 1_000]])).rejects.toMatchObject({ code: 'INSUFFICIENT_STOCK' });
});

test('only what is given changes, and blanks count for nothing', async () => {
  const { call, database } = store;
  const before = await settings();
  await call.store.saveBusinessProfile({ name: ' Bengkel Jaya ', address: ' Jl. Mawar 1 ', phone: '0812' });
  await call.store.saveBusinessProfile({ phone: '  ', receiptFooter: ' Sampai jumpa ' });
  expect(await settings()).toEqual({
    ...before,
    name: 'Bengkel Jaya',
    address: 'Jl. Mawar 1',
    phone: null,
    receiptFooter: ' Sampai jumpa ',
  });
  expect(
    database.selectAll("SELECT after_json FROM audit_logs WHERE action = 'UPDATE' AND entity = 'business_profile'"),
  ).toEqual([
    { after_json: '{"name":"Bengkel Jaya","address":"Jl. Mawar 1","phone":"0812"}' },
    { after_json: '{"phone":null,"receipt_footer":" Sampai jumpa "}' },
  ]);
});

test('a single outlet moves with the business, unless it is somewhere else', async () => {
  const { call, database } = store;
  const moveTo = async (address: string) => {
    await call.store.saveBusinessProfile({ address });
    return database
      .selectAll<{ address: string }>('SELECT address FROM locations ORDER BY id')
      .map((row) => row.address);
  };
  // Nobody has told the public anything yet.
  expect(await moveTo('Jl. Lama 1')).toEqual([null]);
  database.execute("UPDATE locations SET address = 'Jl. Lama 1'");
  expect(await moveTo('Jl. Baru 99')).toEqual(['Jl. Baru 99']);
  const another = addOutlet(store, 'Cimahi');
  expect(await moveTo('Jl. Kantor 5')).toEqual(['Jl. Baru 99', null]);
  database.execute('UPDATE locations SET active = 0 WHERE id = ?', [another]);
  expect(await moveTo('Jl. Mawar 1')).toEqual(['Jl. Baru 99', null]);
});

test.each<[Partial<BusinessSettings>, string]>([
  [{ name: ' ', taxRateBps: -1 }, 'Nama usaha wajib diisi'],
  [{ taxRateBps: 10_001, roundingUnit: -1 }, 'Tarif pajak tidak valid'],
  [{ taxRateBps: 12.5 }, 'Tarif pajak tidak valid'],
  [{ roundingUnit: 1001 }, 'Pembulatan tidak valid'],
  [{ maxCashierDiscountBps: 10_001 }, 'Batas diskon kasir tidak valid'],
])('%o is refused: %s', (change, message) =>
  expectRefusals(store, () => store.call.store.saveBusinessProfile({ phone: '0812', ...change }), [
    ['INVALID', message, () => undefined],
  ]),
);
