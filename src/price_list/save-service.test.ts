import { beforeEach, expect, test } from 'vitest';
import { offeredVariants } from '../catalog/product-records.ts';
import { findRow } from '../core/database/rows.ts';
import type { Row } from '../core/schema/contract.ts';
import { addGoods, addProduct, variantIds, withVariants } from '../testing/test-products.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import type { ServicePrices } from './save-service.ts';

let store: TestStore;
beforeEach(() => {
  store = openWorkshop();
});

/** A service whose variants have these names; each costs a thousand more than the one before. */
const addService = (...names: string[]) => {
  const variants = names.map((name, index) => ({ name, sellPrice: 1000 * (index + 1), sku: `SKU-${name}` }));
  const product = withVariants(variants, { name: 'Ganti oli', itemType: 'SERVICE', taxable: false });
  return addProduct(store, { ...product, durationMin: 45 }).itemId;
};

const pricesOf = async (itemId: string) => {
  const { services } = await store.call.priceList.loadPriceList();
  const prices = services.find((service) => service.itemId === itemId)?.prices ?? [];
  return Object.fromEntries(prices.map(({ label, amount }) => [label, amount]));
};

test.each<[string, string[], ServicePrices, Record<string, number>]>([
  ['one price for all', [], 50_000, { Semua: 50_000 }],
  ['prices by vehicle', [], { CAR_SMALL: 75_000, MOTOR: 50_000, CAR_BIG: 0 }, { Motor: 50_000, 'Mobil kecil': 75_000 }],
  [
    'a new price for motorcycles alone',
    ['motor', 'Mobil Besar'],
    { MOTOR: 9000 },
    { Motor: 9000, 'Mobil besar': 2000 },
  ],
  ['a price taken away', ['Motor', 'Mobil besar'], { CAR_BIG: 0 }, { Motor: 1000 }],
  ['one price in place of several', ['Motor', 'Mobil besar'], 9000, { Semua: 9000 }],
  ['variants of another kind', ['Matic', 'Motor'], { MOTOR: 9000 }, { Motor: 9000, Matic: 1000 }],
])('saved: %s', async (_, names, prices, expected) => {
  const known = names.length > 0 ? addService(...names) : null;
  const itemId = await store.call.priceList.saveServicePackage({ itemId: known, name: 'Ganti oli', prices });
  expect(await pricesOf(itemId)).toEqual(expected);
});

test('what the price list does not ask for stays as it is', async () => {
  const itemId = addService('');
  const [variantId] = variantIds(store, itemId);
  await store.call.priceList.saveServicePackage({ itemId, name: 'Ganti oli & filter', prices: { MOTOR: 60_000 } });
  expect(findRow(store.database, 'items', itemId)).toMatchObject({
    name: 'Ganti oli & filter',
    taxable: 0,
    duration_min: 45,
  });
  // The same variant, so that it keeps the parts that come with it.
  expect(
    store.database.selectAll<Row<'item_variants'>>('SELECT * FROM item_variants WHERE item_id = ?', [itemId]),
  ).toMatchObject([{ id: variantId, name: 'Motor', sku: 'SKU-', sell_price: 60_000 }]);
});

test('what comes with a service still does when one price takes the place of several', async () => {
  const { priceList } = store.call;
  const itemId = addService('Motor', 'Mobil kecil');
  const [, car] = variantIds(store, itemId);
  const oil = addGoods(store, { name: 'Oli' });
  await priceList.savePackageParts(String(car), { parts: [{ variantId: oil, qtyMilli: 3500 }], isFixedPrice: true });
  await priceList.saveServicePackage({ itemId, name: 'Ganti oli', prices: 9000 });
  const [variant] = offeredVariants(store.database, itemId);
  expect(await priceList.loadServicePackage(String(variant?.id))).toMatchObject({
    parts: [{ variantId: oil, qtyMilli: 3500 }],
    isFixedPrice: true,
  });
});

test('a service that was entered twice is hidden, and can come back', async () => {
  const { priceList, workshop } = store.call;
  const [itemId] = [addService('Motor'), addService('motor')];
  const service = { itemId, name: 'Ganti oli', prices: { MOTOR: 1000 } };
  const offered = async () =>
    (await workshop.loadLinePicker({ vehicleType: 'MOTOR', search: 'Ganti oli' })).services.length;
  const listed = async () => (await priceList.loadPriceList()).services.map(({ isHidden }) => isHidden);

  for (const isHidden of [true, false, true]) {
    await priceList.saveServicePackage({ ...service, isHidden });
    expect([await offered(), await listed()]).toEqual([isHidden ? 1 : 2, [false, isHidden]]);
  }
  workAs(store, addStaff(store, 'Budi', 'SUPERVISOR'));
  expect(await listed()).toEqual([false]);
});

test.each<[string, ServicePrices, string]>([
  ['Ganti oli', {}, 'Isi harga paket'],
  ['Ganti oli', { CAR_SMALL: 1000, TRUCK: 1000 } as ServicePrices, 'Jenis kendaraan tidak valid'],
  [' ', 1000, 'Nama produk wajib diisi'],
])('refused: "%s" for %o', async (name, prices, message) => {
  await expect(store.call.priceList.saveServicePackage({ itemId: null, name, prices })).rejects.toThrow(message);
});
