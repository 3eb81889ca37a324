import { expect, test } from 'vitest';
import { finishWork } from '../core/long-work.ts';
import { writeSetting } from '../core/settings.ts';
import { sharedRows } from '../testing/shared-rows.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { enqueueAllTables, finishQueueing, pendingOutboxCount } from './outbox.ts';

test('the whole store is queued, also when the app is closed meanwhile', async () => {
  const { database } = openWorkshop();
  writeSetting(database, 'device', {});
  writeSetting(database, 'workshop', {});
  const rows = sharedRows(database).size;

  enqueueAllTables(database);
  const cutShort = finishQueueing(database);
  for (let step = 0; step < 3; step++) cutShort.next();
  expect(pendingOutboxCount(database)).toBeLessThan(rows);
  await finishWork(finishQueueing(database));
  expect(pendingOutboxCount(database)).toBe(rows);
  expect([...finishQueueing(database)]).toEqual([]);
});
