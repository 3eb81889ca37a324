import { beforeEach, expect, test, vi } from 'vitest';
import { debtStatusLabel } from '../core/debts.ts';
import { currentLocationId } from '../core/location.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addReceivable } from '../testing/test-debts.ts';
import { addOrder } from '../testing/test-orders.ts';
import { addGoods } from '../testing/test-products.ts';
import { expectRefusals, sell } from '../testing/test-sales.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import type { ReceivableSearch } from './receivable-list.ts';

let store: TestStore;
let tono: string;

beforeEach(() => {
  // Six in the morning, when it is still yesterday in London.
  vi.setSystemTime('2026-03-01T23:00:00Z');
  store = openWorkshop();
  tono = addCustomer(store, 'Tono', { phone: '0812-3456-7890' });
});

const list = (change: Partial<ReceivableSearch> = {}) =>
  store.call.receivables.listReceivables({ tab: 'OPEN', search: '', branch: null, limit: 100, ...change });
const amounts = async (change: Partial<ReceivableSearch>) =>
  (await list(change)).receivables.map(({ amount }) => amount);

test('what customers owe is listed by its day, and summed up whatever is searched for', async () => {
  const siti = addCustomer(store, 'Siti');
  const add = (customerId: string, amount: number, due_date: string | null, status = 'OPEN') =>
    addReceivable(store, customerId, { amount, due_date, status });
  add(tono, 1, null);
  add(tono, 2, '2026-03-02');
  add(siti, 4, '2026-03-01T10:00:00.000Z');
  add(siti, 8, '2025-12-31');
  add(siti, 16, '2025-01-01', 'PAID');
  add(tono, 32, '2025-01-01', 'CANCELLED');

  const all = await list({ tab: 'ALL' });
  expect(all.receivables.map((debt) => [debt.amount, debtStatusLabel(debt)])).toEqual([
    [8, 'Lewat 61 hari'],
    [4, 'Lewat 1 hari'],
    [2, 'Jatuh tempo 2 Maret 2026'],
    [1, 'Tanpa jatuh tempo'],
    [16, 'Lunas'],
    [32, 'Dibatalkan'],
  ]);
  const totals = { totalOutstanding: 15, overdueOutstanding: 12, openCount: 4 };
  expect(all).toMatchObject(totals);
  expect(await list({ tab: 'PAID', search: 'nobody' })).toMatchObject({ ...totals, receivables: [] });
  expect(await amounts({ tab: 'OVERDUE' })).toEqual([8, 4]);
  expect(await amounts({ search: ' siti ' })).toEqual([8, 4]);
  expect(await amounts({ search: '3456', limit: 1 })).toEqual([2]);
  for (const search of ['08123456', '+62 812 3456']) expect(await amounts({ search })).toEqual([2, 1]);
});

test('the debts of one customer are not those of a namesake, but those of every record of theirs', async () => {
  const [double, namesake] = [addCustomer(store, 'Pak Tono'), addCustomer(store, 'Tono Wijaya')];
  addReceivable(store, tono, { amount: 1 });
  addReceivable(store, double, { amount: 2, paid_amount: 2, status: 'PAID' });
  addReceivable(store, namesake, { amount: 4 });
  await store.call.customers.mergeWhenOnline(tono, double);
  const found = await list({ tab: 'ALL', customerId: tono });
  expect(found).toMatchObject({ totalOutstanding: 1, openCount: 1 });
  expect(found.receivables.map(({ amount }) => amount)).toEqual([1, 2]);
});

test('a debt belongs to the outlet of its sale, and is found from everywhere', async () => {
  const { database, call } = store;
  const main = currentLocationId(database);
  const east = addOutlet(store, 'Timur');
  const bolt = addGoods(store, { name: 'Baut', sellPrice: 1000 });
  const old = addReceivable(store, tono, { amount: 5 });
  const { saleId } = await sell(store, [[bolt, 7000]], { customerId: tono, payments: [] });
  database.execute('UPDATE sales SET location_id = ? WHERE id = ?', [east, saleId]);
  const soldInEast = database.selectOne('SELECT id FROM receivables WHERE sale_id = ?', [saleId]) as { id: string };

  expect(await list()).toMatchObject({ seesSeveralOutlets: true, totalOutstanding: 5 });
  expect(await list({ branch: east })).toMatchObject({ totalOutstanding: 7000 });
  expect(await amounts({ branch: 'ALL' })).toEqual([5, 7000]);
  const found = await list({ search: 'tono' });
  expect(found).toMatchObject({ totalOutstanding: 7005 });
  expect(found.receivables.map(({ branchName }) => branchName)).toEqual(['Toko Utama', 'Timur']);

  workAs(store, addStaff(store, 'Dewi', 'SUPERVISOR', { location_ids_json: JSON.stringify([east]) }));
  expect(await list()).toMatchObject({ seesSeveralOutlets: false, receivables: [], totalOutstanding: 0 });
  expect(await amounts({ branch: 'ALL' })).toEqual([7000]);
  // The customer's own page names the whole debt.
  expect(await list({ customerId: tono })).toMatchObject({ totalOutstanding: 7000, owedElsewhere: 5 });
  await expect(list({ branch: main })).rejects.toMatchObject({ code: 'LOCATION_NOT_ALLOWED' });
  expect(await call.receivables.getReceivableDetail(soldInEast.id)).toMatchObject({ phone: '0812-3456-7890' });
  await expect(call.receivables.getReceivableDetail(old)).rejects.toThrow('Dokumen ini milik cabang Toko Utama');
  await expect(call.receivables.getReceivableDetail('gone')).rejects.toThrow('Piutang tidak ditemukan');
});

test('of several debts, each names the vehicle for which it is', async () => {
  const goods = addGoods(store, { sellPrice: 1000 });
  const sellOnCredit = async () => (await sell(store, [[goods, 1000]], { customerId: tono, payments: [] })).saleId;
  addOrder(store, { sale_id: await sellOnCredit(), details: { plate: 'B 1 AA' } });
  addOrder(store, { prepaid_sale_id: await sellOnCredit(), details: { plate: 'B 2 BB' } });
  await sellOnCredit();
  const { receivables } = await list();
  expect(receivables.map(({ plate }) => plate).sort()).toEqual(['B 1 AA', 'B 2 BB', null]);
  for (const { id, plate } of receivables) {
    expect(await store.call.receivables.getReceivableDetail(id)).toMatchObject({ receivable: { plate } });
  }
});

test('notes tell what was agreed, the newest first', async () => {
  const { call } = store;
  const debt = addReceivable(store, tono);
  let text = 'x'.repeat(1001);
  const set = (next: string) => () => {
    text = next;
  };
  await expectRefusals(store, () => call.receivables.addReceivableNote(debt, text), [
    ['VALIDATION', 'Catatan maksimal 1000 karakter', set('  ')],
    ['VALIDATION', 'Catatan wajib diisi', set(` ${'x'.repeat(1000)} `)],
  ]);
  await call.receivables.addReceivableNote(debt, text);
  await call.receivables.addReceivableNote(debt, 'Janji Jumat');
  const { notes } = await call.receivables.getReceivableDetail(debt);
  expect(notes.map(({ note, userName }) => [note.length, userName])).toEqual([
    [11, 'Ani'],
    [1000, 'Ani'],
  ]);
});
