import { beforeEach, expect, test, vi } from 'vitest';
import { updateWhere } from '../core/database/rows.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';

let store: TestStore;
beforeEach(() => {
  vi.setSystemTime('2026-01-05T10:40:00Z');
  store = openWorkshop();
});

const isCountDue = async () => (await store.call.cash.loadDrawerNotices()).isCountDue;

test('other devices are told once who changed the way of keeping the drawer', async () => {
  const { call, database } = store;
  await call.cash.changeCashMode('SHIFT');
  expect((await call.cash.loadDrawerNotices()).modeChange).toBeNull();
  database.execute("DELETE FROM settings WHERE key = 'cash_device'");
  expect((await call.cash.loadDrawerNotices()).modeChange).toBe(
    'Ani mengganti cara mencatat uang laci menjadi Dengan shift (Senin 5 Jan 17:40).',
  );
  await call.cash.markCashModeChangeSeen();
  expect((await call.cash.loadDrawerNotices()).modeChange).toBeNull();
});

const monday = (day: object) => JSON.stringify({ mon: { open: '08:00', close: '17:00', closed: false, ...day } });

test.each([
  ['before the usual closing time', null, '2026-01-05T13:59:00Z', false],
  ['from the usual closing time on', null, '2026-01-05T14:00:00Z', true],
  ['after midnight, before the day changes', null, '2026-01-05T19:00:00Z', true],
  ['on the next business day', null, '2026-01-05T21:00:00Z', false],
  ["from the day's own closing time on", monday({}), '2026-01-05T10:00:00Z', true],
  ['on a day off, from the usual time on', monday({ closed: true }), '2026-01-05T13:59:00Z', false],
  [
    'in the afternoon, where the shop closes as the day changes',
    monday({ close: '04:00' }),
    '2026-01-05T08:00:00Z',
    false,
  ],
])('a count is due: %s', async (_, hours, time, expected) => {
  updateWhere(store.database, 'business_profile', { opening_hours_json: hours }, '1', []);
  vi.setSystemTime('2026-01-05T03:00:00Z');
  await store.call.cash.recordDrawerCash('IN', 1000, 'Modal');
  vi.setSystemTime(time);
  expect(await isCountDue()).toBe(expected);
});

test("an outlet closes by its own hours, whatever the store's are", async () => {
  const { call, database } = store;
  await call.cash.recordDrawerCash('IN', 1000, 'Modal');
  updateWhere(database, 'business_profile', { opening_hours_json: monday({ close: '22:00' }) }, '1', []);
  expect(await isCountDue()).toBe(false);
  updateWhere(database, 'locations', { opening_hours_json: monday({}) }, '1', []);
  expect(await isCountDue()).toBe(true);
});

test('only a count after closing time is the last of the day', async () => {
  const { call } = store;
  await call.cash.recordDrawerCash('IN', 1000, 'Modal');
  await call.cash.countDailyDrawer(1000, '');
  vi.setSystemTime('2026-01-05T14:30:00Z');
  expect(await isCountDue()).toBe(true);
  await call.cash.countDailyDrawer(1000, '');
  vi.setSystemTime('2026-01-05T15:00:00Z');
  expect(await isCountDue()).toBe(false);
});

test('the reminder to count can be put aside for a day, or for good', async () => {
  const { call } = store;
  vi.setSystemTime('2026-01-05T15:00:00Z');
  await call.cash.recordDrawerCash('IN', 1000, 'Modal');
  await call.cash.skipCloseStoreReminderToday();
  expect(await isCountDue()).toBe(false);
  vi.setSystemTime('2026-01-06T15:00:00Z');
  await call.cash.recordDrawerCash('IN', 1000, 'Modal');
  expect(await isCountDue()).toBe(true);
  await call.cash.saveCashDisplaySettings({ countCard: false });
  expect(await isCountDue()).toBe(false);
});

test('the daily drawer is for who takes money, and has no shift of their own', async () => {
  const { call } = store;
  const usesDailyDrawer = async () => (await call.cash.loadDrawerNotices()).usesDailyDrawer;
  expect(await usesDailyDrawer()).toBe(true);
  await call.cash.openShift(0);
  expect(await usesDailyDrawer()).toBe(false);
  workAs(store, addStaff(store, 'Cici', 'GUDANG'));
  expect(await usesDailyDrawer()).toBe(false);
});
