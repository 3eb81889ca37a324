import { beforeEach, expect, test } from 'vitest';
import { insertRow } from '../core/database/rows.ts';
import { currentLocationId } from '../core/location.ts';
import { writeSilently } from '../core/sync-settings.ts';
import { nowIso } from '../core/time.ts';
import { type Device, SyncedDevices } from '../testing/synced-devices.ts';
import { commissionRule, sellWorkOf } from '../testing/test-commissions.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addReceivable } from '../testing/test-debts.ts';
import { payExpense } from '../testing/test-expenses.ts';
import { addGoods, addService } from '../testing/test-products.ts';
import { addSupplier, delivery } from '../testing/test-purchases.ts';
import { sell, type TestSale, takeBack } from '../testing/test-sales.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { copyDevice, type TestStore, testPin } from '../testing/test-store.ts';
import { takePayment } from '../testing/test-takings.ts';
import { accountBalance, accountForPaymentMethod } from './cash-accounts.ts';
import { expectedCashOf } from './drawer-chain.ts';
import { ownersCashUpgrade } from './owners-cash.ts';
import { cashierShiftsAt } from './shifts.ts';

const amount = 50_000;
let devices: SyncedDevices;
let owner: Device;
let counter: Device;
let [sari, budi] = ['', ''];
beforeEach(async () => {
  devices = new SyncedDevices();
  owner = await devices.begin();
  counter = await devices.join();
  [sari, budi] = [addStaff(owner.store, 'Sari', 'CASHIER'), addStaff(owner.store, 'Budi', 'CASHIER')];
  await devices.on(owner, ({ call }) => call.cash.answerFirstCashQuestion(1_000_000));
});

const inAccount = ({ store: { database } }: Device) =>
  accountBalance(database, accountForPaymentMethod(database, 'CASH'));

/** Who answers for how much, by all that is known today. */
const answerable = ({ store: { database } }: Device) =>
  database.selectAll(
    `SELECT user_id, sum(iif(direction = 'IN', amount, -amount)) AS difference FROM account_transactions
     WHERE ref_type = 'shift_close' GROUP BY user_id HAVING difference <> 0`,
  );

const inDrawers = ({ store: { database } }: Device) =>
  cashierShiftsAt(database, currentLocationId(database)).map((shift) => expectedCashOf(database, shift));

async function beginShifts(): Promise<void> {
  await devices.on(owner, ({ call }) => call.cash.changeCashMode('SHIFT'));
  await devices.meet();
}
const openShift = (cashier: string, cash: number, device = counter) => {
  workAs(device.store, cashier);
  return devices.on(device, ({ call }) => call.cash.openShift(cash));
};
const closeShift = (cash: number, device = counter) =>
  devices.on(device, ({ call }) => call.cash.closeOwnShift(cash, ''));

/** What an owner may do with the cash of a drawer; what it needs is made before there are shifts. */
interface Doing {
  sign: 1 | -1;
  before?: (store: TestStore) => unknown;
  act: (store: TestStore, made: string) => unknown;
}
const drawerOf = ({ database }: TestStore) => accountForPaymentMethod(database, 'CASH');
const bankOf = ({ database }: TestStore) => accountForPaymentMethod(database, 'TRANSFER');

const doings: Record<string, Doing> = {
  deposit: { sign: -1, act: ({ call }) => call.finance.depositToCompanyCash(amount, '') },
  'transfer to the bank': {
    sign: -1,
    act: (store) =>
      store.call.finance.transferBetweenAccounts({
        ...{ fromAccountId: drawerOf(store), toAccountId: bankOf(store), amount, note: '' },
      }),
  },
  'transfer from the bank': {
    sign: 1,
    act: (store) =>
      store.call.finance.transferBetweenAccounts({
        ...{ fromAccountId: bankOf(store), toAccountId: drawerOf(store), amount, note: '' },
      }),
  },
  "courier's money": {
    sign: 1,
    before({ database }) {
      const courier = { id: 'courier-k', name: 'Kurir', type: 'COURIER', opening_balance: amount };
      insertRow(database, 'cash_accounts', { ...courier, created_at: nowIso(), updated_at: nowIso() });
      return 'k';
    },
    act: ({ call }, courier) => call.finance.receiveCourierDeposit(courier, amount, ''),
  },
  expense: { sign: -1, act: (store) => payExpense(store, { amount }) },
  'expense dated back': {
    sign: -1,
    act: (store) => payExpense(store, { amount, at: new Date(Date.now() - 120_000).toISOString() }),
  },
  'expense taken back': {
    sign: 1,
    before: async (store) => (await payExpense(store, { amount })).id,
    act: ({ call }, id) => call.finance.voidExpense(id, 'Salah input'),
  },
  'payment to a supplier': {
    sign: -1,
    async before(store) {
      const credit = { paymentType: 'CREDIT', dueDate: '2026-04-02' } as const;
      const goods = [{ variantId: addGoods(store, {}), unitCost: amount }];
      await store.call.purchasing.postGoodsReceipt(delivery(store, addSupplier(store), goods, credit));
      return store.database.selectOne<{ id: string }>('SELECT id FROM payables')?.id;
    },
    act: (store, payableId) =>
      store.call.purchasing.recordPayablePayment({ payableId, accountId: drawerOf(store), amount, note: '' }),
  },
  'delivery in cash': {
    sign: -1,
    act: (store) =>
      store.call.purchasing.postGoodsReceipt(
        delivery(store, addSupplier(store), [{ variantId: addGoods(store, {}), unitCost: amount }]),
      ),
  },
  commission: {
    sign: -1,
    async before(store) {
      const joko = addStaff(store, 'Joko', 'PETUGAS');
      await store.call.commissions.saveCommissionRule(null, commissionRule());
      await sellWorkOf(store, joko, addService(store, 'Tune up', 500_000));
      return joko;
    },
    act(store, staffUserId) {
      const period = { periodFrom: '2026-03-01T00:00:00.000Z', periodTo: '2026-03-15T00:00:00.000Z' };
      const payment = { staffUserId, ...period, accountId: drawerOf(store), amount, note: '' };
      return store.call.commissions.payCommission(payment);
    },
  },
  'debt paid to the owner': {
    sign: 1,
    before: (store) => addReceivable(store, addCustomer(store, 'Citra')),
    act: ({ call }, receivableId) => call.receivables.payReceivable({ receivableId, amount, method: 'CASH', note: '' }),
  },
};

test.each(Object.entries(doings))(
  '%s, by who only knows the shift before: nobody answers for it, though it is heard of after the count',
  async (_, { sign, before, act }) => {
    const made = String(await devices.on(owner, (store) => before?.(store)));
    const { cashInDrawer: cash } = await owner.store.call.cash.loadDrawerToday();
    await beginShifts();
    await openShift(sari, cash);
    await devices.meet();
    owner.isOnline = false;
    await closeShift(cash);
    await openShift(budi, cash);
    devices.time += 600_000;
    await devices.on(owner, (store) => act(store, made));
    const left = cash + sign * amount;
    expect(await closeShift(left)).toMatchObject({ cash_diff: sign * amount });
    await devices.meet();
    for (const device of devices.all) expect([answerable(device), inAccount(device)]).toEqual([[], left]);
  },
);

test('an expense that is noted and taken back before anybody hears of it leaves nothing', async () => {
  await beginShifts();
  owner.isOnline = false;
  await openShift(sari, 1_000_000);
  const wrong = await devices.on(owner, (store) => payExpense(store));
  expect(await closeShift(1_000_000)).toMatchObject({ cash_diff: 0 });
  await openShift(budi, 1_000_000);
  await devices.on(owner, ({ call }) => call.finance.voidExpense(String(wrong?.id), 'Salah input'));
  await devices.meet();
  for (const device of devices.all) {
    expect([answerable(device), inAccount(device), inDrawers(device)]).toEqual([[], 1_000_000, [1_000_000]]);
  }
});

test('whoever counts without what they have heard of has counted it, though a clock that was ahead noted it', async () => {
  await beginShifts();
  await openShift(sari, 1_000_000);
  await devices.meet();
  owner.aheadMs = 3 * 3_600_000;
  await devices.on(owner, ({ call }) => call.finance.depositToCompanyCash(amount, ''));
  await devices.sync(owner);
  expect(await closeShift(950_000)).toMatchObject({ cash_diff: 0 });
  await devices.on(owner, ({ call }) => call.finance.depositToCompanyCash(amount, ''));
  await devices.sync(owner);
  await openShift(budi, 900_000);
  devices.time += 4 * 3_600_000;
  await devices.meet();
  for (const device of devices.all) {
    expect([answerable(device), inAccount(device), inDrawers(device)]).toEqual([[], 900_000, [900_000]]);
  }
});

test('what was counted without an expense that a clock ahead had noted still gets its money back', async () => {
  await beginShifts();
  await openShift(sari, 1_000_000);
  await devices.meet();
  owner.aheadMs = 20 * 60_000;
  const expense = await devices.on(owner, (store) => payExpense(store, { amount }));
  await devices.sync(owner);
  await closeShift(950_000);
  await openShift(budi, 950_000);
  await devices.on(owner, ({ call }) => call.finance.voidExpense(String(expense?.id), 'Uang kembali'));
  await devices.meet();
  for (const device of devices.all) expect([inDrawers(device), inAccount(device)]).toEqual([[1_000_000], 1_000_000]);
});

test('an expense that two phones take back, before and after a shift was opened, is back in one drawer on both', async () => {
  await beginShifts();
  const open = () => devices.on(counter, ({ call }) => call.cash.openShift(1_000_000));
  await open();
  const expense = await devices.on(counter, (store) => payExpense(store, { amount }));
  await closeShift(950_000);
  await devices.meet();
  owner.isOnline = false;
  const takeBack = ({ call }: TestStore) => call.finance.voidExpense(String(expense?.id), 'Salah input');
  await devices.on(owner, takeBack);
  await open();
  await devices.on(counter, takeBack);
  await devices.sync(counter);
  await devices.meet();
  // The account keeps what has arrived last: by that, the money was there when the drawer was opened.
  expect(devices.all.map(inDrawers)).toEqual([[1_000_000], [1_000_000]]);
});

test('what an owner has paid while no drawer was open comes back to none', async () => {
  await beginShifts();
  const expense = await devices.on(owner, (store) => payExpense(store, { amount }));
  await devices.sync(owner);
  await openShift(sari, 950_000);
  await devices.on(owner, ({ call }) => call.finance.voidExpense(String(expense?.id), 'Salah input'));
  await devices.meet();
  expect(devices.all.map(inDrawers)).toEqual([[950_000], [950_000]]);
});

test('an owner’s cash is in the same drawer on all phones, though another was opened by a clock that is behind', async () => {
  const tablet = await devices.join(-30 * 60_000);
  await beginShifts();
  owner.isOnline = false;
  await openShift(sari, 500_000);
  await devices.on(owner, ({ call }) => call.finance.depositToCompanyCash(amount, ''));
  await devices.meet();
  await openShift(budi, 500_000, tablet);
  await devices.meet();
  const [cash, ...others] = devices.all.map(inDrawers);
  expect(others).toEqual([cash, cash]);
});

test('the money of a return is in the drawer again once its sale turns out to have been voided', async () => {
  const oil = addGoods(owner.store, { sellPrice: amount });
  await beginShifts();
  await openShift(sari, 1_000_000);
  const sale = (await devices.on(counter, (store) => sell(store, [[oil, 1000]]))) as TestSale;
  await devices.meet();
  owner.isOnline = false;
  const supervisorCredentials = { username: 'ani', pin: testPin };
  await devices.on(counter, (store) => takeBack(store, sale, { 0: 1000 }, { supervisorCredentials }));
  await devices.sync(counter);
  await devices.on(owner, ({ call }) => call.sales.voidSale(sale.saleId, 'Salah harga'));
  await devices.meet();
  expect(devices.all.map(inDrawers)).toEqual([[1_000_000], [1_000_000]]);
});

test('the cash of a sale that is voided after its shift was closed leaves the next one', async () => {
  await beginShifts();
  await openShift(sari, 500_000);
  const sale = String(await devices.on(counter, (store) => takePayment(store, { CASH: amount })));
  await devices.meet();
  owner.isOnline = false;
  await closeShift(550_000);
  await openShift(budi, 550_000);
  await devices.on(owner, ({ call }) => call.sales.voidSale(sale, 'Salah harga'));
  await devices.meet();
  expect(await closeShift(500_000)).toMatchObject({ cash_diff: 0 });
});

test('a debt that is paid to an owner with a shift is in that, though the phone at hand only knows that of a cashier', async () => {
  const tablet = await devices.join();
  await beginShifts();
  await openShift(budi, 100_000, tablet);
  await devices.sync(tablet);
  await devices.on(counter, ({ call }) => call.cash.openShift(400_000));
  await devices.on(owner, (store) => {
    const receivableId = addReceivable(store, addCustomer(store, 'Citra'));
    return store.call.receivables.payReceivable({ receivableId, amount, method: 'CASH', note: '' });
  });
  await devices.meet();
  expect(await closeShift(450_000)).toMatchObject({ cash_diff: 0 });
  expect(await closeShift(100_000, tablet)).toMatchObject({ cash_diff: 0 });
});

test('a phone of an earlier version finds the shift with its update', async () => {
  await beginShifts();
  await openShift(sari, 1_000_000);
  owner.isOnline = false;
  await devices.on(owner, ({ call }) => call.finance.depositToCompanyCash(amount, ''));
  await devices.meet();
  const { database } = counter.store;
  writeSilently(database, () => database.execute("DELETE FROM cash_movements WHERE reason = 'Setoran outlet'"));
  expect(inDrawers(counter)).toEqual([1_000_000]);
  database.execute('DELETE FROM mobile_meta WHERE key = ?', [ownersCashUpgrade.key]);
  devices.goOnWith(counter, copyDevice(counter.store));
  expect(devices.all.map(inDrawers)).toEqual([[950_000], [950_000]]);
});
