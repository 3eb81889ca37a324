import { beforeEach, expect, test, vi } from 'vitest';
import { finishWork } from '../../core/long-work.ts';
import { creditLimitStatus } from '../../customers/credit-limit.ts';
import { mergeCustomers } from '../../customers/merge-customers.ts';
import { addCustomerCredit, customerCreditBalance } from '../../customers/store-credit.ts';
import { payReceivable } from '../../receivables/receivable-payments.ts';
import { addCustomer } from '../../testing/test-customers.ts';
import { importFile, previewImport } from '../../testing/test-imports.ts';
import { addGoods } from '../../testing/test-products.ts';
import { sell } from '../../testing/test-sales.ts';
import { openWorkshop, type TestStore } from '../../testing/test-store.ts';
import { saveImport } from './import-run.ts';

let store: TestStore;
beforeEach(() => {
  vi.setSystemTime('2026-03-02T01:00:00Z');
  store = openWorkshop();
});

const customers = () => store.database.selectAll('SELECT * FROM customers ORDER BY created_at, rowid');
const debts = () => store.database.selectAll('SELECT amount, paid_amount, status, due_date FROM receivables');
const payDebt = (amount: number) => {
  const [debt] = store.database.selectAll<{ id: string }>('SELECT id FROM receivables ORDER BY rowid');
  return payReceivable(store.context, { receivableId: String(debt?.id), amount, method: 'CASH', note: '' });
};
const spend = (customerId: string, amount: number) =>
  addCustomerCredit(store.context, { customerId, amount: -amount, kind: 'PAYMENT', refType: 'sale', note: '' });
const titles = 'nama;telepon;alamat;tanggal lahir;limit;poin;deposit;piutang;tempo\n';
const file = `${titles}Budi;0812-3456-789;"Jl. Melati\n5";17/08/1990;500.000;120;50.000;75.000;31/12/2026\n`;

test('a customer comes with what he had and owed, and only once', async () => {
  expect(await importFile(store, 'customers', file)).toEqual({
    total: 1,
    created: 1,
    updated: 0,
    unchanged: 0,
    openingBalances: 3,
  });
  const [budi] = customers();
  expect(budi).toMatchObject({
    phone: '+628123456789',
    address: 'Jl. Melati 5',
    birth_date: '1990-08-17',
    points: 120,
  });
  expect(budi).toMatchObject({ credit_limit: 500_000, email: null });
  expect(customerCreditBalance(store.database, String(budi?.id))).toBe(50_000);
  expect(debts()).toEqual([{ amount: 75_000, paid_amount: 0, status: 'OPEN', due_date: '2026-12-31' }]);

  const before = store.database.selectAll('SELECT * FROM audit_logs').length;
  expect(await importFile(store, 'customers', file)).toMatchObject({ unchanged: 1, openingBalances: 0 });
  expect(store.database.selectAll('SELECT * FROM audit_logs')).toHaveLength(before + 1);
});

test('a corrected file changes what it names and books the difference', async () => {
  await importFile(store, 'customers', file);
  const { rows } = await previewImport(store, 'customers', 'hp;nama;poin;deposit\n8123456789;Budi S;100;\n');
  expect(rows).toMatchObject([{ action: 'update', warnings: ['diubah: nama, poin'], errors: [] }]);
  expect(rows[0]?.values).toEqual(['nama: Budi → Budi S', 'poin: 120 → 100']);
  await importFile(store, 'customers', 'hp;nama;poin;deposit\n8123456789;Budi S;100;\n');
  expect(customers()).toMatchObject([{ name: 'Budi S', address: 'Jl. Melati 5', points: 100, version: 2 }]);
});

test('who has another number by now does not owe everything twice, nor does who has the old one', async () => {
  await importFile(store, 'customers', file);
  store.database.execute("UPDATE customers SET phone = '+6285555555555'");
  const leftOut = [{ action: 'unchanged', warnings: ['tidak diubah: "Budi" kini memakai nomor lain'] }];
  expect((await previewImport(store, 'customers', file)).rows).toMatchObject(leftOut);
  addCustomer(store, 'Siti', { phone: '08123456789' });
  expect((await previewImport(store, 'customers', file)).rows).toMatchObject(leftOut);
  const { rows } = await previewImport(store, 'customers', 'nama;hp;deposit\nSiti;08123456789;10.000\n');
  expect(rows).toMatchObject([{ action: 'update', warnings: ['diubah: saldo deposit'] }]);
});

test('who was stored with two blanks in their name gets one, and is still known after their number changed', async () => {
  const list = 'nama;telepon\nBudi  Santoso;08123456789\n';
  await importFile(store, 'customers', list);
  store.database.execute("UPDATE customers SET name = 'Budi  Santoso'");
  await importFile(store, 'customers', list);
  expect(customers()).toMatchObject([{ name: 'Budi Santoso' }]);
  store.database.execute("UPDATE customers SET name = 'Budi  Santoso', phone = '+6285555555555'");
  expect((await previewImport(store, 'customers', list)).rows).toMatchObject([{ action: 'unchanged' }]);
});

test('a number that was corrected on one phone, and brought in on another, gives its balances once', async () => {
  await importFile(store, 'customers', file);
  store.database.execute("UPDATE customers SET phone = '+6285555555555'");
  addCustomer(store, 'Budi', { phone: '08123456789' });
  expect(await importFile(store, 'customers', file)).toMatchObject({ updated: 1, openingBalances: 0 });
});

test('points that were spent can not be taken back', async () => {
  await importFile(store, 'customers', file);
  const points = { customer_id: customers()[0]?.id as string, kind: 'REDEEM', at: '2026', created_at: '2026' };
  store.database.execute(
    'INSERT INTO loyalty_ledger (id, customer_id, kind, at, created_at, points) VALUES (?, ?, ?, ?, ?, ?)',
    ['spent', points.customer_id, points.kind, points.at, points.created_at, -100],
  );
  const { rows } = await previewImport(store, 'customers', 'nama;hp;poin\nBudi;08123456789;10\n');
  expect(rows[0]?.errors).toEqual(['poin tidak bisa dikurangi lagi: sebagian sudah dipakai pelanggan']);
});

test.each([
  ['is open again when more was owed', 75_000, '100.000', { amount: 100_000, paid_amount: 75_000, status: 'OPEN' }],
  ['stays as it is for the same amount', 75_000, '75.000', { amount: 75_000, status: 'PAID' }],
  ['goes when nothing was owed', 0, '0', { amount: 75_000, status: 'CANCELLED' }],
  ['is settled when only what was paid was owed', 50_000, '50.000', { amount: 50_000, status: 'PAID' }],
])('an old debt %s', async (_, paid, amount, debt) => {
  await importFile(store, 'receivables', file);
  store.database.execute("UPDATE receivables SET paid_amount = ?1, status = iif(?1 = amount, 'PAID', 'OPEN')", [paid]);
  await importFile(store, 'receivables', `nama;hp;piutang\nBudi;08123456789;${amount}\n`);
  expect(debts()).toMatchObject([debt]);
});

test('an old debt does not fall below what was paid', async () => {
  await importFile(store, 'receivables', file);
  store.database.execute('UPDATE receivables SET paid_amount = 50000');
  const { rows } = await previewImport(store, 'receivables', 'nama;hp;piutang\nBudi;08123456789;10.000\n');
  expect(rows[0]?.errors).toEqual(['saldo piutang tidak boleh di bawah yang sudah dibayar (Rp50.000)']);
});

test("a list that is kept up to date tells today's balances, and what was paid, bought and used here counts once", async () => {
  const list = (deposit: number, debt: number) => `nama;hp;deposit;piutang\nBudi;08123456789;${deposit};${debt}\n`;
  await importFile(store, 'customers', list(50_000, 150_000));
  const customerId = String(customers()[0]?.id);
  const oil = addGoods(store, { sellPrice: 30_000 });
  const balances = () => [
    customerCreditBalance(store.database, customerId),
    creditLimitStatus(store.context, customerId).outstanding,
  ];
  const days: [work: () => unknown, deposit: number, debt: number][] = [
    [() => payDebt(50_000), 50_000, 100_000],
    [() => sell(store, [[oil, 1000]], { customerId, payments: [] }), 50_000, 130_000],
    // Only the old debt was kept in the list.
    [() => spend(customerId, 20_000), 30_000, 100_000],
    [() => payDebt(100_000), 30_000, 0],
    [() => spend(customerId, 30_000), 0, 30_000],
  ];
  for (const [work, deposit, debt] of days) {
    await work();
    const before = balances();
    expect(await importFile(store, 'customers', list(deposit, debt))).toMatchObject({ unchanged: 1 });
    expect(balances()).toEqual(before);
  }
});

test('who had nothing in the first list has once what was paid in and bought here, when a later one says so', async () => {
  const list = (ani: number) =>
    `nama;hp;deposit;piutang\nBudi;08123456789;50000;150000\nAni;0812345678;${ani};${ani}\n`;
  await importFile(store, 'customers', list(0));
  const customerId = String(customers().find(({ name }) => name === 'Ani')?.id);
  spend(customerId, -30_000);
  await sell(store, [[addGoods(store, { sellPrice: 30_000 }), 1000]], { customerId, payments: [] });
  expect(await importFile(store, 'customers', list(30_000))).toMatchObject({ unchanged: 2 });
});

test('what is bought after an old debt was crossed out in the list is no second debt', async () => {
  const list = (debt: number) => `nama;hp;piutang\nBudi;08123456789;${debt}\n`;
  await importFile(store, 'customers', list(75_000));
  await importFile(store, 'customers', list(0));
  const customerId = String(customers()[0]?.id);
  await sell(store, [[addGoods(store, { sellPrice: 30_000 }), 1000]], { customerId, payments: [] });
  expect(await importFile(store, 'customers', list(30_000))).toMatchObject({ unchanged: 1 });
  const { rows } = await previewImport(store, 'customers', list(40_000));
  expect(rows[0]?.values).toEqual(['saldo piutang: Rp30.000 → Rp70.000']);
});

test('who was merged with somebody of another number has what is left of both rows of the list', async () => {
  const list = (budi: number) =>
    `nama;hp;deposit;piutang\nBudi;08123456789;${budi};${budi}\nPak Budi;08129999999;30000;30000\n`;
  await importFile(store, 'customers', list(50_000));
  const [budi, other] = customers().map(({ id }) => String(id)) as [string, string];
  mergeCustomers(store.context, budi, other);
  spend(budi, 20_000);
  payDebt(20_000);
  expect(await importFile(store, 'customers', list(30_000))).toMatchObject({ unchanged: 2 });
});

test('the preview of another debt says what will be left after what was paid here', async () => {
  await importFile(store, 'customers', file);
  payDebt(50_000);
  const { rows } = await previewImport(store, 'customers', 'nama;hp;piutang\nBudi;08123456789;60.000\n');
  expect(rows[0]?.values).toEqual(['saldo piutang: Rp25.000 → Rp10.000']);
});

test('one wrong row keeps the whole file out', async () => {
  const wrong = 'nama;hp;lahir\nAni;0812345678;\n;0812345679;\nAni;0812345678;\nEko;12;31/12/2026\n\n"";"";x\n';
  const { rows } = await previewImport(store, 'customers', wrong);
  expect(rows.map(({ line, errors }) => [line, ...errors])).toEqual([
    [2],
    [3, 'nama wajib diisi untuk pelanggan baru'],
    [4, 'nomor HP sama dengan baris 2'],
    [5, 'nomor HP tidak valid (terlalu pendek): 12', 'tanggal lahir tidak boleh di masa depan: "31/12/2026"'],
    [7, 'telepon wajib diisi', expect.stringContaining('tanggal lahir bukan tanggal: "x"')],
  ]);
  await expect(importFile(store, 'customers', wrong)).rejects.toThrow(
    'Ada 4 baris yang salah, tidak ada yang disimpan. Baris 3: nama wajib diisi untuk pelanggan baru; Baris 4:',
  );
  expect(customers()).toEqual([]);
});

test('who comes to the counter while a file is checked is there once, and the saving tells how far it is', async () => {
  const { batch } = await previewImport(store, 'customers', file);
  const work = saveImport(store.context, batch);
  await work.next();
  addCustomer(store, 'Budi', { phone: '08123456789' });
  const told: unknown[] = [];
  expect(await finishWork(work, { tell: (progress) => told.push(progress) })).toMatchObject({ updated: 1 });
  expect(told).toContainEqual({ done: 0, total: 1, text: 'Menyimpan' });
  expect(customers()).toHaveLength(1);
});

test('who goes on under another record is left alone, and his number makes no second one', async () => {
  const ani = addCustomer(store, 'Ani', { phone: '0812345678' });
  addCustomer(store, 'Ani lama', { phone: '0812999999', merged_into: ani });
  const { rows } = await previewImport(store, 'customers', 'nama;hp\nAni;0812999999\n');
  expect(rows).toMatchObject([{ action: 'unchanged', errors: [], warnings: [expect.stringContaining('"Ani"')] }]);
});

test('what two phones wrote down of one person is counted as one', async () => {
  await importFile(store, 'customers', file);
  const [imported] = customers();
  const older = addCustomer(store, 'Budi', { phone: '08123456789' });
  store.database.execute('UPDATE customers SET merged_into = ? WHERE id = ?', [older, String(imported?.id)]);
  const { rows } = await previewImport(store, 'customers', 'nama;hp;poin;deposit\nBudi;08123456789;120;50.000\n');
  expect(rows).toMatchObject([{ action: 'unchanged' }]);
});
