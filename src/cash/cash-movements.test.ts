import { beforeEach, expect, test } from 'vitest';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';

let store: TestStore;
beforeEach(() => {
  store = openWorkshop();
});

const rowsOf = (table: string) => store.database.selectAll(`SELECT * FROM ${table} ORDER BY rowid`);

test('cash that is put into the drawer or taken out stands in the drawer and in its account', async () => {
  const { call } = store;
  const id = await call.cash.recordDrawerCash('IN', 100_000, ' uang kecil ');
  await expect(call.cash.recordDrawerCash('OUT', 100_001, 'Beli oli')).rejects.toThrow(
    'Nominal kas keluar melebihi saldo kas di laci. Hitung uang laci dulu, termasuk yang sudah diambil, lalu catat lagi.',
  );
  await call.cash.recordDrawerCash('OUT', 100_000, 'Beli oli');
  expect(rowsOf('cash_movements')).toMatchObject([
    { id, type: 'IN', amount: 100_000, reason: 'uang kecil' },
    { type: 'OUT', amount: 100_000, reason: 'Beli oli' },
  ]);
  expect(rowsOf('account_transactions')).toMatchObject([
    {
      category: 'CASH_IN',
      direction: 'IN',
      amount: 100_000,
      note: 'uang kecil',
      ref_type: 'cash_movement',
      ref_id: id,
    },
    { category: 'CASH_OUT', direction: 'OUT', amount: 100_000 },
  ]);
});

test('a refused movement leaves nothing behind, not even a drawer', async () => {
  const { call } = store;
  await expect(call.cash.recordDrawerCash('IN', 0, 'Modal')).rejects.toThrow('Nominal harus lebih dari 0');
  await expect(call.cash.recordDrawerCash('IN', 1, '  ')).rejects.toThrow('Alasan wajib diisi');
  await expect(call.cash.recordDrawerCash('OUT', 1, 'Beli lap')).rejects.toThrow('melebihi saldo');
  expect(rowsOf('shifts')).toEqual([]);
  await call.cash.changeCashMode('SHIFT');
  await expect(call.cash.recordDrawerCash('IN', 1, 'Modal')).rejects.toMatchObject({
    code: 'NO_OPEN_SHIFT',
    message: 'Buka shift terlebih dahulu',
  });
  await call.cash.openShift(0);
  await expect(call.cash.recordDrawerCash('OUT', 1, 'Beli lap')).rejects.toMatchObject({
    message: 'Nominal kas keluar melebihi saldo kas di laci',
  });
  workAs(store, addStaff(store, 'Dedi', 'PETUGAS'));
  await expect(call.cash.recordDrawerCash('IN', 1, 'Modal')).rejects.toThrow('Anda tidak memiliki akses');
});
