/*
 * Checks that unfinished input comes back to the user who left it and to nobody else, and when
 * cleaning up removes it. Every test starts with a new workshop store at the same fixed time.
 * Drafts are kept and loaded through store.call.app on behalf of whoever is signed in, while
 * forgetOldDrafts gets the database itself.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openFreshDevice, openWorkshop, type TestStore, testPin } from '../testing/test-store.ts';
import { forgetOldDrafts } from './drafts.ts';

let store: TestStore;

beforeEach(() => {
  vi.setSystemTime('2026-03-10T03:00:00Z');
  store = openWorkshop();
});

const cart = () => store.call.app.loadDraft('cart');

test('a draft waits for the user who made it, and disturbs no screen', async () => {
  const { call, context, database } = store;
  const changes = database.totalChangeCount();
  await call.app.keepDraft('cart', { lines: ['Busi'] });
  // The same user and name replace the row, so the last value comes back.
  await call.app.keepDraft('cart', { lines: ['Busi', 'Oli'] });
  // Two writes have happened, yet executeQuietly leaves this count where it was.
  expect(database.totalChangeCount()).toBe(changes);

  const owner = context.session.userId;
  workAs(store, addStaff(store, 'Budi', 'CASHIER'));
  expect(await cart()).toBeUndefined();
  // This deletes by Budi's own user id, so the owner's row stays.
  await call.app.dropDraft('cart');
  workAs(store, owner);
  expect(await cart()).toEqual({ lines: ['Busi', 'Oli'] });
  await call.app.dropDraft('cart');
  expect(await cart()).toBeUndefined();
});

test.each([
  [
    'was a week old yesterday',
    () => {
      // One second more than a week. The draft goes after this cleaning and the one a day later in
      // the test body.
      vi.setSystemTime('2026-03-17T03:00:01Z');
      forgetOldDrafts(store.database);
      vi.setSystemTime('2026-03-18T03:00:00Z');
    },
  ],
  ['belongs to a store that was replaced', () => store.database.execute("UPDATE users SET id = 'somebody else'")],
])('a draft that %s is forgotten', async (_, change) => {
  const { database } = store;
  await store.call.app.keepDraft('cart', 'Busi');
  forgetOldDrafts(database);
  expect(await cart()).toBe('Busi');
  change();
  forgetOldDrafts(database);
  // Reads the table itself, as loadDraft also gives undefined for a row that is merely another
  // user's.
  expect(database.selectAll('SELECT * FROM drafts')).toEqual([]);
});

test('a clock that once stands ahead costs nobody a draft', async () => {
  await store.call.app.keepDraft('cart', 'Busi');
  forgetOldDrafts(store.database);
  vi.setSystemTime('2027-03-10T03:00:00Z');
  forgetOldDrafts(store.database);
  expect(await cart()).toBe('Busi');
});

test('what is typed before there is a store is kept as well, and never shown to its users', async () => {
  const { call, database } = openFreshDevice();
  await call.app.keepDraft('new-store', { storeName: 'Maju' });
  // With no users in the table, the EXISTS in the DELETE fails and the draft stays.
  forgetOldDrafts(database);
  expect(await call.app.loadDraft('new-store')).toEqual({ storeName: 'Maju' });

  await store.call.staff.signOut();
  await store.call.app.keepDraft('cart', 'Oli');
  await store.call.staff.signIn('ani', testPin);
  expect(await cart()).toBeUndefined();
});
