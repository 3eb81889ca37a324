import { expect, test } from 'vitest';
import type { AppDatabase } from '../core/database/database.ts';
import { appIdentity } from '../core/identity.ts';
import { schemaContract } from '../core/schema/contract.ts';
import { loadUserSession } from '../core/session.ts';
import { hasSetting, writeSetting } from '../core/settings.ts';
import { writeSilently } from '../core/sync-settings.ts';
import { pendingOutboxCount } from '../sync/outbox.ts';
import { dailyWork } from '../testing/daily-work.ts';
import { keepStoreOfThisVersion, keptVersions, readKeptStore } from '../testing/kept-stores.ts';
import { seededRandom } from '../testing/seeded-random.ts';
import { sharedRows } from '../testing/shared-rows.ts';
import { SyncedDevices } from '../testing/synced-devices.ts';
import { addGoods } from '../testing/test-products.ts';
import { sell } from '../testing/test-sales.ts';
import { copyDevice, fileOf, openFreshDevice, startOnFile } from '../testing/test-store.ts';

const versions = keptVersions();
// The next run will open it: the server of this one still knows its devices.
await keepStoreOfThisVersion();

/** All that a store can hold, in whichever order it came there. */
const schemaOf = (database: AppDatabase) => ({
  columns: database.selectAll(`
    SELECT t.name AS "table", c.name, c.type, c."notnull", c.dflt_value, c.pk
    FROM sqlite_schema t JOIN pragma_table_info(t.name) c WHERE t.type = 'table' ORDER BY t.name, c.name`),
  rest: database.selectAll(`
    SELECT name, sql FROM sqlite_schema WHERE type IN ('index', 'trigger') AND sql IS NOT NULL ORDER BY name`),
});

test.each(versions)('a store of version %s can be read, sold in and synced', async (version) => {
  const devices = new SyncedDevices(Date.parse('2026-03-03T01:00:00Z'));
  const file = readKeptStore(version);
  const { dataIo } = openFreshDevice().call;
  const backup = new Blob([file]);
  const { businessName, owners } = await dataIo.loadRestoreQuestion(backup);
  expect(businessName).toBe('Bengkel Maju');
  const restored = dataIo.restoreBackup(backup, null, { ownerId: String(owners[0]?.id), pin: '8642' });
  await expect(restored).rejects.toMatchObject({ code: 'STARTED_AGAIN' });

  const store = startOnFile(file);
  const { services, database, call } = store;
  expect(schemaOf(database)).toEqual(schemaOf(openFreshDevice().database));
  // What it had not sent yet.
  expect(pendingOutboxCount(database)).toBeGreaterThan(50);

  const owner = database.selectOne("SELECT id FROM users WHERE username = 'ani'") as { id: string };
  services.session = loadUserSession(database, owner.id);
  const idsOf = (table: string) => database.selectAll<{ id: string }>(`SELECT id FROM ${table}`).map(({ id }) => id);
  for (const id of idsOf('sales')) await call.sales.loadSaleDetail(id);
  for (const id of idsOf('service_orders')) await call.workshop.loadServiceOrder(id);
  for (const id of idsOf('customers')) await call.customers.loadCustomerDetail(id);
  const goodsOnly = "item_variants WHERE item_id IN (SELECT id FROM items WHERE item_type = 'STOCKED_GOOD')";
  for (const id of idsOf(goodsOnly)) await call.catalog.loadVariantStockCard(id);

  const first = await devices.begin(() => store);
  const goods = idsOf('item_variants').map((id): [string, number] => [id, 1000]);
  const sale = await devices.on(first, () => sell(store, goods, { idempotencyKey: 'after the update' }));
  expect(sale?.itemIds).toHaveLength(goods.length);
  const random = seededRandom(1);
  for (const work of dailyWork) await devices.on(first, () => work(store, random));
  const second = await devices.join();
  await devices.meet();
  expect(sharedRows(second.store.database)).toEqual(sharedRows(database));
});

test('what other phones have worked out before this one was updated is here afterwards, too', async () => {
  const devices = new SyncedDevices();
  const updated = await devices.begin();
  const variantId = String(await devices.on(updated, (store) => addGoods(store, { sellPrice: 20_000 })));
  await devices.sync(updated);
  const earlier = await devices.join();
  const { call } = updated.store;
  await devices.on(earlier, (store) => sell(store, [[variantId, 1000]]));
  await devices.on(updated, () => call.cash.countDailyDrawer(50_000, ''));
  const receive = { variantId, qtyMilli: 5000, type: 'ADJUST', reason: 'Stok masuk', unitCost: 9000 } as const;
  await devices.on(updated, () => call.catalog.postStockAdjustment(receive));
  await devices.meet();

  const { database } = earlier.store;
  writeSilently(database, () =>
    database.execute(`
      DELETE FROM cash_movements WHERE reason LIKE '%(disesuaikan)';
      DELETE FROM account_transactions WHERE note LIKE '%(disesuaikan)';
      UPDATE sale_items SET cost_snapshot = 0;
      UPDATE item_variants SET cost_price = 0;
      DELETE FROM mobile_meta WHERE key LIKE 'upgrade_%';`),
  );
  expect(sharedRows(database)).not.toEqual(sharedRows(updated.store.database));
  expect(sharedRows(copyDevice(earlier.store).database)).toEqual(sharedRows(updated.store.database));
});

test('a setting that only this version shares is here after the update, though it was made before', async () => {
  const devices = new SyncedDevices();
  const updated = await devices.begin();
  const earlier = await devices.join();
  const { tables, ...contract } = schemaContract(appIdentity.app, 'earlier');
  const sharingLess = tables.map((table) =>
    table.name === 'settings' ? { ...table, syncFilter: { column: 'key', values: ['pos'] } } : table,
  );
  devices.goOnWith(earlier, startOnFile(fileOf(earlier.store), { ...contract, tables: sharingLess }));
  await devices.on(updated, ({ database }) => writeSetting(database, 'invite', { show: false }));
  await devices.meet();
  expect(hasSetting(earlier.store.database, 'invite')).toBe(false);

  devices.goOnWith(earlier, copyDevice(earlier.store));
  await devices.meet();
  expect(hasSetting(earlier.store.database, 'invite')).toBe(true);
});
