import { beforeEach, expect, test } from 'vitest';
import { type Device, SyncedDevices } from '../testing/synced-devices.ts';
import { commissionRule, sellWorkOf } from '../testing/test-commissions.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addReceivable } from '../testing/test-debts.ts';
import { addService } from '../testing/test-products.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import type { TestStore } from '../testing/test-store.ts';
import { takePayment } from '../testing/test-takings.ts';
import { accountBalance, accountForPaymentMethod } from './cash-accounts.ts';

let devices: SyncedDevices;
let ani: Device;
let budi: Device;
beforeEach(async () => {
  devices = new SyncedDevices();
  ani = await devices.begin();
  budi = await devices.join();
  await devices.meet();
});

const sellFor = (device: Device, amount: number) => devices.on(device, (store) => takePayment(store, { CASH: amount }));

/** What both phones say of the drawer, once they have met. */
async function drawers(): Promise<number[]> {
  await devices.meet();
  return Promise.all(devices.all.map(async ({ store }) => (await store.call.cash.loadDrawerToday()).cashInDrawer));
}
const accounts = () =>
  devices.all.map(({ store: { database } }) => accountBalance(database, accountForPaymentMethod(database, 'CASH')));

test('what somebody says of the first cash holds, though the other phone opens the drawer or says something else', async () => {
  await devices.on(ani, ({ call }) => call.cash.answerFirstCashQuestion(200_000));
  await sellFor(budi, 10_000);
  expect(await drawers()).toEqual([210_000, 210_000]);
  expect(accounts()).toEqual([210_000, 210_000]);

  await ani.store.call.cash.changeCashMode('SHIFT');
  await devices.on(ani, ({ call }) => call.cash.openShift(210_000));
  await devices.on(ani, ({ call }) => call.cash.closeOwnShift(210_000, ''));
  await devices.on(ani, ({ call }) => call.cash.changeCashMode('NO_SHIFT'));
  await devices.meet();
  await devices.on(ani, ({ call }) => call.cash.answerFirstCashQuestion(100_000));
  await devices.on(budi, ({ call }) => call.cash.answerFirstCashQuestion(50_000));
  const [cash, ...others] = await drawers();
  expect([50_000, 100_000]).toContain(cash);
  expect([...others, ...accounts()]).toEqual([cash, cash, cash]);
});

test('a debt that was paid stays in the drawer, though another phone opens it after that', async () => {
  await sellFor(ani, 10_000);
  await devices.on(ani, (store) => {
    const receivableId = addReceivable(store, addCustomer(store, 'Tono'), { amount: 50_000 });
    return store.call.receivables.payReceivable({ receivableId, amount: 50_000, method: 'CASH', note: '' });
  });
  await sellFor(budi, 10_000);
  expect(await drawers()).toEqual([70_000, 70_000]);
});

test('a count knows what another phone sold a moment ago', async () => {
  await sellFor(ani, 100_000);
  await devices.meet();
  await sellFor(budi, 30_000);
  await devices.sync(budi);
  expect(await devices.on(ani, ({ call }) => call.cash.countDailyDrawer(130_000, ''))).toMatchObject({ kind: 'PAS' });
});

test('who has no drawer takes cash out of the shift that was opened a moment ago, also by a clock that is behind', async () => {
  const cashier = addStaff(ani.store, 'Cici', 'CASHIER');
  await devices.on(ani, ({ call }) => call.cash.changeCashMode('SHIFT'));
  await devices.meet();
  workAs(budi.store, cashier);
  await devices.on(budi, ({ call }) => call.cash.openShift(1_000_000));
  await devices.sync(budi);
  ani.aheadMs = -600_000;
  await devices.on(ani, ({ call }) => call.finance.depositToCompanyCash(800_000, ''));
  await devices.meet();
  expect(await devices.on(budi, ({ call }) => call.cash.closeOwnShift(200_000, ''))).toMatchObject({ cash_diff: 0 });
});

test.each<[string, (store: TestStore, mechanic: string) => unknown]>([
  [
    'a deposit',
    async ({ call }) => {
      const [shown] = await call.cash.loadDrawersInUse(null);
      return call.finance.depositToCompanyCash(10_000, '', shown?.id);
    },
  ],
  [
    'a commission',
    ({ call, database }, staffUserId) => {
      const period = { periodFrom: '2026-03-01T00:00:00.000Z', periodTo: '2026-03-15T00:00:00.000Z' };
      const accountId = accountForPaymentMethod(database, 'CASH');
      return call.commissions.payCommission({ staffUserId, ...period, accountId, amount: 10_000, note: '' });
    },
  ],
])('%s leaves the drawer that was shown, though another is heard to hold more by then', async (_, takeOut) => {
  const [sari, tini] = [addStaff(ani.store, 'Sari', 'CASHIER'), addStaff(ani.store, 'Tini', 'CASHIER')];
  const joko = addStaff(ani.store, 'Joko', 'PETUGAS');
  const tablet = await devices.join();
  await devices.on(ani, async (store) => {
    await store.call.commissions.saveCommissionRule(null, commissionRule());
    await sellWorkOf(store, joko, addService(store, 'Tune up', 100_000));
    await store.call.cash.changeCashMode('SHIFT');
  });
  await devices.meet();
  workAs(budi.store, sari);
  workAs(tablet.store, tini);
  await devices.on(budi, ({ call }) => call.cash.openShift(510_000));
  await devices.on(tablet, ({ call }) => call.cash.openShift(500_000));
  await devices.meet();
  await devices.on(tablet, (store) => takePayment(store, { CASH: 50_000 }));
  await devices.sync(tablet);
  await devices.on(ani, (store) => takeOut(store, joko));
  await devices.meet();
  expect(await devices.on(budi, ({ call }) => call.cash.closeOwnShift(500_000, ''))).toMatchObject({ cash_diff: 0 });
});

test('who can’t hear that a colleague has begun with the cash isn’t said to be short of it', async () => {
  await devices.on(ani, ({ call }) => call.cash.changeCashMode('SHIFT'));
  await devices.on(ani, ({ call }) => call.cash.openShift(500_000));
  await devices.on(ani, ({ call }) => call.cash.closeOwnShift(500_000, ''));
  await devices.meet();
  await devices.on(ani, ({ call }) => call.cash.openShift(500_000));
  budi.isOnline = false;
  expect(await devices.on(budi, ({ call }) => call.cash.openShift(100_000))).toMatchObject({ note: null });
});

test('the money of a sale that was voided after its shift isn’t missing from the next one', async () => {
  const cashier = addStaff(ani.store, 'Cici', 'CASHIER');
  await devices.on(ani, ({ call }) => call.cash.changeCashMode('SHIFT'));
  workAs(ani.store, cashier);
  await devices.on(ani, ({ call }) => call.cash.openShift(500_000));
  const saleId = String(await sellFor(ani, 50_000));
  await devices.meet();
  budi.isOnline = false;
  await devices.on(ani, ({ call }) => call.cash.closeOwnShift(550_000, ''));
  await devices.on(budi, ({ call }) => call.sales.voidSale(saleId, 'Salah'));
  await devices.meet();
  expect(await devices.on(ani, ({ call }) => call.cash.openShift(500_000))).toMatchObject({ note: null });
});

test('a shift that is still open at one outlet is no drawer of another', async () => {
  const cashier = addStaff(ani.store, 'Cici', 'CASHIER');
  const east = addOutlet(ani.store, 'Timur', { code: 'TMR' });
  await ani.store.call.cash.changeCashMode('SHIFT');
  await devices.meet();
  await devices.on(budi, ({ call }) => call.store.moveDeviceOutlet(east));
  for (const [device, cash] of [
    [ani, 300_000],
    [budi, 500_000],
  ] as const) {
    workAs(device.store, cashier);
    await devices.on(device, ({ call }) => call.cash.openShift(0));
    await sellFor(device, cash);
    await devices.meet();
  }
  expect(await devices.on(budi, ({ call }) => call.cash.closeOwnShift(500_000, ''))).toMatchObject({ cash_diff: 0 });
  expect(await devices.on(ani, ({ call }) => call.cash.closeOwnShift(300_000, ''))).toMatchObject({ cash_diff: 0 });
});
