import { beforeEach, expect, test } from 'vitest';
import { accountBalance, accountForPaymentMethod } from '../cash/cash-accounts.ts';
import { writeSetting } from '../core/settings.ts';
import { loyaltyPointsBalance } from '../customers/loyalty/loyalty-points.ts';
import { customerCreditBalance } from '../customers/store-credit.ts';
import { type Device, SyncedDevices } from '../testing/synced-devices.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addGoods } from '../testing/test-products.ts';
import { sell, type TestSale, takeBack } from '../testing/test-sales.ts';

let devices: SyncedDevices;
let first: Device;
let oil: string;
let tono: string;
beforeEach(async () => {
  devices = new SyncedDevices();
  first = await devices.begin();
  await devices.on(first, (store) => {
    writeSetting(store.database, 'loyalty', { enabled: true, earnPerRupiah: 1000 });
    oil = addGoods(store, { name: 'Oli', sellPrice: 50_000, initialStockMilli: 10_000 });
    tono = addCustomer(store, 'Tono');
  });
  await devices.sync(first);
  await devices.join();
  await devices.join();
});

const figuresOf = async ({ store: { database, call } }: Device) => ({
  stock: database.selectOne('SELECT on_hand_milli / 1000 AS pieces FROM stock_levels')?.pieces,
  cash: accountBalance(database, accountForPaymentMethod(database, 'CASH')),
  drawer: (await call.cash.loadDrawerToday()).cashInDrawer,
  balance: customerCreditBalance(database, tono),
  points: loyaltyPointsBalance(database, tono),
  debt: database.selectOne("SELECT total(amount - paid_amount) AS left FROM receivables WHERE status = 'OPEN'")?.left,
});
const nothing = { stock: 10, cash: 0, drawer: 0, balance: 0, points: 0, debt: 0 };

// Three pieces were sold.
test.each([
  ['paid in cash', {}, [2, 2], {}],
  ['paid in cash, and all of it comes back first', {}, [3, 1], {}],
  ['owed', { payments: [] }, [1, 3], {}],
  ['given back into the balance', {}, [2, 2], { method: 'STORE_CREDIT' as const }],
])('no more of a sale comes back than was sold, however many phones take it: %s', async (_, terms, pieces, how) => {
  const sale = (await devices.on(first, (store) =>
    sell(store, [[oil, 3000]], { customerId: tono, ...terms }),
  )) as TestSale;
  await devices.meet();
  for (const device of devices.all) device.isOnline = false;
  for (const [index, device] of devices.all.entries()) {
    const taken = pieces[index];
    if (taken) await devices.on(device, (store) => takeBack(store, sale, { 0: taken * 1000 }, how));
  }
  await devices.meet();
  const isPaidOut = !('method' in how);
  const expected = isPaidOut ? nothing : { ...nothing, cash: 150_000, drawer: 150_000, balance: 150_000 };
  for (const device of devices.all) expect(await figuresOf(device)).toEqual(expected);
});

test('a sale of which too much came back is gone whole when a third phone has voided it', async () => {
  const sale = (await devices.on(first, (store) => sell(store, [[oil, 2000]], { customerId: tono }))) as TestSale;
  await devices.meet();
  const [, second, third] = devices.all as [Device, Device, Device];
  third.isOnline = false;
  await devices.on(third, ({ call }) => call.sales.voidSale(sale.saleId, 'Salah input'));
  second.isOnline = false;
  await devices.on(second, (store) => takeBack(store, sale, { 0: 1000 }));
  await devices.on(first, (store) => takeBack(store, sale, { 0: 2000 }));
  second.isOnline = true;
  for (const device of [first, second, first, second]) await devices.sync(device);
  expect(await figuresOf(second)).toEqual(nothing);
  await devices.meet();
  for (const device of devices.all) expect(await figuresOf(device)).toEqual(nothing);
});

test('phones that put right what each has taken back come to rest', async () => {
  const [, second] = devices.all as [Device, Device];
  const sale = (await devices.on(first, (store) => sell(store, [[oil, 3000]]))) as TestSale;
  await devices.meet();
  second.isOnline = false;
  await devices.on(first, (store) => takeBack(store, sale, { 0: 1000 }));
  await devices.sync(first);
  first.isOnline = false;
  await devices.on(first, (store) => takeBack(store, sale, { 0: 2000 }));
  await devices.on(second, (store) => takeBack(store, sale, { 0: 3000 }));
  first.isOnline = true;
  second.isOnline = true;
  const returnsAfter = async (rounds: number) => {
    for (let round = 0; round < rounds; round++) for (const device of [second, first]) await devices.sync(device);
    return first.store.database.selectAll('SELECT id FROM refunds').length;
  };
  expect(await returnsAfter(2)).toBe(await returnsAfter(4));
});

test('what was paid back by transfer comes into no drawer when another phone has voided the sale', async () => {
  const [, second, third] = devices.all as [Device, Device, Device];
  const sale = (await devices.on(first, (store) => sell(store, [[oil, 2000]]))) as TestSale;
  await devices.meet();
  for (const device of devices.all) device.isOnline = false;
  await devices.on(third, ({ call }) => call.sales.voidSale(sale.saleId, 'Salah input'));
  await devices.on(first, (store) => takeBack(store, sale, { 0: 1000 }, { method: 'TRANSFER' }));
  await devices.on(second, (store) => takeBack(store, sale, { 0: 2000 }, { method: 'TRANSFER' }));
  // These two put right what came back twice before they hear of the void.
  first.isOnline = true;
  second.isOnline = true;
  for (const device of [first, second, first]) await devices.sync(device);
  await devices.meet();
  for (const device of devices.all) expect(await figuresOf(device)).toEqual(nothing);
});
