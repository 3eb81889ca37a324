import { beforeEach, expect, test, vi } from 'vitest';
import { finishWork } from '../../core/long-work.ts';
import { customerCreditBalance } from '../../customers/store-credit.ts';
import { addCustomer } from '../../testing/test-customers.ts';
import { importFile, previewImport } from '../../testing/test-imports.ts';
import { openWorkshop, type TestStore } from '../../testing/test-store.ts';
import { saveImport } from './import-run.ts';

let store: TestStore;
beforeEach(() => {
  vi.setSystemTime('2026-03-02T01:00:00Z');
  store = openWorkshop();
});

const customers = () => store.database.selectAll('SELECT * FROM customers ORDER BY created_at, rowid');
const debts = () => store.database.selectAll('SELECT amount, paid_amount, status, due_date FROM receivables');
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
