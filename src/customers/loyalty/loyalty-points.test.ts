import { beforeEach, expect, test } from 'vitest';
import { updateWhere } from '../../core/database/rows.ts';
import { addCustomer } from '../../testing/test-customers.ts';
import { openWorkshop, type TestStore } from '../../testing/test-store.ts';
import { addLoyaltyPoints, loyaltyPointsBalance } from './loyalty-points.ts';
import { findMemberByCode } from './member-card.ts';

let store: TestStore;
beforeEach(() => {
  store = openWorkshop();
});

const book = (customerId: string, points: number) =>
  addLoyaltyPoints(store.context, { customerId, points, kind: 'ADJUST', refType: 'sale', note: '' });

test('points of a merged customer count for, and are booked on, the one who goes on', () => {
  const ani = addCustomer(store, 'Ani');
  const double = addCustomer(store, 'Ani 2');
  book(double, 30);
  updateWhere(store.database, 'customers', { merged_into: ani }, 'id = ?', [double]);

  expect(book(double, 12)).toBe(42);
  expect(loyaltyPointsBalance(store.database, double)).toBe(42);
  expect(store.database.selectAll('SELECT customer_id, points FROM loyalty_ledger ORDER BY points')).toEqual([
    { customer_id: ani, points: 12 },
    { customer_id: double, points: 30 },
  ]);
  expect(store.database.selectOne('SELECT points FROM customers WHERE id = ?', [ani])).toEqual({ points: 42 });
});

test('no points are no booking', () => {
  const ani = addCustomer(store, 'Ani');
  expect(() => book(ani, 0)).toThrow('Jumlah poin tidak valid');
});

test('a member card is found however its number is typed, also after a merge', () => {
  const ani = addCustomer(store, 'Ani');
  addCustomer(store, 'Ani 2', { member_no: 'M00000001', merged_into: ani });
  expect(findMemberByCode(store.database, ' m00000001 ')).toEqual({ id: ani, name: 'Ani' });
  expect(findMemberByCode(store.database, '')).toBeNull();
});
