import { beforeEach, expect, test, vi } from 'vitest';
import { finishWork } from '../../core/long-work.ts';
import { writeSetting } from '../../core/settings.ts';
import { updateSyncSettings } from '../../core/sync-settings.ts';
import { addCustomer } from '../../testing/test-customers.ts';
import { openWorkshop, type TestStore } from '../../testing/test-store.ts';
import { takePayment } from '../../testing/test-takings.ts';
import { birthdaysOfTheWeek } from './birthday-rewards.ts';
import { runBirthdayRewards, runDailyLoyalty } from './daily-loyalty.ts';
import { addLoyaltyPoints, loyaltyPointsBalance } from './loyalty-points.ts';

let store: TestStore;
beforeEach(() => {
  vi.setSystemTime('2026-03-02T01:00:00Z');
  store = openWorkshop();
  writeSetting(store.database, 'loyalty', { enabled: true, expiryMonths: 12, tiers }, longAgo);
});

const birthdayVoucher = { kind: 'AMOUNT', value: 20_000, minSpend: 0, validDays: 7, maxDiscount: null };
const tiers = [
  { key: 'SILVER', name: 'Silver', minSpendYear: 0, multiplierBps: 10_000 },
  { key: 'GOLD', name: 'Gold', minSpendYear: 5_000_000, multiplierBps: 12_500, birthdayPoints: 50, birthdayVoucher },
];

const runDay = () => finishWork(runDailyLoyalty(store.services));
const book = (customerId: string, points: number, at: string, refType = 'sale') =>
  addLoyaltyPoints(store.context, { customerId, points, kind: 'ADJUST', refType, note: '', at });
const balanceOf = (customerId: string) => loyaltyPointsBalance(store.database, customerId);
const expiries = () => store.database.selectAll("SELECT points, note FROM loyalty_ledger WHERE kind = 'EXPIRE'");

const [longAgo, lastMonth] = ['2025-02-01T01:00:00.000Z', '2026-02-01T01:00:00.000Z'];

test.each<[string, [number, string][], number]>([
  [
    'what was spent since is not lost twice',
    [
      [500, longAgo],
      [-200, lastMonth],
    ],
    300,
  ],
  [
    'the oldest points are spent first',
    [
      [500, longAgo],
      [200, lastMonth],
      [-100, lastMonth],
    ],
    400,
  ],
  [
    'a debt of points does not grow',
    [
      [500, longAgo],
      [-600, lastMonth],
    ],
    0,
  ],
  ['the whole day a year ago counts', [[500, '2025-03-01T17:00:00.000Z']], 0],
  ['one moment earlier is too early', [[500, '2025-03-01T16:59:59.999Z']], 500],
])('of old points, %s', async (_, bookings, expired) => {
  const ani = addCustomer(store, 'Ani');
  for (const [points, at] of bookings) book(ani, points, at);
  const before = balanceOf(ani);
  for (let run = 0; run < 2; run++) {
    await runDay();
    // As if the app had been closed before it could note the day.
    store.database.execute("DELETE FROM settings WHERE key = 'crm.daily'");
  }
  expect(balanceOf(ani)).toBe(before - expired);
  expect(expiries()).toEqual(
    expired > 0 ? [{ points: -expired, note: 'Poin kedaluwarsa (diperoleh sebelum 2025-03-02)' }] : [],
  );
});

test('points that a merge moved expire once, with those of the other record', async () => {
  const ani = addCustomer(store, 'Ani');
  const double = addCustomer(store, 'Bu Ani');
  book(double, 500, longAgo);
  book(ani, 200, lastMonth);
  await store.call.customers.mergeWhenOnline(ani, double);
  await runDay();
  expect(balanceOf(ani)).toBe(200);
});

test('two devices that have not met let the same points expire by the same booking', async () => {
  const idOnDevice = async () => {
    const ani = addCustomer(store, 'Ani', { id: 'ani' });
    book(ani, 500, longAgo);
    book(ani, 100, '2025-03-02T01:02:00.000Z');
    book(ani, 200, lastMonth);
    await runDay();
    return store.database.selectOne("SELECT id FROM loyalty_ledger WHERE kind = 'EXPIRE'");
  };
  const first = await idOnDevice();
  vi.setSystemTime('2026-03-02T01:05:00Z');
  store = openWorkshop();
  writeSetting(store.database, 'loyalty', { enabled: true }, longAgo);
  expect(await idOnDevice()).toEqual(first);
});

test('a device that shares its data first hears of the others', async () => {
  const ani = addCustomer(store, 'Ani');
  book(ani, 500, longAgo);
  updateSyncSettings(store.database, { enabled: true, lastPullAt: '2026-03-01T16:59:59.999Z' });
  await runDay();
  expect(balanceOf(ani)).toBe(500);
  // Midnight in Jakarta.
  updateSyncSettings(store.database, { lastPullAt: '2026-03-01T17:00:00.000Z' });
  await runDay();
  expect(balanceOf(ani)).toBe(0);
});

test('a clock that once stands a year ahead takes nobody the points', async () => {
  const ani = addCustomer(store, 'Ani');
  await runDay();
  book(ani, 500, lastMonth);
  vi.setSystemTime('2027-03-03T01:00:00Z');
  await runDay();
  expect(balanceOf(ani)).toBe(500);
  vi.setSystemTime('2027-03-04T01:00:00Z');
  await runDay();
  expect(balanceOf(ani)).toBe(0);
});

test('once a day, members come to the tier of their last year', async () => {
  const { database, services } = store;
  const rich = addCustomer(store, 'Ani');
  const past = addCustomer(store, 'Budi', { tier: 'GOLD' });
  const staff = addCustomer(store, 'Citra', { tier: 'OLD', flags_json: '{"staffKasbon":{}}' });
  const sale = takePayment(store, { TRANSFER: 5_000_000 });
  database.execute('UPDATE sales SET customer_id = ? WHERE id = ?', [rich, sale]);
  const tiersNow = () =>
    Object.fromEntries(database.selectAll('SELECT id, tier FROM customers').map(({ id, tier }) => [id, tier]));

  const session = services.session;
  services.session = null;
  await runDay();
  expect(tiersNow()).toMatchObject({ [rich]: null });
  services.session = session;
  await runDay();
  expect(tiersNow()).toEqual({ [rich]: 'GOLD', [past]: 'SILVER', [staff]: 'OLD' });
  database.execute("UPDATE customers SET tier = 'OLD'");
  await runDay();
  expect(tiersNow()).toMatchObject({ [rich]: 'OLD' });
});

test('a change of the programme brings its tiers that day, and takes old points on the next', async () => {
  const { call, database } = store;
  book(addCustomer(store, 'Ani'), 500, longAgo);
  writeSetting(database, 'loyalty', { enabled: false, tiers });
  updateSyncSettings(database, { enabled: true, lastPullAt: longAgo });
  await runDay();
  await call.customers.savePointsProgramme({ enabled: true });
  updateSyncSettings(database, { lastPullAt: '2026-03-02T01:00:00.000Z' });
  // As on a phone whose day begins only now.
  database.execute("DELETE FROM settings WHERE key = 'crm.daily'");
  await runDay();
  expect(database.selectAll('SELECT tier, points FROM customers')).toEqual([{ tier: 'SILVER', points: 500 }]);
  vi.setSystemTime('2026-03-03T01:00:00Z');
  updateSyncSettings(database, { lastPullAt: '2026-03-03T01:00:00.000Z' });
  await runDay();
  expect(database.selectAll('SELECT points FROM customers')).toEqual([{ points: 0 }]);
});

test('a birthday is rewarded once, whichever device and day of its week', async () => {
  const { database, services } = store;
  vi.setSystemTime('2026-01-03T01:00:00Z');
  addCustomer(store, 'Ani', { id: 'ani', tier: 'GOLD', birth_date: '1990-12-30' });
  addCustomer(store, 'Budi', { id: 'budi', tier: 'SILVER', birth_date: '1990-12-30' });
  addCustomer(store, 'Citra', { id: 'citra', tier: 'GOLD', birth_date: '1990-12-27' });
  for (let run = 0; run < 2; run++) await finishWork(runBirthdayRewards(services));
  expect(database.selectAll('SELECT id, customer_id, points, note, ref_id FROM loyalty_ledger')).toEqual([
    {
      id: '600d6fd6-9eb1-8dd1-8de1-0478eb310ab3',
      customer_id: 'ani',
      points: 50,
      note: 'Bonus ulang tahun 2025 (Gold)',
      ref_id: '2025',
    },
  ]);
  expect(database.selectAll('SELECT code, customer_id, value, note FROM loyalty_vouchers')).toEqual([
    { code: 'B9LVG784', customer_id: 'ani', value: 20_000, note: 'Voucher ulang tahun 2025' },
  ]);
});

test('who is merged in the week of their birthday keeps the birthday, and has one reward', async () => {
  const { call, database, services } = store;
  const main = addCustomer(store, 'Ani', { tier: 'GOLD' });
  const double = addCustomer(store, 'Bu Ani', { tier: 'GOLD', birth_date: '1990-03-01' });
  await finishWork(runBirthdayRewards(services));
  await call.customers.mergeWhenOnline(main, double);
  expect(await call.customers.getCustomer(main)).toMatchObject({ birthDate: '1990-03-01' });
  await finishWork(runBirthdayRewards(services));
  expect(balanceOf(main)).toBe(50);
  expect(database.selectAll('SELECT customer_id FROM loyalty_vouchers')).toEqual([{ customer_id: main }]);
});

test.each([
  ['2024-02-28', false],
  ['2024-02-29', true],
  ['2025-02-27', false],
  ['2025-02-28', true],
  ['2025-03-06', true],
  ['2025-03-07', false],
])('on %s somebody born on 29 February has their week: %s', (today, isTheirs) => {
  expect(birthdaysOfTheWeek(new Date(`${today}T12:00`)).has('02-29')).toBe(isTheirs);
});
