import { expect, test } from 'vitest';
import { currentLocationId } from '../core/location.ts';
import { nowIso } from '../core/time.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { ensureOutletDrawerAccount } from './cash-accounts.ts';
import { bookExpenseOnDrawer } from './drawer-expenses.ts';

test('what is paid from a drawer account leaves that drawer, whoever pays', async () => {
  const store = openWorkshop();
  const { database, call } = store;
  const owner = store.context.session.userId;
  const [budi, cici] = [addStaff(store, 'Budi', 'CASHIER'), addStaff(store, 'Cici', 'CASHIER')];
  const warehouse = addStaff(store, 'Gito', 'GUDANG');
  const drawer = ensureOutletDrawerAccount(database, currentLocationId(database));
  const { id: bank } = database.selectOne("SELECT id FROM cash_accounts WHERE type = 'BANK'") as { id: string };
  const pay = (accountId: string, amount: number, mayExceed = true) =>
    bookExpenseOnDrawer(store.context, { accountId, amount, at: nowIso(), reason: 'Pembelian', mayExceed }) !== null;
  const shiftCash = async () => {
    const page = await call.cash.loadShiftScreen();
    return page.kind === 'OPEN_SHIFT' ? page.summary.openingCash - page.summary.cashOut : null;
  };

  await call.cash.recordDrawerCash('IN', 100_000, 'Modal');
  workAs(store, warehouse);
  expect(pay(drawer, 40_000)).toBe(true);
  expect(pay(bank, 1000)).toBe(false);
  expect(pay(ensureOutletDrawerAccount(database, addOutlet(store, 'Dago')), 1000)).toBe(false);
  expect(() => pay(drawer, 60_001, false)).toThrow('Nominal melebihi uang tunai di laci');
  expect(pay(drawer, 60_001)).toBe(false);
  workAs(store, owner);
  expect(await call.cash.loadDrawerToday()).toMatchObject({ cashInDrawer: 60_000 });

  // With shifts the drawer is that of the cashier on duty.
  await call.cash.changeCashMode('SHIFT');
  expect(pay(drawer, 1000)).toBe(false);
  workAs(store, budi);
  await call.cash.openShift(60_000);
  workAs(store, warehouse);
  expect(pay(drawer, 20_000)).toBe(true);
  workAs(store, budi);
  expect(await shiftCash()).toBe(40_000);

  workAs(store, cici);
  await call.cash.openShift(50_000);
  expect(pay(drawer, 10_000)).toBe(true);
  expect(await shiftCash()).toBe(40_000);
  // Among two nobody can tell whose money it was.
  workAs(store, warehouse);
  expect(pay(drawer, 10_000)).toBe(false);
});
