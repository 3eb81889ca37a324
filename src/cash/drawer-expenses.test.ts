import { expect, test, vi } from 'vitest';
import { currentLocationId, manageOutlet } from '../core/location.ts';
import { nowIso } from '../core/time.ts';
import { payExpense } from '../testing/test-expenses.ts';
import { addGoods } from '../testing/test-products.ts';
import { addSupplier, delivery } from '../testing/test-purchases.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { accountBalance, ensureOutletDrawerAccount } from './cash-accounts.ts';
import { bookExpenseOnDrawer } from './drawer-expenses.ts';

test('what is paid from a drawer account leaves that drawer, whoever pays', async () => {
  const store = openWorkshop();
  const { database, call } = store;
  const owner = store.context.session.userId;
  const [budi, cici] = [addStaff(store, 'Budi', 'CASHIER'), addStaff(store, 'Cici', 'CASHIER')];
  const warehouse = addStaff(store, 'Gito', 'GUDANG');
  const drawer = ensureOutletDrawerAccount(database, currentLocationId(database));
  const { id: bank } = database.selectOne("SELECT id FROM cash_accounts WHERE type = 'BANK'") as { id: string };
  const pay = (accountId: string, amount: number, drawerId?: string) =>
    bookExpenseOnDrawer(store.context, { accountId, drawerId, amount, at: nowIso(), reason: 'Pembelian' });
  const tooMuch = 'Nominal melebihi uang tunai di laci';

  await call.cash.recordDrawerCash('IN', 100_000, 'Modal');
  workAs(store, warehouse);
  expect(pay(drawer, 40_000)).not.toBeNull();
  expect(pay(bank, 1000)).toBeNull();
  expect(() => pay(drawer, 60_001)).toThrow(tooMuch);
  expect(() => pay(ensureOutletDrawerAccount(database, addOutlet(store, 'Dago')), 1000)).toThrow(tooMuch);
  workAs(store, owner);
  expect(pay(drawer, 60_001)).not.toBeNull();
  expect(await call.cash.loadDrawerToday()).toMatchObject({ cashInDrawer: -1 });

  // With shifts the drawer is that of a cashier on duty.
  await call.cash.changeCashMode('SHIFT');
  expect(pay(drawer, 1000)).toBeNull();
  workAs(store, warehouse);
  expect(() => pay(drawer, 1000)).toThrow(tooMuch);
  workAs(store, cici);
  const { id: ofCici } = await call.cash.openShift(50_000);
  workAs(store, budi);
  const { id: ofBudi } = await call.cash.openShift(60_000);
  expect(pay(drawer, 1000, ofCici)).toBe(ofBudi);
  workAs(store, owner);
  expect(await call.cash.loadDrawersInUse(drawer)).toEqual([
    { id: ofBudi, name: 'Budi', cash: 59_000 },
    { id: ofCici, name: 'Cici', cash: 50_000 },
  ]);
  expect(pay(drawer, 10_000, ofCici)).toBe(ofCici);
  expect(pay(drawer, 60_000)).toBe(ofBudi);
});

test('what was taken between two shifts leaves the account and no drawer, unless the first one has missed it', async () => {
  vi.setSystemTime('2026-01-05T01:00:00Z');
  const store = openWorkshop();
  const { call, database } = store;
  const owner = store.context.session.userId;
  const [sari, dewi] = [addStaff(store, 'Sari', 'CASHIER'), addStaff(store, 'Dewi', 'CASHIER')];
  const inAccount = () => accountBalance(database, ensureOutletDrawerAccount(database, currentLocationId(database)));
  await call.cash.changeCashMode('SHIFT');
  workAs(store, sari);
  await call.cash.openShift(1_000_000);
  vi.setSystemTime('2026-01-05T10:00:00Z');
  await call.cash.closeOwnShift(950_000, '');
  vi.setSystemTime('2026-01-06T01:00:00Z');
  workAs(store, dewi);
  const { id: ofDewi } = await call.cash.openShift(200_000);
  expect(await call.cash.loadDrawersInUse(null)).toHaveLength(1);

  vi.setSystemTime('2026-01-06T03:00:00Z');
  workAs(store, owner);
  const offered = await call.cash.loadDrawersInUse(null);
  expect(offered).toMatchObject([{ id: ofDewi }, { name: 'Sudah diambil sebelum shift ini', cash: 750_000 }]);
  const taken = { drawerId: offered[1]?.id, at: '2026-01-05T05:00:00.000Z' };
  await payExpense(store, { ...taken, amount: 50_000 });
  expect(inAccount()).toBe(950_000);
  const wrong = await payExpense(store, { ...taken, amount: 40_000 });
  expect(inAccount()).toBe(910_000);
  await call.finance.voidExpense(wrong.id, 'Salah input');
  const deposit = (amount: number) => call.finance.depositToCompanyCash(amount, '', taken.drawerId);
  await expect(deposit(840_000)).rejects.toThrow('Di luar laci kasir hanya tercatat Rp750.000');
  // She has counted some coins too many.
  await deposit(750_500);
  expect(await call.cash.loadDrawersInUse(null)).toMatchObject([{ id: ofDewi, cash: 200_000 }]);
  expect(inAccount()).toBe(199_500);
});

test('what an owner pays from a shift of his own comes out of that one, though a cashier was short of as much', async () => {
  vi.setSystemTime('2026-01-05T01:00:00Z');
  const store = openWorkshop();
  const { call, context } = store;
  const owner = context.session.userId;
  await call.cash.changeCashMode('SHIFT');
  await call.cash.openShift(100_000);
  workAs(store, addStaff(store, 'Sari', 'CASHIER'));
  await call.cash.openShift(50_000);
  vi.setSystemTime('2026-01-05T03:00:00Z');
  await call.cash.closeOwnShift(30_000, '');
  workAs(store, owner);
  await payExpense(store, { amount: 20_000, at: '2026-01-05T02:00:00.000Z' });
  expect(await call.cash.closeOwnShift(80_000, '')).toMatchObject({ cash_diff: 0 });
});

// Where the second cashier has counted the money, too, it was taken only later.
test.each([100_000, 500_000])('cash that was taken between two shifts is missing from neither: %i', async (opening) => {
  vi.setSystemTime('2026-01-05T01:00:00Z');
  const store = openWorkshop();
  const { call } = store;
  const owner = store.context.session.userId;
  await call.cash.changeCashMode('SHIFT');
  workAs(store, addStaff(store, 'Sari', 'CASHIER'));
  // Since then more is on the account than in any drawer.
  await call.cash.openShift(900_000);
  await call.cash.closeOwnShift(900_000, '');
  vi.setSystemTime('2026-01-05T02:00:00Z');
  await call.cash.openShift(500_000);
  vi.setSystemTime('2026-01-05T13:00:00Z');
  await call.cash.closeOwnShift(500_000, '');
  vi.setSystemTime('2026-01-06T01:00:00Z');
  const budi = addStaff(store, 'Budi', 'CASHIER');
  workAs(store, budi);
  await call.cash.openShift(opening);
  vi.setSystemTime('2026-01-06T02:00:00Z');
  workAs(store, owner);
  await call.finance.depositToCompanyCash(400_000, '', null, '2026-01-05T14:00:00.000Z');
  workAs(store, budi);
  expect(await call.cash.closeOwnShift(100_000, '')).toMatchObject({ cash_diff: 0 });
});

test.each<[string, (store: TestStore) => Promise<unknown>]>([
  ['a deposit', ({ call }) => call.finance.depositToCompanyCash(1000, '')],
  [
    'an expense for which a drawer of another outlet was chosen first',
    async (store) => {
      const { call, database } = store;
      const here = currentLocationId(database);
      manageOutlet(database, addOutlet(store, 'Timur'));
      const { id: drawerId } = await call.cash.openShift(0);
      manageOutlet(database, here);
      return payExpense(store, { drawerId });
    },
  ],
  ['an expense of the day before', (store) => payExpense(store, { drawerId: null, at: '2026-01-04T03:00:00.000Z' })],
  [
    'a delivery that is paid in part',
    (store) => {
      const goods = [{ variantId: addGoods(store, {}), unitCost: 5000 }];
      const part = { paymentType: 'CREDIT', paidNow: 1000 } as const;
      return store.call.purchasing.postGoodsReceipt(delivery(store, addSupplier(store), goods, part));
    },
  ],
])('%s asks whose drawer it is while several are open', async (_, pay) => {
  vi.setSystemTime('2026-01-05T03:00:00Z');
  const store = openWorkshop();
  const owner = store.context.session.userId;
  await store.call.cash.changeCashMode('SHIFT');
  for (const name of ['Budi', 'Cici']) {
    workAs(store, addStaff(store, name, 'CASHIER'));
    await store.call.cash.openShift(50_000);
  }
  workAs(store, owner);
  await expect(pay(store)).rejects.toMatchObject({ message: 'Pilih dulu laci siapa', field: 'drawerId' });
});
