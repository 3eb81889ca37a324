import { beforeEach, expect, test, vi } from 'vitest';
import { findRow, insertRow, updateKeepingTime } from '../core/database/rows.ts';
import { schemaContract } from '../core/schema/contract.ts';
import { readSyncFlag, setSyncFlag } from '../core/sync-settings.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { openMemoryDatabase, openWorkshop, type TestStore } from '../testing/test-store.ts';
import { autoMergeCustomers } from './auto-merge.ts';
import { repointOpenRecords } from './open-records.ts';

const now = '2026-03-02T01:00:00.000Z';
const stamps = { created_at: '2026-01-01', updated_at: '2026-01-01' };

let store: TestStore;
beforeEach(() => {
  vi.setSystemTime(now);
  store = openWorkshop();
});

/** Days of January 2026 tell which record is older and which was edited last. */
const add = (id: string, phone: string | null, created: number, edited: number, change = {}) =>
  addCustomer(store, id, {
    id,
    phone,
    created_at: `2026-01-0${created}`,
    updated_at: `2026-01-0${edited}`,
    ...change,
  });

const customer = (id: string) => findRow(store.database, 'customers', id);
const survivorOf = (id: string) => customer(id)?.merged_into;

test('the oldest record of a person goes on, with the newest contact data and its own agreements', () => {
  const member = { member_no: 'M1', member_since: '2026-01-03' };
  add('old', '0812345678', 1, 1, { credit_limit: 500, notes: 'Lama' });
  add('middle', '+62 812-345-678', 2, 4, { email: 'ani@mail.id', notes: ' ', credit_limit: 900, tier: 'GOLD' });
  add('new', '62812345678', 3, 3, { address: 'Solo', notes: 'Baru', tier: 'SILVER', ...member });

  expect(autoMergeCustomers(store.database, { full: true })).toEqual({ merged: 2, chainFixes: 0 });
  expect(customer('old')).toMatchObject({
    name: 'middle',
    phone: '+62 812-345-678',
    email: 'ani@mail.id',
    address: 'Solo',
    notes: 'Baru',
    credit_limit: 500,
    tier: 'GOLD',
    ...member,
    merged_into: null,
    updated_at: now,
    version: 2,
  });
  expect(customer('middle')).toMatchObject({ merged_into: 'old', version: 2 });
  expect(customer('new')).toMatchObject({ merged_into: 'old', member_no: null });
  const entry = store.database.selectOne<{ after_json: string }>(
    "SELECT * FROM audit_logs WHERE action = 'MERGE_CUSTOMER_AUTO' AND entity_id = 'new'",
  );
  expect(entry).toMatchObject({ user_id: null, note: 'Digabung otomatis ke middle (no. HP sama)' });
  expect(JSON.parse(entry?.after_json ?? '')).toEqual({
    mergedInto: 'old',
    mainName: 'middle',
    updated: ['address', 'email', 'memberNo', 'memberSince', 'name', 'notes', 'phone', 'tier'],
    moved: {},
  });
});

test('a member keeps the number, and so does the other record', () => {
  add('old', '0812345678', 1, 1, { member_no: 'M1' });
  add('new', '0812345678', 2, 2, { member_no: 'M2' });
  autoMergeCustomers(store.database, { full: true });
  expect([customer('old')?.member_no, customer('new')?.member_no]).toEqual(['M1', 'M2']);
});

test('only live customers with a whole number are taken for one person', () => {
  add('customer-walk-in', '0812345678', 1, 1);
  add('deleted', '0812345678', 1, 1, { deleted_at: '2026-01-02' });
  add('alone', '0812345678', 1, 1);
  add('short', '12345', 1, 1);
  add('short too', '12345', 2, 2);
  expect(autoMergeCustomers(store.database, { full: true })).toEqual({ merged: 0, chainFixes: 0 });
});

test('work in progress follows the person, finished work stays', () => {
  const { database } = store;
  add('old', '0812345678', 1, 1);
  add('new', '0812345678', 2, 2);
  for (const status of ['OPEN', 'PAID']) {
    insertRow(database, 'receivables', { id: status, number: status, customer_id: 'new', at: '', status, ...stamps });
  }
  for (const status of ['RECEIVED', 'PICKED_UP']) {
    const order = { id: status, number: status, kind: 'WORKSHOP', received_at: '', status };
    insertRow(database, 'service_orders', { ...order, customer_id: 'new', ...stamps });
  }
  insertRow(database, 'vehicles', { id: 'beat', plate_key: 'B1', plate: 'B 1', customer_id: 'new', ...stamps });

  autoMergeCustomers(database, { full: true });
  const owners = (table: string) =>
    database.selectAll(`SELECT id, customer_id AS owner FROM ${table} ORDER BY customer_id DESC`);
  expect(owners('receivables')).toEqual([
    { id: 'OPEN', owner: 'old' },
    { id: 'PAID', owner: 'new' },
  ]);
  expect(owners('service_orders')).toEqual([
    { id: 'RECEIVED', owner: 'old' },
    { id: 'PICKED_UP', owner: 'new' },
  ]);
  expect(database.selectOne('SELECT customer_id, version FROM vehicles')).toEqual({ customer_id: 'old', version: 2 });
  expect(
    database.selectOne("SELECT after_json FROM audit_logs WHERE action = 'MERGE_CUSTOMER_AUTO'")?.after_json,
  ).toContain('"moved":{"openReceivables":1,"serviceOrders":1,"vehicles":1}');
});

test('in builds that hold carts, the cart learns its new customer', () => {
  const database = openMemoryDatabase(schemaContract('pos'));
  insertRow(database, 'customers', { id: 'old', name: 'Ani', ...stamps });
  for (const status of ['READY', 'COMPLETED']) {
    const cart_json = JSON.stringify({ customerId: 'new', customerName: 'Ani 2', lines: [] });
    insertRow(database, 'held_sales', { id: status, user_id: 'u', customer_id: 'new', status, cart_json, ...stamps });
  }
  expect(repointOpenRecords(database, 'new', 'old', now)).toEqual(new Map([['heldSales', 1]]));
  expect(database.selectAll('SELECT customer_id, cart_json FROM held_sales ORDER BY status DESC')).toEqual([
    { customer_id: 'old', cart_json: '{"customerId":"old","customerName":"Ani","lines":[]}' },
    { customer_id: 'new', cart_json: '{"customerId":"new","customerName":"Ani 2","lines":[]}' },
  ]);
});

test('in laundries, only packages with something left follow the customer', () => {
  const database = openMemoryDatabase(schemaContract('laundry'));
  for (const id of ['old', 'new']) insertRow(database, 'customers', { id, name: id, ...stamps });
  const txn = { customer_id: 'new', package_id: 'p', at: '', ...stamps };
  const grant = (id: string, expires_at: string) =>
    insertRow(database, 'laundry_quota_txns', { id, kind: 'GRANT', qty_milli: 2000, expires_at, ...txn });
  const use = (grant_id: string, qty_milli: number) =>
    insertRow(database, 'laundry_quota_txns', { id: `use ${grant_id}`, kind: 'USE', qty_milli, grant_id, ...txn });
  grant('fresh', '2027-01-01');
  use('fresh', -500);
  grant('used up', '2027-01-01');
  use('used up', -2000);
  grant('expired', '2026-01-01');
  expect(repointOpenRecords(database, 'new', 'old', now)).toEqual(new Map([['quotaGrants', 1]]));
  expect(database.selectAll("SELECT id FROM laundry_quota_txns WHERE customer_id = 'old'")).toEqual([{ id: 'fresh' }]);
});

test('whoever was merged before follows to the new survivor, and other devices can read why', () => {
  add('a', '0812345678', 1, 1);
  add('b', '0812345678', 2, 2);
  add('c', null, 3, 3, { merged_into: 'b' });
  autoMergeCustomers(store.database, { full: true });
  expect(survivorOf('c')).toBe('a');
  expect(store.database.selectAll('SELECT * FROM customer_chain_fixes')).toMatchObject([
    { customer_id: 'c', old_merged_into: 'b', new_merged_into: 'a', at: now, reason: 'MERGE_REPOINT' },
  ]);
});

test('a chain that two devices made together is mended once', () => {
  add('a', null, 1, 1);
  add('b', null, 2, 2, { merged_into: 'a' });
  add('c', null, 3, 3, { merged_into: 'b' });
  add('x', null, 1, 1, { merged_into: 'y' });
  add('y', null, 1, 1, { merged_into: 'x' });
  expect(autoMergeCustomers(store.database)).toEqual({ merged: 0, chainFixes: 1 });
  expect(survivorOf('c')).toBe('a');
  expect(store.database.selectOne('SELECT id, reason FROM customer_chain_fixes')).toEqual({
    // Other devices derive this id too.
    id: '770523d4-1947-8b14-8ae6-11187cd96601',
    reason: 'CHAIN_FIX',
  });
  expect(autoMergeCustomers(store.database)).toEqual({ merged: 0, chainFixes: 0 });
});

test('an ordinary run looks only at customers that changed', () => {
  const { database } = store;
  add('a', '0812345678', 1, 1);
  add('b', '0857222333', 2, 1);
  autoMergeCustomers(database);
  // It comes from another device and is older than what was seen last, so that only the id leads to it.
  setSyncFlag(database, 'applying', '1');
  updateKeepingTime(database, 'customers', { phone: '0812345678' }, "id = 'b'", []);
  expect(autoMergeCustomers(database)).toMatchObject({ merged: 0 });
  expect(autoMergeCustomers(database, { ids: ['b'] })).toMatchObject({ merged: 1 });
});

test('a run that fails leaves everything as it was', () => {
  const { database } = store;
  add('a', '0812345678', 1, 1);
  add('b', '0812345678', 2, 2);
  database.execute("CREATE TRIGGER broken BEFORE INSERT ON audit_logs BEGIN SELECT raise(ABORT, 'disk full'); END");
  expect(autoMergeCustomers(database, { full: true })).toBeNull();
  expect(survivorOf('b')).toBeNull();
  database.execute('DROP TRIGGER broken');
  expect(autoMergeCustomers(database)).toMatchObject({ merged: 1 });
});

test('repairs are forgotten after 90 days, and no other device is told', () => {
  const { database } = store;
  setSyncFlag(database, 'enabled', '1');
  const fix = { customer_id: 'c', old_merged_into: 'b', new_merged_into: 'a' };
  insertRow(database, 'customer_chain_fixes', { id: 'old', at: '2025-12-02T00:59:59.999Z', ...fix });
  insertRow(database, 'customer_chain_fixes', { id: 'young', at: '2025-12-02T01:00:00.000Z', ...fix });
  autoMergeCustomers(database, { full: true });
  expect(database.selectAll('SELECT id FROM customer_chain_fixes')).toEqual([{ id: 'young' }]);
  expect(database.selectAll("SELECT id FROM sync_outbox WHERE op = 'DELETE'")).toEqual([]);
  expect(readSyncFlag(database, 'applying')).toBe('0');
});
