/*
 * Writes movements one after another and reads the stock level that the triggers leave behind.
 * From m1 on, each movement starts from the level that the one before it left, so their order and
 * numbers hang together.
 */
import { expect, test } from 'vitest';
import { openWorkshop } from '../../testing/test-store.ts';
import { currentLocationId } from '../location.ts';
import { setSyncFlag } from '../sync-settings.ts';
import { insertRow } from './rows.ts';

test('stock levels follow movements that are pulled, and only those', () => {
  const { database, context } = openWorkshop();
  const location_id = currentLocationId(database);
  // Movements come before their variants.
  database.execute('PRAGMA foreign_keys = OFF');
  const move = (id: string, type: string, qty_milli: number, unit_cost = 0) =>
    insertRow(database, 'stock_movements', {
      id,
      at: '2026-01-05T02:00:00.000Z',
      variant_id: 'v1',
      location_id,
      type,
      qty_milli,
      unit_cost,
      balance_after_milli: 0,
      user_id: context.session.userId,
      created_at: '',
    });
  const level = () => database.selectOne('SELECT on_hand_milli, avg_cost FROM stock_levels');

  // The `applying` flag is not set yet, so the trigger rests and no level appears.
  move('m0', 'SALE', -1000, 900);
  expect(level()).toBeNull();

  setSyncFlag(database, 'applying', '1');
  move('m1', 'SALE', -1000, 900);
  expect(level()).toEqual({ on_hand_milli: -1000, avg_cost: 900 });
  // With -1000 on hand there is nothing to average with, so the new cost simply replaces 900.
  move('m2', 'PURCHASE_RECEIPT', 3000, 1000);
  expect(level()).toEqual({ on_hand_milli: 2000, avg_cost: 1000 });
  // (2000 × 1000 + 2000 × 1001) / 4000 is 1000.5, which is rounded up.
  move('m3', 'PURCHASE_RECEIPT', 2000, 1001);
  expect(level()).toEqual({ on_hand_milli: 4000, avg_cost: 1001 });
  // (4000 × 1001 + 1000 × 6) / 5000 is 802.
  move('m4', 'REFUND', 1000, 6);
  expect(level()).toEqual({ on_hand_milli: 5000, avg_cost: 802 });
  database.execute('DELETE FROM stock_movements');
  expect(level()).toBeNull();
});
