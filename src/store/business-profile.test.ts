/*
 * Checks how saved business settings take effect, what a partial save leaves alone, and how the
 * address of the business and that of its only outlet follow each other. Each test gets a new
 * workshop and mostly goes through store.call, as the app would; SQL is used to read the audit log
 * and the addresses, and to close an outlet. The address test is one long sequence in which each
 * step starts from what the last one left.
 */
import { beforeEach, expect, test } from 'vitest';
import { currentLocationId } from '../core/location.ts';
import { newMapProfile } from '../directory/new-profile.ts';
import { addCartLine, type Cart, emptyCart } from '../pos/cart.ts';
import { outletInput } from '../testing/test-outlets.ts';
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
  // This save gives neither tax nor rounding, so the total below also proves that the first save
  // survived it.
  await call.store.saveBusinessProfile({ maxCashierDiscountBps: 750, allowNegativeStock: false });

  // The discount limit is tried as a cashier: 800 is above the 750 allowed, so the bill needs
  // approval. Rounding to multiples of 500 then turns 51.091 into 51.000.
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
  // A blank phone is stored as null, while the footer keeps its outer spaces because
  // saveBusinessProfile doesn't trim it.
  await call.store.saveBusinessProfile({ phone: '  ', receiptFooter: ' Sampai jumpa ' });
  expect(await settings()).toEqual({
    ...before,
    name: 'Bengkel Jaya',
    address: 'Jl. Mawar 1',
    phone: null,
    receiptFooter: ' Sampai jumpa ',
  });
  // The log holds only the columns that were given: settings left out are undefined in the change
  // and don't reach the JSON.
  expect(
    database.selectAll("SELECT after_json FROM audit_logs WHERE action = 'UPDATE' AND entity = 'business_profile'"),
  ).toEqual([
    { after_json: '{"name":"Bengkel Jaya","address":"Jl. Mawar 1","phone":"0812"}' },
    { after_json: '{"phone":null,"receipt_footer":" Sampai jumpa "}' },
  ]);
});

test('a single outlet is where the business is, whoever says that it has moved', async () => {
  const { call, database } = store;
  const outlet = currentLocationId(database);
  /** Of the business and of its outlets. */
  const addresses = () =>
    database
      .selectAll<{ address: string }>('SELECT address FROM business_profile UNION ALL SELECT address FROM locations')
      .map(({ address }) => address);
  // Returns the address of the business first, then those of the outlets.
  const moveTo = async (address: string) => {
    await call.store.saveBusinessProfile({ address });
    return addresses();
  };
  const moveOnMap = async (address: string | null) => {
    await call.directory.saveMapProfile(outlet, newMapProfile('WORKSHOP'), address);
    return addresses();
  };
  // Nobody has told the public anything yet.
  expect(await moveTo('Jl. Lama 1')).toEqual(['Jl. Lama 1', null]);
  // The outlet gets its first own address here, and the business follows because there is no other
  // open outlet.
  expect(await moveOnMap('Jl. Baru 99')).toEqual(['Jl. Baru 99', 'Jl. Baru 99']);
  // Unlike in the first step, the outlet now has an address of its own, so moveOnlyOutlet changes
  // it too.
  expect(await moveTo('Jl. Mawar 1')).toEqual(['Jl. Mawar 1', 'Jl. Mawar 1']);
  await call.store.saveOutlet(outlet, outletInput({ address: 'Jl. Mawar 2' }));
  expect(addresses()).toEqual(['Jl. Mawar 2', 'Jl. Mawar 2']);
  const another = addOutlet(store, 'Cimahi');
  // With two open outlets neither counts as the only one, so the business moves alone.
  expect(await moveTo('Jl. Kantor 5')).toEqual(['Jl. Kantor 5', 'Jl. Mawar 2', null]);
  // Closing the second outlet makes the first the only open one again, so the addresses are linked
  // from here on, though they differ.
  database.execute('UPDATE locations SET active = 0 WHERE id = ?', [another]);
  // Who saves what was there has said nothing about it.
  expect(await moveTo('Jl. Kantor 5')).toEqual(['Jl. Kantor 5', 'Jl. Mawar 2', null]);
  // The address equals the outlet's own, which moveBusinessWith takes as no move, so the business
  // keeps Jl. Kantor 5.
  expect(await moveOnMap('Jl. Mawar 2')).toEqual(['Jl. Kantor 5', 'Jl. Mawar 2', null]);
  // A real change moves both again; the closed outlet stays without an address.
  expect(await moveTo('Jl. Mawar 3')).toEqual(['Jl. Mawar 3', 'Jl. Mawar 3', null]);
  // It is no longer shown on the map, but receipts still need it.
  expect(await moveOnMap(null)).toEqual(['Jl. Mawar 3', null, null]);
});

// The upper limits themselves are allowed: 10_000 passes where 10_001 fails. The first two rows
// break two rules each and pin the order of the checks: name, then tax, then rounding. The valid
// phone added to each save is a change that must not be stored when another value is refused.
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
