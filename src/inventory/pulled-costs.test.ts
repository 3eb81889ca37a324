import { expect, test } from 'vitest';
import { SyncedDevices } from '../testing/synced-devices.ts';
import { addGoods, goods } from '../testing/test-products.ts';

test('goods and the packages that hold them cost the same on every phone, and none has to tell it', async () => {
  const devices = new SyncedDevices();
  const office = await devices.begin();
  const plug = String(
    await devices.on(office, (store) => addGoods(store, { name: 'Busi', costPrice: 9000, initialStockMilli: 1000 })),
  );
  await devices.sync(office);
  const till = await devices.join();
  const components = [{ componentVariantId: plug, qtyMilli: 2000 }];
  await devices.on(till, (store) => addGoods(store, goods({ name: 'Paket', itemType: 'COMPOSITE', components })));
  const receive = (unitCost: number) =>
    ({ variantId: plug, qtyMilli: 1000, type: 'ADJUST', reason: 'Stok masuk', unitCost }) as const;
  await devices.on(office, ({ call }) => call.catalog.postStockAdjustment(receive(19_000)));
  await devices.on(till, ({ call }) => call.catalog.postStockAdjustment(receive(11_000)));
  await devices.meet();
  for (const { store } of devices.all) {
    expect(store.database.selectAll('SELECT cost_price AS cost FROM item_variants ORDER BY cost')).toEqual([
      { cost: 13_000 },
      { cost: 26_000 },
    ]);
    expect(store.database.selectAll('SELECT * FROM sync_outbox')).toEqual([]);
  }
});
