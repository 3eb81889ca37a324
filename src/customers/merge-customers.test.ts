import { beforeEach, expect, test, vi } from 'vitest';
import { walkInCustomer } from '../core/config/walk-in-customer.ts';
import { findRow, insertRow } from '../core/database/rows.ts';
import { updateSyncSettings } from '../core/sync-settings.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { storedData } from '../testing/test-sales.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { addLoyaltyPoints } from './loyalty/loyalty-points.ts';
import type { MergePreview } from './merge-customers.ts';
import { mergeSummary } from './merge-texts.ts';
import { addCustomerCredit } from './store-credit.ts';

let store: TestStore;
beforeEach(() => {
  vi.setSystemTime('2026-03-02T01:00:00Z');
  store = openWorkshop();
});

const customer = (id: string) => findRow(store.database, 'customers', id);

test('balance and points go by bookings on both sides, work in progress goes along, the rest stays', async () => {
  const { database, context, call } = store;
  const ani = addCustomer(store, 'Ani', { phone: '', address: 'Jl. Merdeka 1' });
  const double = addCustomer(store, 'Bu Ani', { phone: '0812345678', email: 'ani@mail.id', member_no: 'M1' });
  const earlier = addCustomer(store, 'Ani lama', { merged_into: double });
  const booking = { customerId: double, refType: 'import_opening', note: '' };
  addCustomerCredit(context, { ...booking, amount: 50_000, kind: 'TOPUP' });
  addLoyaltyPoints(context, { ...booking, points: 120, kind: 'EARN' });
  for (const [id, status] of Object.entries({ open: 'OPEN', paid: 'PAID' })) {
    const stamps = { at: '', created_at: '', updated_at: '' };
    insertRow(database, 'receivables', { id, number: id, customer_id: double, amount: 9_000, status, ...stamps });
  }

  const { preview } = await call.customers.loadMergeDialog(ani, '', { mainId: ani, mergedId: double });
  expect(preview).toMatchObject({ credit: 50_000, points: 120, openReceivables: 1, openReceivablesAmount: 9_000 });
  expect(await call.customers.mergeWhenOnline(ani, double)).toEqual({
    mainId: ani,
    moved: { credit: 50_000, mergedBefore: 1, openReceivables: 1, points: 120 },
  });
  const bookings = (table: string, value: string) =>
    database.selectAll(
      `SELECT customer_id AS id, ${value} AS value, note FROM ${table} WHERE ref_type = 'customer_merge' ORDER BY ${value}`,
    );
  const given = { id: double, note: 'Digabung ke Ani' };
  const taken = { id: ani, note: 'Gabungan dari Bu Ani' };
  expect(bookings('customer_credits', 'amount')).toEqual([
    { value: -50_000, ...given },
    { value: 50_000, ...taken },
  ]);
  expect(bookings('loyalty_ledger', 'points')).toEqual([
    { value: -120, ...given },
    { value: 120, ...taken },
  ]);
  expect(customer(double)).toMatchObject({ merged_into: ani, member_no: null, points: 0, version: 2 });
  // An empty phone number is an answer; an address that is there stays.
  expect(customer(ani)).toMatchObject({
    phone: '',
    email: 'ani@mail.id',
    address: 'Jl. Merdeka 1',
    member_no: 'M1',
    points: 120,
    version: 2,
  });
  expect(customer(earlier)).toMatchObject({ merged_into: ani });
  expect(await call.customers.getCustomer(ani)).toMatchObject({ credit: 50_000 });
  expect(
    JSON.parse(
      String(database.selectOne("SELECT after_json FROM audit_logs WHERE action = 'MERGE_CUSTOMER'")?.after_json),
    ),
  ).toMatchObject({ mergedInto: ani, filled: ['email', 'memberNo', 'memberSince'], moved: { points: 120 } });
});

test('before a merge it is told which limit and note are hidden with the other record', async () => {
  const maju = addCustomer(store, 'CV Maju', { credit_limit: 2_000_000, notes: 'Bayar tiap tanggal 5' });
  const double = addCustomer(store, 'CV Maju Jaya', { credit_limit: 5_000_000, notes: 'Bayar tiap tanggal 5 ' });
  const plain = addCustomer(store, 'Maju');
  const told = async (mainId: string, mergedId: string) => {
    const { preview } = await store.call.customers.loadMergeDialog(mainId, '', { mainId, mergedId });
    return mergeSummary(preview as MergePreview).filter((line) => line.startsWith('Tidak ikut'));
  };
  expect(await told(maju, double)).toEqual(['Tidak ikut: limit piutang Rp5.000.000']);
  expect(await told(plain, maju)).toEqual(['Tidak ikut: limit piutang Rp2.000.000, catatan Bayar tiap tanggal 5']);
  expect(await told(maju, plain)).toEqual([]);
});

test('two members keep their numbers, one learns phone and address, and nothing is booked where nothing is', async () => {
  const ani = addCustomer(store, 'Ani', { member_no: 'M1' });
  const contact = { phone: '0812345678', address: 'Jl. Merdeka 1' };
  const double = addCustomer(store, 'Bu Ani', { member_no: 'M2', ...contact });
  expect(await store.call.customers.mergeWhenOnline(ani, double)).toEqual({ mainId: ani, moved: {} });
  expect([customer(ani)?.member_no, customer(double)?.member_no]).toEqual(['M1', 'M2']);
  expect(customer(ani)).toMatchObject(contact);
});

test('who may not be merged is left alone, and the dialog says why', async () => {
  const ani = addCustomer(store, 'Ani');
  const merged = addCustomer(store, 'Bu Ani', { merged_into: ani });
  const budi = addCustomer(store, 'Budi');
  addCustomer(store, 'Umum', { id: walkInCustomer.id });
  const before = storedData(store);
  for (const [mainId, mergedId, problem] of [
    [ani, ani, 'Pilih dua pelanggan yang berbeda'],
    [
      ani,
      walkInCustomer.id,
      'Pelanggan umum dipakai bersama untuk order tanpa nama dan tidak dapat diubah, dihapus, atau digabung',
    ],
    [budi, merged, 'Pelanggan Bu Ani sudah digabung ke pelanggan lain'],
    [budi, '?', 'Pelanggan tidak ditemukan'],
  ] as const) {
    await expect(store.call.customers.mergeWhenOnline(mainId, mergedId)).rejects.toThrow(problem);
    expect(await store.call.customers.loadMergeDialog(ani, '', { mainId, mergedId })).toMatchObject({
      preview: { problem },
    });
  }
  expect(storedData(store)).toEqual(before);

  updateSyncSettings(store.database, { enabled: true });
  await expect(store.call.customers.mergeWhenOnline(ani, budi)).rejects.toMatchObject({ code: 'MERGE_OFFLINE' });
  updateSyncSettings(store.database, { enabled: false });
  workAs(store, addStaff(store, 'Citra', 'CASHIER'));
  await expect(store.call.customers.mergeWhenOnline(ani, budi)).rejects.toMatchObject({
    code: 'FORBIDDEN',
    message: 'Menggabungkan pelanggan memerlukan hak kelola keuangan',
  });
  expect(customer(budi)).toMatchObject({ merged_into: null });
});

test('those with the same number are the first to be offered', async () => {
  const ani = addCustomer(store, 'Ani', { phone: '0812345678', created_at: '2026-01-01' });
  addCustomer(store, 'Bu Ani', { phone: '+62 812-345-678', created_at: '2026-01-02' });
  addCustomer(store, 'Budi', { created_at: '2026-01-03' });
  const offered = async (search: string) =>
    (await store.call.customers.loadMergeDialog(ani, search, null)).candidates.map(({ name, hasSamePhone }) => [
      name,
      hasSamePhone,
    ]);
  expect(await offered('')).toEqual([
    ['Bu Ani', true],
    ['Budi', false],
  ]);
  expect(await offered('bud')).toEqual([['Budi', false]]);
});
