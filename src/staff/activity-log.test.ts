import { beforeEach, expect, test, vi } from 'vitest';
import type { ActivityAction } from '../core/activity-labels.ts';
import { writeAuditLog } from '../core/audit.ts';
import { updateWhere } from '../core/database/rows.ts';
import { currentLocationId, manageOutlet } from '../core/location.ts';
import { writeSetting } from '../core/settings.ts';
import { addLoyaltyPoints } from '../customers/loyalty/loyalty-points.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addOrder, addOrderLine, pickup } from '../testing/test-orders.ts';
import { addGoods } from '../testing/test-products.ts';
import { sell } from '../testing/test-sales.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore, testPin } from '../testing/test-store.ts';
import type { ActivityFilter, ActivitySearch } from './activity-log.ts';
import { activityDetails, activityTitle, isSensitiveActivity } from './activity-text.ts';

let store: TestStore;
let owner: string;

beforeEach(() => {
  // Half past six in the morning in Jakarta, when it is still yesterday in UTC.
  vi.setSystemTime('2026-03-01T23:30:00Z');
  store = openWorkshop();
  owner = store.context.session.userId;
  store.database.execute('DELETE FROM audit_logs');
});

const everything: ActivitySearch = { days: 1, userId: null, locationId: null, loginsOnly: false, limit: 100 };
const note = (note: string, at?: string, userId: string | null = owner, action: ActivityAction = 'UPDATE') =>
  writeAuditLog(store.database, userId, action, 'items', { note, at });
const notes = async (filter: Partial<ActivityFilter> = {}) =>
  (await store.call.staff.loadActivityLog({ ...everything, ...filter })).entries.map((entry) => entry.note);

test('the period begins at local midnight and allows for clocks that run ahead', async () => {
  note('too far ahead', '2026-03-01T23:31:00.001Z');
  note('ahead', '2026-03-01T23:30:30.000Z');
  note('first of the day', '2026-03-01T17:00:00.000Z');
  note('later with the same time', '2026-03-01T17:00:00.000Z');
  note('yesterday', '2026-03-01T16:59:59.999Z');
  note('six days ago', '2026-02-23T17:00:00.000Z');
  note('a week ago', '2026-02-23T16:59:59.999Z');

  const today = ['ahead', 'later with the same time', 'first of the day'];
  expect(await notes()).toEqual(today);
  expect(await notes({ days: 7 })).toEqual([...today, 'yesterday', 'six days ago']);
  expect(await notes({ days: 30 })).toHaveLength(6);
});

test('the log can be narrowed to a person, an outlet and logins', async () => {
  const east = addOutlet(store, 'Timur');
  const budi = addStaff(store, 'Budi', 'CASHIER');
  note('owner');
  note('login', undefined, budi, 'LOGIN');
  manageOutlet(store.database, east);
  note('east', undefined, budi);

  expect(await notes({ userId: budi })).toEqual(['east', 'login']);
  expect(await notes({ userId: budi, locationId: east })).toEqual(['east']);
  expect(await notes({ loginsOnly: true })).toEqual(['login']);
});

test('whoever is responsible for some outlets sees only what happened there', async () => {
  const main = currentLocationId(store.database);
  const east = addOutlet(store, 'Timur');
  const manager = addStaff(store, 'Budi', 'MANAGER', { location_ids_json: JSON.stringify([east]) });
  note('main');
  manageOutlet(store.database, east);
  note('east');
  expect((await store.call.staff.loadActivityLog(everything)).outlets.map(({ id }) => id)).toEqual([main, east]);

  workAs(store, manager);
  const log = await store.call.staff.loadActivityLog(everything);
  expect(log).toMatchObject({
    entries: [{ note: 'east' }],
    staff: [{ name: 'Ani' }, { name: 'Budi' }],
    outlets: [{ id: east }],
  });
  expect(await notes({ locationId: main })).toEqual([]);

  workAs(store, addStaff(store, 'Sari', 'CASHIER'));
  await expect(notes()).rejects.toMatchObject({ code: 'FORBIDDEN' });
});

test('an entry reads like a sentence, with codes where there is no word for them', async () => {
  const budi = addStaff(store, 'Budi', 'CASHIER');
  // From a phone with a later version.
  writeAuditLog(store.database, null, 'HATCH' as never, 'robots' as never);
  writeAuditLog(store.database, budi, 'PRICE_CHANGE', 'item_variants', { note: 'salah harga' });
  writeAuditLog(store.database, budi, 'CREATE', 'sales', { note: `Diskon disetujui oleh ${owner}` });
  updateWhere(store.database, 'users', { deleted_at: '2026-03-01T00:00:00.000Z' }, 'id = ?', [budi]);

  const { entries } = await store.call.staff.loadActivityLog(everything);
  expect(entries.map((entry) => [activityTitle(entry), activityDetails(entry)])).toEqual([
    ['Tambah · Transaksi', '2 Mar 06:30 · Budi · Toko Utama · Diskon disetujui oleh Ani'],
    ['Ubah harga · Harga', '2 Mar 06:30 · Budi · Toko Utama · salah harga'],
    ['HATCH · robots', '2 Mar 06:30 · Sistem · Toko Utama'],
  ]);
});

test('an entry says whose PIN allowed it, where that was somebody else’s, and how much came off an order', async () => {
  const { call } = store;
  const ready = addOrder(store, { status: 'READY' });
  addOrderLine(store, ready);
  const order = addOrder(store);
  const oil = addGoods(store, { name: 'Oli' });
  const [first, second] = [await sell(store, [[oil, 1000]]), await sell(store, [[oil, 1000]])];
  const approval = { username: 'ani', pin: testPin };
  workAs(store, addStaff(store, 'Budi', 'CASHIER'));
  await call.sales.voidSale(first.saleId, 'Salah barang', approval);
  await call.workshop.cancelWorkshopOrder(order, { reason: 'Tidak jadi', refundMethod: null, approval });
  const discount = { discount: { type: 'AMOUNT', value: 20_000 }, reason: 'Langganan' } as const;
  await call.serviceOrders.pickUpOrder(ready, pickup(30_000, { discount, supervisorCredentials: approval }));
  workAs(store, owner);
  await call.sales.voidSale(second.saleId, 'Salah harga');

  const { entries } = await call.staff.loadActivityLog(everything);
  const ends = entries.filter(({ action }) => ['VOID', 'CANCEL', 'DISCOUNT'].includes(action)).map(activityDetails);
  expect(ends.map((text) => text.replace(/^.* Toko Utama · /, ''))).toEqual([
    'Salah harga',
    'disetujui Ani · Diskon Rp 20.000: Langganan',
    'disetujui Ani · Tidak jadi',
    'disetujui Ani · Salah barang',
  ]);
});

test('an entry names what it is about as that is called today, and customers only for who may see them', async () => {
  const oil = addGoods(store, { name: 'Oli', sellPrice: 50_000 });
  const siti = addCustomer(store, 'Siti');
  store.database.execute('DELETE FROM audit_logs');
  const prices = { before: { sellPrice: 50_000 }, after: { sellPrice: 55_000 } };
  writeAuditLog(store.database, owner, 'PRICE_CHANGE', 'item_variants', { entityId: oil, ...prices });
  writeAuditLog(store.database, owner, 'UPDATE', 'customers', { entityId: siti });
  writeSetting(store.database, 'loyalty', { enabled: true });
  addLoyaltyPoints(store.context, { customerId: siti, points: 60, kind: 'EARN', refType: 'sale', note: '' });
  await store.call.customers.redeemPointsToBalance(siti, 50);
  updateWhere(store.database, 'items', { name: 'Oli MPX' }, "name = 'Oli'", []);
  const log = async () => (await store.call.staff.loadActivityLog(everything)).entries;
  expect((await log()).map(activityTitle)).toEqual([
    'Tambah · Penukaran poin Siti',
    'Ubah · Pelanggan Siti',
    'Ubah harga · Harga Oli MPX',
  ]);
  const [redeemed, , repriced] = (await log()).map(activityDetails);
  expect(redeemed).toMatch(/ · Tukar 50 poin$/);
  expect(repriced).toMatch(/^Rp50\.000 → Rp55\.000 · 2 Mar/);
  const permissions = store.context.session.permissions.filter((right) => right !== 'customers.view');
  store.services.session = { ...store.context.session, permissions, systemRole: null };
  expect((await log()).map(({ subject }) => subject)).toEqual([null, null, 'Oli MPX']);
});

test.each([
  ['UPDATE', 'users', true],
  ['LOGIN', 'users', false],
  ['CREATE', 'roles', true],
  ['UPDATE', 'items', false],
  ['PRICE_CHANGE', 'item_variants', true],
])('%s of %s deserves attention: %s', (action, entity, expected) => {
  expect(isSensitiveActivity({ action, entity })).toBe(expected);
});
