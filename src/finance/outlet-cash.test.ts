import { beforeEach, expect, test, vi } from 'vitest';
import { recordAccountTransaction } from '../cash/account-transactions.ts';
import { accountBalance, accountForPaymentMethod } from '../cash/cash-accounts.ts';
import { shiftDifference } from '../cash/late-cash.ts';
import { insertRow } from '../core/database/rows.ts';
import { currentLocationId, manageOutlet } from '../core/location.ts';
import { nowIso } from '../core/time.ts';
import { expectRefusals } from '../testing/test-sales.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';

let store: TestStore;
beforeEach(() => {
  vi.setSystemTime('2026-01-05T03:00:00Z');
  store = openWorkshop();
});

const cashHere = async () => {
  const { outlets, here } = await store.call.finance.loadOutletCash(null);
  return { cash: outlets[0]?.cash, drawer: here?.drawer?.expectedCash, couriers: outlets[0]?.couriers };
};
const drawerAndBank = () =>
  ['CASH', 'TRANSFER'].map((method) => accountForPaymentMethod(store.database, method)) as [string, string];
const lastMovement = () =>
  store.database.selectOne('SELECT type, amount, reason FROM cash_movements ORDER BY rowid DESC');

/** A courier at this outlet who has collected money. */
function addCourier(name: string, amount: number): string {
  const { database } = store;
  const userId = addStaff(store, name, 'PETUGAS');
  const [id, at] = [`courier-${userId}`, nowIso()];
  const account = { id, name, type: 'COURIER', location_id: currentLocationId(database), user_id: userId };
  insertRow(database, 'cash_accounts', { ...account, created_at: at, updated_at: at });
  recordAccountTransaction(database, { accountId: id, direction: 'IN', amount, at, category: 'SALE' });
  return userId;
}

test('what a courier brings lies in the drawer, and what goes to the company has left it', async () => {
  const { call } = store;
  const kurir = addCourier('Dodi', 70_000);
  expect(await cashHere()).toEqual({
    cash: 0,
    drawer: undefined,
    couriers: [{ courierUserId: kurir, name: 'Dodi', amount: 70_000 }],
  });
  await call.finance.receiveCourierDeposit(kurir, 70_000, ' pagi ');
  expect(lastMovement()).toEqual({ type: 'IN', amount: 70_000, reason: 'Setoran kurir Dodi · pagi' });
  expect(await cashHere()).toEqual({ cash: 70_000, drawer: 70_000, couriers: [] });

  await call.finance.depositToCompanyCash(50_000, '');
  expect(lastMovement()).toEqual({ type: 'OUT', amount: 50_000, reason: 'Setoran outlet' });
  expect(await cashHere()).toMatchObject({ cash: 20_000, drawer: 20_000 });
  const { accounts } = await call.finance.loadOutletCash(null);
  expect(accounts).toContainEqual({ id: 'company-cash', name: 'Kas perusahaan', type: 'CASH', balance: 50_000 });
});

test('a transfer moves the drawer on either side, and says between what', async () => {
  const { call } = store;
  const [drawer, bank] = drawerAndBank();
  await call.finance.transferBetweenAccounts({ fromAccountId: bank, toAccountId: drawer, amount: 9000, note: '' });
  expect(await cashHere()).toMatchObject({ cash: 9000, drawer: 9000 });
  expect(lastMovement()).toMatchObject({ type: 'IN', reason: 'Transfer Rekening Bank → Laci Kasir' });
  await call.finance.transferBetweenAccounts({ fromAccountId: drawer, toAccountId: bank, amount: 4000, note: 'setor' });
  expect(await cashHere()).toMatchObject({ cash: 5000, drawer: 5000 });
  expect(lastMovement()).toMatchObject({ type: 'OUT', reason: 'setor' });
});

test('each refusal says why, and leaves no trace', async () => {
  const { call, context } = store;
  await call.cash.changeCashMode('SHIFT');
  const kurir = addCourier('Dodi', 500);
  workAs(store, addStaff(store, 'Budi', 'CASHIER'));
  const deposit = { amount: 0, kurir: '?' };
  await expectRefusals(store, () => call.finance.receiveCourierDeposit(deposit.kurir, deposit.amount, ''), [
    ['INVALID', 'Nominal harus lebih dari 0', () => Object.assign(deposit, { amount: 501 })],
    ['INVALID', 'Kurir ini tidak membawa uang tagihan', () => Object.assign(deposit, { kurir })],
    ['INVALID', 'Nominal melebihi uang yang dibawa kurir', () => undefined],
  ]);
  await expectRefusals(store, () => call.finance.depositToCompanyCash(2000, ''), [
    ['NO_OPEN_SHIFT', 'Buka shift terlebih dahulu', () => call.cash.openShift(1999)],
    ['INVALID', 'Nominal melebihi uang tunai di laci', () => workAs(store, context.session.userId)],
  ]);
  await call.finance.depositToCompanyCash(2000, '');
  const transfer = { fromAccountId: 'company-cash', toAccountId: 'company-cash', amount: 0, note: '' };
  await expectRefusals(store, () => call.finance.transferBetweenAccounts(transfer), [
    ['INVALID', 'Akun asal dan tujuan harus berbeda', () => Object.assign(transfer, { toAccountId: '?' })],
    ['INVALID', 'Nominal harus lebih dari 0', () => Object.assign(transfer, { amount: 1 })],
    ['NOT_FOUND', 'Akun kas/bank tidak ditemukan', () => undefined],
  ]);
});

test('cash that was taken before a cashier counted without it leaves the drawer once, wherever it went', async () => {
  const { call, database } = store;
  await call.cash.changeCashMode('SHIFT');
  const { id } = await call.cash.openShift(700_000);
  vi.setSystemTime('2026-01-05T09:00:00Z');
  await call.cash.closeOwnShift(100_000, '');
  const at = '2026-01-05T05:00:00.000Z';
  const [drawer, bank] = drawerAndBank();
  vi.setSystemTime('2026-01-05T10:00:00Z');
  const missed = (amount: number) => call.cash.loadShortCount({ accountId: drawer, drawerId: null, amount });
  expect(await missed(600_000)).toEqual({
    at: '2026-01-05T09:00:00.000Z',
    missing: 600_000,
    takenAt: '2026-01-05T08:59:00.000Z',
  });
  expect([await missed(670_000), await missed(290_000)]).toEqual([null, null]);
  await call.finance.depositToCompanyCash(500_000, '', null, at);
  await call.finance.transferBetweenAccounts({
    fromAccountId: drawer,
    toAccountId: bank,
    amount: 100_000,
    note: '',
    at,
  });
  expect([accountBalance(database, drawer), shiftDifference(database, id)]).toEqual([100_000, 0]);
  expect(await missed(1)).toBeNull();
});

test('a count is named only to who takes cash that may have been missing there', async () => {
  const { call, context } = store;
  await call.cash.changeCashMode('SHIFT');
  const openShiftOf = (name: string) => {
    workAs(store, addStaff(store, name, 'CASHIER'));
    return call.cash.openShift(700_000);
  };
  const early = await openShiftOf('Dini');
  await openShiftOf('Eko');
  // Also of a shift that was closed at once.
  await call.cash.closeOwnShift(100_000, '');
  vi.setSystemTime('2026-01-05T09:00:00Z');
  const late = await openShiftOf('Fajar');
  workAs(store, context.session.userId);
  const missedIn = (drawerId: string) => call.cash.loadShortCount({ accountId: null, drawerId, amount: 600_000 });
  expect(await missedIn(early.id)).toBeNull();
  expect(await missedIn(late.id)).toMatchObject({ missing: 600_000, takenAt: '2026-01-05T03:00:00.000Z' });
});

test('other outlets are looked at from here, and a cashier sees no accounts', async () => {
  const { call, database } = store;
  const here = currentLocationId(database);
  const east = addOutlet(store, 'Timur');
  manageOutlet(database, east);
  await call.cash.recordDrawerCash('IN', 3000, 'Modal');
  // Cash for the bank is taken from here.
  expect(await call.finance.loadOutletCash('ALL')).toMatchObject({ drawerAccountId: `drawer-${east}` });
  manageOutlet(database, here);
  await call.cash.recordDrawerCash('IN', 1000, 'Modal');
  expect(await call.finance.loadOutletCash(here)).toMatchObject({ outlets: [{ name: 'Toko Utama', cash: 1000 }] });
  expect(await call.finance.loadOutletCash('ALL')).toMatchObject({
    outlets: [
      { name: 'Toko Utama', cash: 1000 },
      { name: 'Timur', cash: 3000 },
    ],
    here: null,
  });
  workAs(store, addStaff(store, 'Budi', 'CASHIER', { location_ids_json: JSON.stringify([east]) }));
  expect(await call.finance.loadOutletCash('ALL')).toEqual({
    outlets: [{ id: east, name: 'Timur', cash: 3000, couriers: [] }],
    here: null,
    hasShifts: false,
    accounts: null,
  });
  // Whose only outlet this is, brings its money away.
  workAs(store, addStaff(store, 'Cici', 'CASHIER', { location_ids_json: JSON.stringify([here]) }));
  expect(await call.finance.loadOutletCash('ALL')).toMatchObject({
    outlets: [{ id: here }],
    here: { drawer: { expectedCash: 1000 } },
  });
});
