/*
 * Opens a fresh in-memory shop for each pairing of app and trade and walks it through a working
 * day, to show that no step needs a table which that app lacks. The shop gets its schema first,
 * then a store with an owner whose session the later calls use. Sales, a return, a void, screens,
 * an export and the sync hooks then run in turn on that one store.
 */
import { expect, test } from 'vitest';
import { hasTable } from '../core/database/rows.ts';
import { finishWork } from '../core/long-work.ts';
import { selectPeriodPreset } from '../core/periods.ts';
import { schemaContract } from '../core/schema/contract.ts';
import { loadUserSession } from '../core/session.ts';
import { createStore } from '../store/create-store.ts';
import { syncHooks } from '../sync/sync-hooks.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addGoods } from '../testing/test-products.ts';
import { sell, takeBack } from '../testing/test-sales.ts';
import {
  fileOf,
  openMemoryDatabase,
  startOnFile,
  type TestStore,
  testPin,
  testPinHash,
} from '../testing/test-store.ts';
import { bringSchema } from './start-up.ts';
import { warmUpHome } from './warm-up-home.ts';

/** A shop with the tables that its app has, and no others. */
function openShop(app: string, businessType: string): TestStore {
  const contract = schemaContract(app, crypto.randomUUID());
  const database = openMemoryDatabase(contract);
  bringSchema(database);
  // Only the database exists at this point, so fileOf gets an object with nothing else in it.
  const store = startOnFile(fileOf({ database } as TestStore), contract);
  const owner = { name: 'Ani', phone: null, username: 'ani', pin: testPin };
  const profile = { name: 'Toko', address: null, phone: null, businessType };
  // The store is created first, as the inner argument, and its result tells loadUserSession whom
  // to load.
  store.services.session = loadUserSession(store.database, createStore(store.database, profile, owner, testPinHash));
  return store;
}

test.each([
  ['laundry', 'LAUNDRY'],
  ['resto', 'FNB'],
  ['pos', 'BAKERY'],
  ['carwash', 'CARWASH'],
  ['care', 'SALON'],
  ['pet', 'PET'],
  ['jastip', 'JASTIP'],
  ['catering', 'CATERING'],
  ['kos', 'KOS'],
  ['iuran', 'IURAN'],
  ['rental', 'RENTAL'],
  ['inap', 'LODGING'],
  ['mitra', 'MITRA'],
  ['utang', 'UTANG'],
])('in the app "%s" a shop sells, takes back, voids, counts its day and hands out its data', async (app, trade) => {
  const store = openShop(app, trade);
  const { call } = store;
  await finishWork(warmUpHome(store.services));
  const goods = addGoods(store, { sellPrice: 20_000 });
  const customerId = addCustomer(store, 'Siti');
  await takeBack(store, await sell(store, [[goods, 1000]], { customerId }), { 0: 1000 });
  // The second sale names no customer, so voiding it cannot blur the credit check on the first.
  const { saleId } = await sell(store, [[goods, 2000]]);
  expect(await call.sales.loadVoidDialog(saleId)).toMatchObject({ mayVoid: true });
  await call.sales.voidSale(saleId, 'Salah input');
  expect(await call.sales.loadSaleDetail(saleId)).toMatchObject({ isVoided: true });
  expect((await call.customers.loadCustomerDetail(customerId)).freeCredit).toBe(0);
  expect(await call.cash.loadDailyDrawerScreen()).toBeDefined();
  expect(await call.reports.loadDailyEmailPage()).toBeDefined();
  await call.dataIo.exportAllData();
  if (hasTable(store.database, 'commission_rules')) {
    await call.commissions.loadCommissionReport(selectPeriodPreset('month'));
  }
  // Names every table in this app's contract as pulled, so hooks that look for a certain table
  // have work to do.
  const pulled = new Map(store.database.contract.tables.map(({ name }) => [name, 1]));
  for (const { afterPull } of syncHooks()) await afterPull?.(store.services, pulled, true);
});
