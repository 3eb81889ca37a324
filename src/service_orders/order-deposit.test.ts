import { beforeEach, expect, test } from 'vitest';
import { writeSetting } from '../core/settings.ts';
import { nowIso } from '../core/time.ts';
import { addOrder, addOrderLine } from '../testing/test-orders.ts';
import { storedData } from '../testing/test-sales.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { postOrderDeposit } from './order-deposit.ts';
import { getServiceOrderRow } from './order-records.ts';

let store: TestStore;
let order: string;
beforeEach(() => {
  store = openWorkshop();
  order = addOrder(store);
  addOrderLine(store, order, { unit_price: 50_000 });
});

const row = () => getServiceOrderRow(store.database, order);
const pay = (amount: number, method = 'TRANSFER') =>
  postOrderDeposit(store.context, row(), { amount, method }, nowIso());

test('deposits add up, and one that covers everything says so', () => {
  pay(20_000);
  expect(row()).toMatchObject({ deposit_amount: 20_000, paid_full_at: null });
  pay(30_000);
  expect(row()).toMatchObject({ deposit_amount: 50_000, paid_full_at: expect.any(String) });
});

test('only cash needs an open shift', () => {
  writeSetting(store.database, 'cash', { mode: 'SHIFT' });
  pay(20_000);
  const before = storedData(store);
  expect(() => pay(20_000, 'CASH')).toThrow('Buka shift terlebih dahulu untuk menerima DP tunai');
  expect(() => pay(0)).toThrow('Nominal DP harus lebih dari 0');
  expect(storedData(store)).toEqual(before);
});
