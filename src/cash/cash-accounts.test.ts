import { beforeEach, expect, test } from 'vitest';
import { insertRow } from '../core/database/rows.ts';
import { currentLocationId, manageOutlet } from '../core/location.ts';
import type { RowChange } from '../core/schema/contract.ts';
import { writeSetting } from '../core/settings.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { recordAccountTransaction, recordTransferPair } from './account-transactions.ts';
import { accountBalance, accountForPaymentMethod, requireActiveAccount } from './cash-accounts.ts';

let store: TestStore;
beforeEach(() => {
  store = openWorkshop();
});

function addAccount(id: string, type: string, change: RowChange<'cash_accounts'> = {}): void {
  const stamps = { created_at: '2026-01-05', updated_at: '2026-01-05' };
  insertRow(store.database, 'cash_accounts', { id, name: id, type, ...stamps, ...change });
}

const route = (accounts: Record<string, string>) => writeSetting(store.database, 'finance.paymentAccounts', accounts);
const nameFor = (method: string) => accountNamed(accountForPaymentMethod(store.database, method));
const accountNamed = (id: string) => requireActiveAccount(store.database, id).name;

test('cash goes to the drawer of the outlet that takes it', () => {
  const { database } = store;
  const branchId = addOutlet(store, ' Cabang Dago ');
  expect(nameFor('CASH')).toBe('Laci Kasir');
  expect(database.selectOne("SELECT location_id, version FROM cash_accounts WHERE name = 'Laci Kasir'")).toEqual({
    location_id: currentLocationId(database),
    version: 2,
  });

  route({ CASH: accountForPaymentMethod(database, 'CASH') });
  manageOutlet(database, branchId);
  expect(accountForPaymentMethod(database, 'CASH')).toBe(`drawer-${branchId}`);
  expect(accountForPaymentMethod(database, 'CASH')).toBe(`drawer-${branchId}`);
  expect(nameFor('CASH')).toBe('Kas outlet Cabang Dago');
});

test('the store can keep its cash outside of drawers', () => {
  addAccount('Brankas', 'CASH');
  route({ CASH: 'Brankas' });
  expect(nameFor('CASH')).toBe('Brankas');
  store.database.execute("UPDATE cash_accounts SET deleted_at = 'x' WHERE id = 'Brankas'");
  expect(nameFor('CASH')).toBe('Laci Kasir');
});

test('other money goes to the account chosen for it, or to a bank account that is in use', () => {
  const { database } = store;
  addAccount('Dompet', 'EWALLET');
  addAccount('BCA baru', 'BANK');
  route({ EWALLET: 'Dompet', QRIS_STATIC: 'tidak ada' });
  expect(['EWALLET', 'QRIS_STATIC', 'TRANSFER'].map(nameFor)).toEqual(['Dompet', 'Rekening Bank', 'Rekening Bank']);

  database.execute("UPDATE cash_accounts SET deleted_at = 'x' WHERE name = 'Rekening Bank'");
  expect(nameFor('TRANSFER')).toBe('BCA baru');
  database.execute("UPDATE cash_accounts SET deleted_at = 'x' WHERE type = 'BANK'");
  const lastResort = accountForPaymentMethod(database, 'TRANSFER');
  expect(() => accountNamed(lastResort)).toThrow('Akun kas/bank tidak ditemukan');
});

test('money without an account is refused', () => {
  store.database.execute("DELETE FROM cash_accounts WHERE type = 'BANK'");
  expect(() => nameFor('CARD')).toThrow('Akun kas untuk metode CARD belum diatur');
  expect(() => nameFor('STORE_CREDIT')).toThrow('Saldo pelanggan tidak masuk ke akun kas/bank');
  expect(() => nameFor('GIFT_CARD')).toThrow('Gift card tidak masuk ke akun kas/bank');
  addAccount('BRI', 'BANK', { active: false });
  expect(() => accountNamed('BRI')).toThrow('Akun "BRI" nonaktif');
});

test('accounts are listed with their balance, to each user those of the own outlets', async () => {
  const { database, call } = store;
  const locationId = currentLocationId(database);
  addAccount('Dompet', 'EWALLET', { opening_balance: 5000, location_id: locationId });
  addAccount('courier-1', 'COURIER', { location_id: locationId });
  addAccount('courier-2', 'COURIER', { location_id: locationId });
  const at = '2026-01-05T03:00:00.000Z';
  recordAccountTransaction(database, { accountId: 'Dompet', direction: 'IN', amount: 700, at, category: 'SALE' });
  recordAccountTransaction(database, { accountId: 'Dompet', direction: 'OUT', amount: -50, at, category: 'SALE' });
  recordTransferPair(store.context, {
    fromAccountId: 'Dompet',
    toAccountId: 'courier-2',
    amount: 200,
    at,
    refType: 'transfer',
    groupId: 'group',
    note: null,
  });
  const listed = async () => (await call.cash.listCashAccounts()).map(({ name, balance }) => [name, balance]);
  expect(await listed()).toEqual([
    ['Laci Kasir', 0],
    ['Rekening Bank', 0],
    ['Dompet', 5500],
    ['courier-2', 200],
  ]);
  expect(
    database.selectAll(
      "SELECT direction, ref_id, transfer_group_id AS shared FROM account_transactions WHERE category = 'TRANSFER' ORDER BY id",
    ),
  ).toEqual([
    { direction: 'OUT', ref_id: 'group', shared: 'group' },
    { direction: 'IN', ref_id: 'group', shared: 'group' },
  ]);
  expect(() => accountBalance(database, 'tidak ada')).toThrow('Akun tidak ditemukan');

  workAs(store, addStaff(store, 'Budi', 'SUPERVISOR', { location_ids_json: JSON.stringify([locationId]) }));
  expect(await listed()).toHaveLength(4);
  addOutlet(store, 'Cabang Dago');
  expect(await listed()).toEqual([
    ['Dompet', 5500],
    ['courier-2', 200],
  ]);
});
