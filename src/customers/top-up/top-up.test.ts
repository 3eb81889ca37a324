import { beforeEach, expect, test, vi } from 'vitest';
import { accountBalance, accountForPaymentMethod } from '../../cash/cash-accounts.ts';
import { updateWhere } from '../../core/database/rows.ts';
import { clearManagedOutlet, manageOutlet } from '../../core/location.ts';
import { writeSetting } from '../../core/settings.ts';
import { addCustomer } from '../../testing/test-customers.ts';
import { addReceivable } from '../../testing/test-debts.ts';
import { expectRefusals, storedData } from '../../testing/test-sales.ts';
import { addOutlet, addStaff, workAs } from '../../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../../testing/test-store.ts';
import { addCustomerCredit } from '../store-credit.ts';
import type { TopupRequest } from './top-up.ts';

let store: TestStore;
let ani: string;
beforeEach(() => {
  vi.setSystemTime('2026-03-02T01:00:00Z');
  store = openWorkshop();
  ani = addCustomer(store, 'Ani');
  const products = [
    { id: 'plus', name: 'Paket 100', price: 95_000, value: 100_000 },
    { id: 'even', name: 'Paket 50', price: 50_000, value: 50_000, active: 'yes' },
    { id: 'old', name: 'Lama', price: 1_000, value: 1_000, active: false },
    { id: 'half', name: 'Rusak', price: 1_000.5, value: 1_000 },
    'rubbish',
  ];
  writeSetting(store.database, 'credit.topups', { products });
  writeSetting(store.database, 'cash', { mode: 'NO_SHIFT' });
});

const topUp = (change: Partial<TopupRequest>) =>
  store.call.customers.topUpCustomerCredit({
    customerId: ani,
    number: 'topup-0001',
    method: 'CASH',
    productId: null,
    amount: 10_000,
    ...change,
  });
const credits = () => store.database.selectAll('SELECT kind, amount, note FROM customer_credits ORDER BY rowid');

test('what is paid lies in the drawer, and the bonus is booked apart', async () => {
  expect(await topUp({ productId: 'plus' })).toEqual({
    number: 'topup-0001',
    credited: 100_000,
    bonus: 5_000,
    balance: 100_000,
  });
  expect(credits()).toEqual([
    { kind: 'TOPUP', amount: 95_000, note: 'Paket 100' },
    { kind: 'BONUS', amount: 5_000, note: 'Bonus Paket 100' },
  ]);
  expect(await store.call.cash.loadDrawerToday()).toMatchObject({ cashInDrawer: 95_000 });
  expect(accountBalance(store.database, accountForPaymentMethod(store.database, 'CASH'))).toBe(95_000);

  await topUp({ number: 'topup-0002', productId: 'even', method: 'TRANSFER' });
  expect(credits()).toHaveLength(3);
  expect(await store.call.cash.loadDrawerToday()).toMatchObject({ cashInDrawer: 95_000 });
  expect(accountBalance(store.database, accountForPaymentMethod(store.database, 'TRANSFER'))).toBe(50_000);
});

test('a second tap finds the first top-up, also when the customer was merged in between', async () => {
  const first = await topUp({ productId: 'plus' });
  const budi = addCustomer(store, 'Budi');
  updateWhere(store.database, 'customers', { merged_into: budi }, 'id = ?', [ani]);
  const before = storedData(store);
  expect(await topUp({ productId: 'plus' })).toEqual(first);
  await expect(topUp({ customerId: addCustomer(store, 'Citra') })).rejects.toThrow('Nomor top up sudah dipakai');
  store.database.execute("DELETE FROM customers WHERE name = 'Citra'");
  expect(storedData(store)).toEqual(before);
});

test('whoever owes hears that a top-up pays no debt, unless the store keeps none', async () => {
  const owed = async (id: string) => (await store.call.customers.loadTopupForm(id)).owed;
  const former = addCustomer(store, 'Bu Ani', { merged_into: ani });
  expect(await owed(ani)).toBe(0);
  addReceivable(store, ani, { amount: 78_000, paid_amount: 8_000 });
  expect([await owed(ani), await owed(former)]).toEqual([70_000, 70_000]);
  store.database.execute("UPDATE module_flags SET enabled = 0 WHERE key = 'finance'");
  expect(await owed(ani)).toBe(0);
});

test('refusals come in their order and book nothing', async () => {
  const { database } = store;
  const change: Partial<TopupRequest> = { number: 'short', method: 'GOLD', productId: 'old' };
  const now = (part: Partial<TopupRequest>) => () => Object.assign(change, part);
  const owner = store.context.session.userId;
  workAs(store, addStaff(store, 'Gani', 'GUDANG'));
  await expectRefusals(store, () => topUp(change), [
    ['FORBIDDEN', 'Top up saldo memerlukan hak transaksi kasir', () => workAs(store, owner)],
    ['INVALID', 'Nomor top up tidak valid', now({ number: 'topup-0001' })],
    ['INVALID', 'Metode pembayaran top up tidak valid', now({ method: 'CASH' })],
    ['INVALID', 'Produk top up tidak ditemukan atau nonaktif', now({ productId: null, amount: 999 })],
    ['INVALID', 'Nominal top up minimal Rp1.000', now({ amount: 100_000_001 })],
    [
      'INVALID',
      'Nominal top up terlalu besar',
      () => {
        change.amount = 100_000_000;
        writeSetting(database, 'cash', { mode: 'SHIFT' });
      },
    ],
    ['SHIFT_REQUIRED', 'Buka shift terlebih dahulu untuk menerima top up tunai', now({ method: 'DEBIT' })],
  ]);
  expect(await topUp(change)).toMatchObject({ credited: 100_000_000 });
  expect(await topUp({ ...change, number: 'topup-0002', amount: 1_000 })).toMatchObject({ credited: 1_000 });
});

test('the receipt tells the balance of that moment, whatever was merged or spent since', async () => {
  const { context, database, call } = store;
  const merged = addCustomer(store, 'Bu Ani');
  addCustomerCredit(context, {
    customerId: merged,
    amount: 30_000,
    kind: 'TOPUP',
    refType: 'import_opening',
    note: '',
  });
  updateWhere(database, 'customers', { merged_into: ani }, 'id = ?', [merged]);
  expect(await topUp({ productId: 'plus' })).toMatchObject({ balance: 130_000 });
  vi.setSystemTime('2026-03-02T02:00:00Z');
  addCustomerCredit(context, { customerId: ani, amount: -120_000, kind: 'PAYMENT', refType: 'sale', note: '' });

  const { subject, text } = await call.customers.loadTopupReceipt('topup-0001');
  expect(subject).toBe('Top up saldo');
  expect(text).toBe(`Bengkel Maju
--------------------------------
Tanggal: 02/03/2026 08:00
Kasir: Ani
Pelanggan: Ani
Paket 100
--------------------------------
Dibayar: Rp95.000
Ke: Laci Kasir
Bonus saldo: Rp5.000
Saldo masuk: Rp100.000
--------------------------------
Saldo sekarang: Rp130.000
Garansi servis 7 hari untuk keluhan yang sama. Simpan struk ini.

Usahamu juga bisa pakai Kovani.
https://kovani.example/bengkel`);

  database.execute("DELETE FROM audit_logs WHERE action = 'TOPUP'");
  expect((await call.customers.loadTopupReceipt('topup-0001')).text).toMatch(/Saldo sekarang: Rp130\.000/);
  await expect(call.customers.loadTopupReceipt('?')).rejects.toThrow('Top up tidak ditemukan');
});

test('the receipt has the address of the outlet that took the money, also when another prints it', async () => {
  const { call, database } = store;
  manageOutlet(database, addOutlet(store, 'Timur', { address: 'Jl. Timur 2' }));
  await topUp({ productId: 'plus' });
  clearManagedOutlet(database);
  expect((await call.customers.loadTopupReceipt('topup-0001')).text).toMatch(/^Bengkel Maju · Timur\nJl\. Timur 2\n-/);
});
