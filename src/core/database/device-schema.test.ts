/*
 * Brings one text after another to the same store and counts through a trigger, so that a trigger
 * left over from an earlier text would show in the sum.
 */
import { expect, test } from 'vitest';
import { openFreshDevice } from '../../testing/test-store.ts';
import { bringDeviceSchema } from './device-schema.ts';

const counting = (step: number) => `
  CREATE TABLE IF NOT EXISTS visits (count INTEGER);
  CREATE TRIGGER IF NOT EXISTS visits_insert AFTER INSERT ON visits BEGIN UPDATE visits SET count = count + ${step}; END;`;

test('a new version replaces the triggers of the one before and keeps its tables', () => {
  const { database } = openFreshDevice();
  const countAfterInsert = () => {
    database.execute('INSERT INTO visits VALUES (0)');
    return database.selectOne('SELECT sum(count) AS sum FROM visits');
  };
  bringDeviceSchema(database, counting(1));
  bringDeviceSchema(database, counting(1));
  expect(countAfterInsert()).toEqual({ sum: 1 });
  bringDeviceSchema(database, counting(10));
  // The row left at 1 and the new 0 each gain 10: 11 + 10 = 21. Had the old trigger stayed, IF NOT
  // EXISTS would have skipped the new one and the sum would be 3.
  expect(countAfterInsert()).toEqual({ sum: 21 });
  bringDeviceSchema(database, 'CREATE TABLE IF NOT EXISTS visits (count INTEGER);');
  expect(countAfterInsert()).toEqual({ sum: 21 });
});
