import { beforeEach, expect, test, vi } from 'vitest';
import { accountBalance, accountForPaymentMethod, ensureOutletDrawerAccount } from '../cash/cash-accounts.ts';
import { insertRow } from '../core/database/rows.ts';
import { currentLocationId, manageOutlet } from '../core/location.ts';
import { customPeriod, type PeriodSelection, selectPeriodPreset } from '../core/periods.ts';
import { nowIso } from '../core/time.ts';
import { commissionRule, sellWorkOf } from '../testing/test-commissions.ts';
import { addOrder, addOrderLine, pickup } from '../testing/test-orders.ts';
import { addService } from '../testing/test-products.ts';
import { expectRefusals } from '../testing/test-sales.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { addTables } from '../testing/test-tables.ts';

// "Bulan ini" on 15 March 2026 in Jakarta.
const [periodFrom, periodTo] = ['2026-02-28T17:00:00.000Z', '2026-03-15T16:59:59.999Z'];

let store: TestStore;
let joko: string;
let drawer: string;
let tuneUp: string;
beforeEach(async () => {
  vi.setSystemTime('2026-03-15T10:00:00Z');
  store = openWorkshop();
  joko = addStaff(store, 'Joko', 'PETUGAS');
  drawer = accountForPaymentMethod(store.database, 'CASH');
  tuneUp = addService(store, 'Tune up', 1_000_000);
  await store.call.commissions.saveCommissionRule(null, commissionRule());
  await sellWorkOf(store, joko, tuneUp);
});

const payment = (change = {}) => ({
  ...{ staffUserId: joko, periodFrom, periodTo, accountId: drawer, amount: 100_000, note: '' },
  ...change,
});
const pay = (change = {}) => store.call.commissions.payCommission(payment(change));
const money = async () => [
  accountBalance(store.database, drawer),
  (await store.call.cash.loadDrawerToday()).cashInDrawer,
];
const reportRow = async () =>
  (await store.call.commissions.loadCommissionReport(selectPeriodPreset('month'))).summaries[0];

test('a commission leaves its account and its drawer, and comes back when it is taken back', async () => {
  const { call, database } = store;
  const { payoutId, payoutNumber, expenseNumber } = await pay({ note: ' tunai ' });
  expect(await money()).toEqual([900_000, 900_000]);
  expect(await reportRow()).toMatchObject({ name: 'Joko', commissionTotal: 100_000, paid: 100_000 });
  expect(
    database.selectOne('SELECT category, payee, note, shift_id IS NOT NULL AS isFromDrawer FROM expenses'),
  ).toEqual({
    category: 'Komisi',
    payee: 'Joko',
    note: `Komisi Joko 2026-03-01 s/d 2026-03-15 (${payoutNumber}) — tunai`,
    isFromDrawer: true,
  });
  await call.commissions.voidCommissionPayout(payoutId, ' salah ');
  expect(await money()).toEqual([1_000_000, 1_000_000]);
  expect(await call.commissions.listCommissionPayouts()).toMatchObject([{ isVoided: true, voidReason: 'salah' }]);
  expect(await reportRow()).toMatchObject({ paid: 0, payouts: [] });
  expect(database.selectOne('SELECT note FROM commission_payouts')).toEqual({ note: `${expenseNumber} — tunai` });
  await pay({ amount: 80_000 });
  expect(await reportRow()).toMatchObject({ paid: 80_000 });
});

test('a payout settles only the work for which it had money', async () => {
  vi.setSystemTime('2026-03-15T11:00:00Z');
  await sellWorkOf(store, joko, tuneUp);
  await pay({ periodFrom: nowIso() });
  vi.setSystemTime('2026-03-15T12:00:00Z');
  await sellWorkOf(store, joko, tuneUp);
  // Before that payout and after it lies work of Rp100.000 each.
  await pay({ due: 200_000, amount: 100_000 });
  await pay({ due: 100_000 });
  await expect(pay()).rejects.toMatchObject({ code: 'PAYOUT_OVERLAP' });
});

test('a payout whose expense was voided elsewhere gives no money back again', async () => {
  const { call, database } = store;
  const { payoutId, expenseId } = await pay();
  // From another device came the voided expense, but not yet its payout.
  await call.finance.voidExpense(String(expenseId), 'dobel');
  database.execute('UPDATE commission_payouts SET voided_at = NULL, expense_id = NULL');
  const before = await money();
  expect(await call.commissions.voidCommissionPayout(payoutId, 'dobel')).toEqual({
    payoutId,
    expenseId,
    reversed: false,
  });
  expect(await money()).toEqual(before);
});

test('what cannot be paid is refused, and nothing has moved', async () => {
  const { call } = store;
  let wanted = payment({ periodTo: '2026-02-01T00:00:00.000Z', staffUserId: 'x', accountId: 'x', amount: 0 });
  const mend = (change: Partial<typeof wanted>) => () => {
    wanted = { ...wanted, ...change };
  };
  const manager = addStaff(store, 'Sari', 'MANAGER');
  await expectRefusals(store, () => call.commissions.payCommission(wanted), [
    ['INVALID', 'Periode tidak valid', mend({ periodTo })],
    ['NOT_FOUND', 'Staf tidak ditemukan', mend({ staffUserId: joko })],
    ['INVALID', 'Akun kas/bank tidak ditemukan atau nonaktif', mend({ accountId: drawer })],
    [
      'INVALID',
      'Nominal komisi harus lebih dari 0',
      () => {
        mend({ amount: 1_000_001 })();
        workAs(store, manager);
      },
    ],
    ['INVALID', 'Nominal melebihi uang tunai di laci', mend({ amount: 100_000 })],
  ]);
  const { payoutId, payoutNumber } = await call.commissions.payCommission(wanted);
  const touching = payment({ periodFrom: periodTo, periodTo: '2026-03-31T16:59:59.999Z' });
  await expectRefusals(store, () => call.commissions.payCommission(touching), [
    ['PAYOUT_OVERLAP', `Komisi Joko untuk periode ini sudah dibayar (${payoutNumber})`, () => undefined],
  ]);
  let [id, reason] = ['x', 'ok '];
  await expectRefusals(store, () => call.commissions.voidCommissionPayout(id, reason), [
    [
      'INVALID',
      'Alasan pembatalan wajib diisi',
      () => {
        reason = 'dobel';
      },
    ],
    [
      'NOT_FOUND',
      'Pembayaran komisi tidak ditemukan',
      () => {
        id = payoutId;
      },
    ],
  ]);
  await call.commissions.voidCommissionPayout(id, reason);
  await expect(call.commissions.voidCommissionPayout(id, reason)).rejects.toThrow('Pembayaran komisi sudah dibatalkan');
});

/** Work between two payouts, and after the second; 100,000 of each. */
async function workAroundPayouts(): Promise<void> {
  await pay();
  for (const time of ['2026-03-15T12:00:00Z', '2026-03-16T12:00:00Z', '2026-03-17T12:00:00Z']) {
    vi.setSystemTime(time);
    await sellWorkOf(store, joko, tuneUp);
  }
  await pay({ periodFrom: '2026-03-15T17:00:00.000Z', periodTo: '2026-03-16T16:59:59.999Z' });
}

test('who was paid for a part of a month gets the rest, and nothing twice', async () => {
  const month = { periodTo: '2026-03-17T16:59:59.999Z' };
  await workAroundPayouts();
  expect(await reportRow()).toMatchObject({ paid: 200_000, due: 200_000, isSettled: false });
  await expect(pay({ ...month, due: 100_000, amount: 100_000 })).rejects.toThrow('Komisi Joko sekarang Rp200.000');
  // The first evening is settled with what was given for it, and the last day got nothing.
  await pay({ ...month, amount: 80_000 });
  expect(await reportRow()).toMatchObject({ paid: 280_000, due: 100_000 });
  const { payoutId } = await pay({ ...month, amount: 130_000 });
  expect(await reportRow()).toMatchObject({ paid: 410_000, due: 0, isSettled: true });
  await expect(pay(month)).rejects.toMatchObject({ code: 'PAYOUT_OVERLAP' });
  const { text } = await store.call.commissions.loadCommissionSlip(payoutId);
  expect(text).toMatch(/Komisi dihitung: Rp100\.000\nDIBAYAR: Rp130\.000/);
});

test('what was earned after payday is named in the next period, and paid apart', async () => {
  const { call } = store;
  const load = (period: PeriodSelection) =>
    call.commissions.loadStaffCommission({ staffUserId: joko, period, limit: 1 });
  const nextWeek = customPeriod(new Date(2026, 2, 16), new Date(2026, 2, 22));
  // Before anybody is paid with the app, it doesn't know who waits for money.
  expect((await load(nextWeek)).earlier).toBeNull();
  await pay();
  vi.setSystemTime('2026-03-15T12:00:00Z');
  await sellWorkOf(store, joko, tuneUp);
  const { earlier } = await load(nextWeek);
  expect(earlier?.due).toBe(100_000);
  const period = earlier?.period as PeriodSelection;
  const evening = await load(period);
  expect(evening).toMatchObject({ lineCount: 1, due: 100_000, paid: 0 });
  await pay({ periodFrom: evening.periodFrom, periodTo: evening.periodTo });
  expect(await load(period)).toMatchObject({ paid: 100_000, isSettled: true });
  expect((await load(nextWeek)).earlier).toBeNull();
});

test('who is paid on the 5th for the month before is still owed what the first days have brought', async () => {
  vi.setSystemTime('2026-04-04T05:00:00Z');
  await sellWorkOf(store, joko, tuneUp);
  vi.setSystemTime('2026-04-05T05:00:00Z');
  await pay({ periodTo: '2026-03-31T16:59:59.999Z' });
  const may = { staffUserId: joko, period: customPeriod(new Date(2026, 4, 1), new Date(2026, 4, 31)), limit: 1 };
  expect((await store.call.commissions.loadStaffCommission(may)).earlier?.due).toBe(100_000);
});

test('who is paid again for work that was voided and noted anew is told of the first payment', async () => {
  const { call, database } = store;
  const { id } = database.selectOne('SELECT id FROM sales') as { id: string };
  await pay();
  await call.sales.voidSale(id, 'Salah pelanggan');
  await sellWorkOf(store, joko, tuneUp);
  const today = { staffUserId: joko, period: selectPeriodPreset('today'), limit: 1 };
  expect(await call.commissions.loadStaffCommission(today)).toMatchObject({ due: 100_000, paid: 100_000 });
});

test('what an earlier version paid at noon was paid until noon', async () => {
  await workAroundPayouts();
  store.database.execute('UPDATE commission_payouts SET work_json = NULL');
  expect(await reportRow()).toMatchObject({ paid: 200_000, due: 200_000 });
});

test('the slip names local days, what was earned with each work, and what was paid', async () => {
  const { call } = store;
  const { payoutId, payoutNumber } = await pay({ amount: 90_000 });
  const { number } = store.database.selectOne('SELECT number FROM sales') as { number: string };
  const slip = async () =>
    (await call.commissions.loadCommissionSlip(payoutId)).text.split('\n').map((line) => line.trim());
  const dashes = '-'.repeat(32);
  expect(await slip()).toEqual([
    'Bengkel Maju',
    dashes,
    'SLIP KOMISI',
    payoutNumber,
    dashes,
    'Mekanik: Joko',
    'Periode: 01/03/2026 - 15/03/2026',
    'Dibayar: 15/03/2026 17:00',
    expect.stringMatching(/^Dari: \w/),
    dashes,
    `${number} Tune up`,
    'Rp1.000.000 x 10%: Rp100.000',
    dashes,
    'Komisi dihitung: Rp100.000',
    'DIBAYAR: Rp90.000',
    dashes,
    'Diterima,               Dibayar,',
    '',
    '',
    '(Joko)                     (Ani)',
  ]);
  await call.commissions.voidCommissionPayout(payoutId, 'dobel');
  expect(await slip()).toEqual(expect.arrayContaining(['*** DIBATALKAN ***', 'Alasan: dobel']));
});

test('a commission is the cost of the outlet whose drawer pays it, or else of the one where it is paid', async () => {
  const { call, database } = store;
  const here = currentLocationId(database);
  const east = addOutlet(store, 'Timur');
  const bank = accountForPaymentMethod(database, 'TRANSFER');
  await pay({ amount: 20_000, accountId: ensureOutletDrawerAccount(database, east) });
  manageOutlet(database, east);
  await sellWorkOf(store, joko, tuneUp);
  await pay({ amount: 30_000, accountId: bank });
  const branches = await call.reports.compareBranches(selectPeriodPreset('today'));
  expect(branches.map(({ id, expenses }) => [id, expenses])).toEqual([
    [here, 0],
    [east, 50_000],
  ]);
});

test('tips go along with a commission, and come back when their sale was voided', async () => {
  const { call, database } = store;
  addTables(store, 'sale_tips');
  const tip = { staff_user_id: joko, sale_id: 'gone', created_at: nowIso(), updated_at: nowIso() };
  insertRow(database, 'sale_tips', { ...tip, id: 'first', amount: 20_000, at: nowIso() });
  const onlyTips = await pay({ amount: 0 });
  expect(onlyTips).toMatchObject({ expenseId: null, tipTotal: 20_000, total: 20_000 });
  expect(await money()).toEqual([980_000, 980_000]);
  const { text } = await call.commissions.loadCommissionSlip(onlyTips.payoutId);
  expect(text).toMatch(/Tip diserahkan: Rp20\.000\n-+\nDITERIMA: Rp20\.000/);

  database.execute("UPDATE sale_tips SET voided_at = at WHERE id = 'first'");
  const april = { periodFrom: '2026-04-01T00:00:00.000Z', periodTo: '2026-04-02T00:00:00.000Z' };
  insertRow(database, 'sale_tips', { ...tip, id: 'second', amount: 15_000, at: april.periodFrom });
  await expect(pay({ ...april, amount: 5000 })).rejects.toThrow('Total yang diserahkan harus lebih dari 0');
  const wrong = await pay({ ...april, amount: 50_000 });
  expect(wrong).toMatchObject({ tipTotal: -5000, total: 45_000 });
  expect(await money()).toEqual([935_000, 935_000]);
  await call.commissions.voidCommissionPayout(wrong.payoutId, 'salah');
  expect(await money()).toEqual([980_000, 980_000]);
  expect(await pay({ ...april, amount: 50_000 })).toMatchObject({ tipTotal: -5000 });
  expect(database.selectAll("SELECT amount, version FROM sale_tips WHERE method = 'RETURN'")).toEqual([
    { amount: -20_000, version: 3 },
  ]);
  // Settled: the next payout owes nothing of it any more.
  const may = { periodFrom: '2026-05-01T00:00:00.000Z', periodTo: '2026-05-02T00:00:00.000Z' };
  expect(await pay(may)).toMatchObject({ tipTotal: 0 });
});

test('a payment that was noted wrongly and made again earns nobody anything twice', async () => {
  const { call } = store;
  const id = addOrder(store, { status: 'READY' });
  addOrderLine(store, id, { variant_id: tuneUp, unit_price: 1_000_000, staff_user_id: joko });
  const pickUp = () => call.serviceOrders.pickUpOrder(id, pickup(1_000_000));
  const { sale } = await pickUp();
  expect(await reportRow()).toMatchObject({ due: 200_000 });
  const { payoutId } = await pay({ amount: 200_000 });
  // Yesterday's drawer is open until the first money of the day.
  vi.setSystemTime('2026-03-16T01:00:00Z');
  await call.sales.voidSale(String(sale?.saleId), 'Bukan tunai');
  await pickUp();
  expect(await reportRow()).toMatchObject({ commissionTotal: 200_000, due: 0 });
  const today = { staffUserId: joko, period: selectPeriodPreset('today'), limit: 1 };
  expect(await call.commissions.loadStaffCommission(today)).toMatchObject({ total: 100_000, due: 0 });
  await call.commissions.voidCommissionPayout(payoutId, 'Salah');
  expect(await reportRow()).toMatchObject({ due: 200_000 });
});
