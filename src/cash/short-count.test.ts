import { beforeEach, expect, test, vi } from 'vitest';
import { currentLocationId } from '../core/location.ts';
import { SyncedDevices } from '../testing/synced-devices.ts';
import { payExpense } from '../testing/test-expenses.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { accountBalance, accountForPaymentMethod, ensureOutletDrawerAccount } from './cash-accounts.ts';
import type { CashRecordingMode } from './recording-mode.ts';

let store: TestStore;
let [owner, sari, budi] = ['', '', ''];
const setTime = (time: string) => vi.setSystemTime(`2026-01-${time}:00+07:00`);
beforeEach(async () => {
  setTime('05T08:00');
  store = openWorkshop();
  owner = store.context.session.userId;
  [sari, budi] = [addStaff(store, 'Sari', 'CASHIER'), addStaff(store, 'Budi', 'CASHIER')];
  await store.call.cash.answerFirstCashQuestion(500_000);
});

const inAccount = ({ database }: TestStore) =>
  accountBalance(database, ensureOutletDrawerAccount(database, currentLocationId(database)));

/** What cashiers answer for, by all that is known today. */
const answerable = ({ database }: TestStore) =>
  database.selectAll(
    `SELECT user_id AS cashier, sum(iif(direction = 'IN', amount, -amount)) AS difference FROM account_transactions
     WHERE ref_type IN ('cash_count', 'shift_close') AND user_id IS NOT NULL GROUP BY user_id HAVING difference <> 0`,
  );

const kinds: Record<string, (at: string) => Promise<unknown>> = {
  deposit: (at) => store.call.finance.depositToCompanyCash(400_000, '', null, at),
  prive: (at) => payExpense(store, { amount: 400_000, at, isPrive: true }),
  receipt: (at) => payExpense(store, { amount: 400_000, at }),
};

test.each<[string, CashRecordingMode, kind: string, counted: [number, number], left: number]>([
  ['still lay there at both counts', 'NO_SHIFT', 'deposit', [500_000, 500_000], 100_000],
  ['still lay there at both counts', 'SHIFT', 'prive', [500_000, 500_000], 100_000],
  ['was missing at the second one, but for a coin', 'NO_SHIFT', 'prive', [500_000, 100_500], 100_500],
  ['was missing at the second one, but for a coin', 'SHIFT', 'deposit', [500_000, 100_500], 100_500],
  ['was missing at the first one', 'NO_SHIFT', 'deposit', [300_000, 300_000], 300_000],
  ['was missing at the first one', 'SHIFT', 'deposit', [300_000, 300_000], 300_000],
  ['was only forgotten', 'NO_SHIFT', 'receipt', [500_000, 500_000], 500_000],
  ['was only forgotten', 'SHIFT', 'receipt', [500_000, 500_000], 500_000],
])('cash that %s: %s, %s', async (_, mode, kind, counted, left) => {
  const { call } = store;
  if (mode === 'SHIFT') await call.cash.changeCashMode(mode);
  let before = 500_000;
  for (const [index, cash] of counted.entries()) {
    workAs(store, index === 0 ? sari : budi);
    setTime(`0${5 + index}T08:10`);
    if (mode === 'SHIFT') await call.cash.openShift(before);
    setTime(`0${5 + index}T20:03`);
    await (mode === 'SHIFT' ? call.cash.closeOwnShift(cash, '') : call.cash.countDailyDrawer(cash, ''));
    before = cash;
  }
  setTime('06T21:00');
  workAs(store, owner);
  await kinds[kind]?.('2026-01-05T13:00:00.000Z');
  expect([inAccount(store), answerable(store)]).toEqual([left, []]);
});

test('what is noted late is held against the count of the last days that has missed it', async () => {
  const { call } = store;
  const counts: [string, number][] = [
    ['05T12:00', 380_000],
    ['05T17:00', 79_500],
    ['06T17:00', 79_500],
  ];
  workAs(store, sari);
  for (const [time, cash] of counts) {
    setTime(time);
    await call.cash.countDailyDrawer(cash, '');
  }
  setTime('06T18:00');
  workAs(store, owner);
  const missed = (amount: number) => call.cash.loadShortCount({ accountId: null, drawerId: null, amount });
  expect(await missed(100_000)).toMatchObject({ at: '2026-01-05T05:00:00.000Z', missing: 120_000 });
  const count = await missed(300_000);
  expect(count).toMatchObject({ at: '2026-01-05T10:00:00.000Z', missing: 300_500 });
  await call.finance.depositToCompanyCash(300_000, '', null, count?.takenAt);
  expect(await missed(300_000)).toBeNull();
  expect([inAccount(store), answerable(store)]).toEqual([79_500, [{ cashier: sari, difference: -120_500 }]]);
});

test('a cashier is relieved of what an owner took, though a colleague has closed her shift later', async () => {
  const { call } = store;
  await call.cash.changeCashMode('SHIFT');
  workAs(store, sari);
  await call.cash.openShift(500_000);
  workAs(store, budi);
  await call.cash.openShift(0);
  setTime('05T16:00');
  workAs(store, sari);
  await call.cash.closeOwnShift(100_500, '');
  setTime('05T20:00');
  workAs(store, budi);
  await call.cash.closeOwnShift(0, '');
  // It is his drawer that is open now.
  setTime('06T08:00');
  await call.cash.openShift(100_500);
  workAs(store, owner);
  const count = await call.cash.loadShortCount({ accountId: null, drawerId: null, amount: 400_000 });
  expect(count).toMatchObject({ at: '2026-01-05T09:00:00.000Z', missing: 399_500 });
  await call.finance.depositToCompanyCash(400_000, '', null, count?.takenAt);
  expect([inAccount(store), answerable(store)]).toEqual([100_500, []]);
});

test.each(['the time is told', 'the count is named'])(
  'what was missing when one of two cashiers left isn’t taken from the other, whose drawer is open: %s',
  async (how) => {
    const { call } = store;
    await call.cash.changeCashMode('SHIFT');
    workAs(store, sari);
    await call.cash.openShift(500_000);
    workAs(store, budi);
    await call.cash.openShift(300_000);
    setTime('05T16:00');
    await call.cash.closeOwnShift(51_000, '');
    setTime('05T20:00');
    workAs(store, owner);
    const count = await call.cash.loadShortCount({ accountId: null, drawerId: null, amount: 250_000 });
    expect(count).toMatchObject({ at: '2026-01-05T09:00:00.000Z', missing: 249_000 });
    const at = how === 'the time is told' ? '2026-01-05T08:00:00.000Z' : count?.takenAt;
    await call.finance.depositToCompanyCash(250_000, '', null, at);
    workAs(store, sari);
    await call.cash.closeOwnShift(500_000, '');
    expect(answerable(store)).toEqual([]);
  },
);

test.each([
  ['05T20:00', '06T09:00', 0],
  ['05T20:00', '06T09:00', 300_000],
  ['05T20:00', '06T08:00', 0],
  ['06T07:59', '06T08:01', 0],
])(
  'what was gone when a cashier opened a shift isn’t taken from it: counted %s, noted %s, with %i brought before',
  async (counted, noted, brought) => {
    const { call, database } = store;
    await call.cash.changeCashMode('SHIFT');
    setTime('05T08:10');
    workAs(store, sari);
    await call.cash.openShift(500_000);
    setTime(counted);
    await call.cash.closeOwnShift(500_000, '');
    if (brought > 0) {
      workAs(store, owner);
      const [fromAccountId, toAccountId] = [
        accountForPaymentMethod(database, 'TRANSFER'),
        accountForPaymentMethod(database, 'CASH'),
      ];
      await call.finance.transferBetweenAccounts({ fromAccountId, toAccountId, amount: brought, note: '' });
    }
    setTime('06T08:00');
    workAs(store, budi);
    await call.cash.openShift(100_000);
    setTime(noted);
    workAs(store, owner);
    const taken = 400_000 + brought;
    const count = await call.cash.loadShortCount({ accountId: null, drawerId: null, amount: taken });
    expect(count).toMatchObject({ at: '2026-01-06T01:00:00.000Z', missing: taken });
    await payExpense(store, { amount: taken, at: count?.takenAt });
    workAs(store, budi);
    await call.cash.closeOwnShift(100_000, '');
    expect([inAccount(store), answerable(store)]).toEqual([100_000, []]);
  },
);

const begin = async (time: string, cashier: string, cash: number) => {
  setTime(time);
  workAs(store, cashier);
  return store.call.cash.openShift(cash);
};

test('what was gone before a shift isn’t taken from it, though the account has never heard of some change', async () => {
  const { call } = store;
  await call.cash.changeCashMode('SHIFT');
  await begin('05T08:10', sari, 900_000);
  await call.cash.closeOwnShift(900_000, '');
  await begin('06T08:00', budi, 700_000);
  setTime('06T09:00');
  workAs(store, owner);
  const count = await call.cash.loadShortCount({ accountId: null, drawerId: null, amount: 200_000 });
  // The bill was only paid today, after he had opened his.
  const at = '2026-01-06T01:30:00.000Z';
  await payExpense(store, { amount: 200_000, at, takenAt: count?.takenAt });
  expect(store.database.selectAll('SELECT at FROM expenses')).toEqual([{ at }]);
  workAs(store, budi);
  expect(await call.cash.closeOwnShift(700_000, '')).toMatchObject({ cash_diff: 0 });
});

test.each([
  ['an older receipt, and all was there', '2026-01-05T00:00:00.000Z', 500_000],
  ['a receipt of last night, and a colleague has the rest', '2026-01-05T14:00:00.000Z', 300_000],
])('what is paid back today for %s leaves the drawer of today', async (_, at, opening) => {
  const { call } = store;
  await call.cash.changeCashMode('SHIFT');
  await begin('05T08:10', sari, 500_000);
  await call.cash.closeOwnShift(500_000, '');
  const { id: drawerId } = await begin('06T08:00', budi, opening);
  if (opening < 500_000) await begin('06T08:10', sari, 500_000 - opening);
  setTime('06T09:00');
  workAs(store, owner);
  await payExpense(store, { amount: 200_000, at, drawerId });
  workAs(store, budi);
  expect(await call.cash.closeOwnShift(opening - 200_000, '')).toMatchObject({ cash_diff: 0 });
});

test('who stands beside a cashier is asked about her count at once, on another phone', async () => {
  const devices = new SyncedDevices();
  const till = await devices.begin();
  const cashiers = ['Sari', 'Budi'].map((name) => addStaff(till.store, name, 'CASHIER'));
  await devices.on(till, ({ call }) => call.cash.changeCashMode('SHIFT'));
  const drawers: string[] = [];
  for (const cashier of cashiers) {
    workAs(till.store, cashier);
    drawers.push(String((await devices.on(till, ({ call }) => call.cash.openShift(500_000)))?.id));
  }
  await devices.sync(till);
  const phone = await devices.join();
  await devices.on(till, ({ call }) => call.cash.closeOwnShift(400_000, ''));
  // That is the drawer which the phone still offers.
  const taken = { accountId: null, drawerId: drawers[1], amount: 100_000 };
  expect(await devices.on(phone, ({ call }) => call.cash.loadShortCount(taken))).toMatchObject({ missing: 100_000 });
});
