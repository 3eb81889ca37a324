import { expect, test } from 'vitest';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, testPin } from '../testing/test-store.ts';
import { authorizeDiscount } from './discount-approval.ts';

test('a discount agreed beforehand is answered for by the cashier up to the limit, above it by a supervisor', () => {
  const store = openWorkshop();
  const supervisor = addStaff(store, 'Citra', 'SUPERVISOR');
  const cashier = addStaff(store, 'Dewi', 'CASHIER');
  const approval = { username: 'citra', pin: testPin };
  workAs(store, cashier);
  expect(authorizeDiscount(store.context, 10_000, 100_000, approval)).toBe(cashier);
  expect(authorizeDiscount(store.context, 10_001, 100_000, approval)).toBe(supervisor);
  workAs(store, addStaff(store, 'Eko', 'GUDANG'));
  expect(authorizeDiscount(store.context, 1, 100_000, approval)).toBe(supervisor);
});
