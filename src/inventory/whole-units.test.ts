import { expect, test } from 'vitest';
import { intake, lineInput } from '../testing/test-intakes.ts';
import { addOrder, pickup } from '../testing/test-orders.ts';
import { addGoods, addService, unitId } from '../testing/test-products.ts';
import { addSupplier, delivery } from '../testing/test-purchases.ts';
import { sell } from '../testing/test-sales.ts';
import { addOutlet } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';

type Way = (store: TestStore, variantId: string, qtyMilli: number) => unknown;

const ways: Record<string, Way> = {
  'at the till': (store, variantId, qtyMilli) => sell(store, [[variantId, qtyMilli]]),
  'on an order': (store, variantId, qtyMilli) =>
    store.call.serviceOrders.changeOrderLines(addOrder(store), { add: [lineInput({ variantId, qtyMilli })] }),
  'as another quantity on an order': async (store, variantId, qtyMilli) => {
    const { changeOrderLines } = store.call.serviceOrders;
    const order = addOrder(store);
    const [id] = await changeOrderLines(order, { add: [lineInput({ variantId })] });
    return changeOrderLines(order, { change: [{ id: String(id), qtyMilli }] });
  },
  'at check-in': ({ call }, variantId, qtyMilli) =>
    call.workshop.postVehicleIntake(intake({ lines: [lineInput({ variantId, qtyMilli })] })),
  'with a service': (store, variantId, qtyMilli) =>
    store.call.priceList.savePackageParts(addService(store, 'Servis', 1000), {
      parts: [{ variantId, qtyMilli }],
      isFixedPrice: false,
    }),
  'in a package': (store, componentVariantId, qtyMilli) =>
    addGoods(store, { itemType: 'COMPOSITE', components: [{ componentVariantId, qtyMilli }] }),
  'in a box': (store, variantId, factorMilli) => {
    const item = 'SELECT unit_id AS unitId FROM items JOIN item_variants v ON v.item_id = items.id WHERE v.id = ?';
    const box = { id: null, unitId: unitId(store, 'box'), factorMilli, barcode: null, sellPrice: null };
    return addGoods(store, { ...store.database.selectOne(item, [variantId]), units: [box] });
  },
  'from a supplier': (store, variantId, qtyMilli) =>
    store.call.purchasing.postGoodsReceipt(
      delivery(store, addSupplier(store), [{ variantId, qtyMilli, unitCost: 1000 }], { paymentType: 'CREDIT' }),
    ),
  'to another outlet': (store, variantId, qtyMilli) =>
    store.call.inventory.createStockTransfer({
      toId: addOutlet(store, 'Cabang'),
      lines: [{ variantId, qtyMilli }],
      note: '',
    }),
  'as a correction': ({ call }, variantId, qtyMilli) =>
    call.catalog.postStockAdjustment({ variantId, qtyMilli, type: 'ADJUST', reason: 'Hitung ulang', unitCost: null }),
  'in a count': async ({ call }, variantId, countedMilli) => {
    const { createStockOpname, getStockOpname, saveOpnameCounts, postStockOpname } = call.inventory;
    const count = await createStockOpname({ scope: 'SELECTED', categoryId: null, variantIds: [variantId], note: '' });
    const { lines } = await getStockOpname(count.id);
    await saveOpnameCounts(count.id, [{ lineId: String(lines[0]?.id), countedMilli }]);
    return postStockOpname(count.id);
  },
};

test.each(Object.entries(ways))('there are no 1,2 pieces %s, but 1,2 litres', async (_, enter) => {
  for (const [code, qtyMilli] of [
    ['pcs', 2000],
    ['pcs', 1200],
    ['l', 2000],
    ['l', 1200],
  ] as const) {
    const store = openWorkshop();
    const variantId = addGoods(store, { name: code, unitId: unitId(store, code), initialStockMilli: 9000 });
    const entered = (async () => enter(store, variantId, qtyMilli))();
    if (code === 'pcs' && qtyMilli === 1200) await expect(entered).rejects.toThrow('bilangan bulat');
    else await entered;
  }
});

test('what was said before stays as it is, and half a box is 6 pieces', async () => {
  const store = openWorkshop();
  const { priceList, workshop, serviceOrders, purchasing } = store.call;
  const box = { id: null, unitId: unitId(store, 'box'), factorMilli: 12_000, barcode: null, sellPrice: null };
  const filter = addGoods(store, { name: 'Filter', unitId: unitId(store, 'pcs'), sellPrice: 10_000, units: [box] });
  const service = addService(store, 'Servis', 50_000);
  const parts = [{ variantId: filter, qtyMilli: 1000 }];
  await priceList.savePackageParts(service, { parts, isFixedPrice: false });
  // An older version took it.
  store.database.execute('UPDATE service_package_parts SET qty_milli = 800');
  await priceList.savePackageParts(service, { parts: [{ variantId: filter, qtyMilli: 800 }], isFixedPrice: true });
  const order = addOrder(store, { status: 'READY' });
  const add = (await workshop.expandServicePackage(service)).map(({ line }) => line);
  const [, line] = await serviceOrders.changeOrderLines(order, { add });
  await serviceOrders.changeOrderLines(order, { change: [{ id: String(line), unitPrice: 9000 }] });
  await serviceOrders.pickUpOrder(order, pickup(50_000));

  const [{ id: uomId }] = store.database.selectAll<{ id: string }>('SELECT id FROM variant_units') as [{ id: string }];
  const goods = [{ variantId: filter, qtyMilli: 500, unitCost: 60_000, uomId }];
  await purchasing.postGoodsReceipt(delivery(store, addSupplier(store), goods, { paymentType: 'CREDIT' }));
  expect(store.database.selectOne('SELECT on_hand_milli AS milli FROM stock_levels')).toEqual({ milli: 5200 });
});
