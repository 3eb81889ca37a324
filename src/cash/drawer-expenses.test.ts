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
