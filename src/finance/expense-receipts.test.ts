import { beforeEach, expect, test } from 'vitest';
import { startServer } from '../../server/testing/test-server.ts';
import { payExpense } from '../testing/test-expenses.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';

let store: TestStore;
let expenseId: string;
beforeEach(async () => {
  store = openWorkshop();
  ({ id: expenseId } = await payExpense(store));
});

const photo = new Uint8Array([0xff, 0xd8, 0xff, 0xe0]);
const photoUrl = () => store.database.selectOne('SELECT photo_url FROM expenses')?.photo_url;

test('the photo of a receipt lies on the server, and is fetched to be looked at', async () => {
  const { call, server } = store;
  await expect(call.finance.sendExpenseReceipt(expenseId, photo)).rejects.toMatchObject({
    code: 'SYNC_REQUIRED',
    message: 'Foto nota butuh sinkronisasi aktif dan koneksi internet',
  });
  server.answer = startServer();
  await call.sync.enableSync('H1');
  await expect(call.finance.sendExpenseReceipt(expenseId, new Uint8Array(8_388_609))).rejects.toMatchObject({
    code: 'FILE_TOO_LARGE',
  });
  await call.finance.sendExpenseReceipt(expenseId, photo);
  expect(photoUrl()).toBe(`asset:receipt-${expenseId}`);
  expect(await call.finance.fetchExpenseReceipt(`asset:receipt-${expenseId}`)).toEqual(photo);
});

test('nobody adds a photo to what others recorded, or fetches anything but photos of receipts', async () => {
  const { call } = store;
  workAs(store, addStaff(store, 'Budi', 'CASHIER'));
  await expect(call.finance.sendExpenseReceipt(expenseId, photo)).rejects.toThrow('Pengeluaran tidak ditemukan');
  await expect(call.finance.fetchExpenseReceipt('https://x')).rejects.toThrow('Foto nota tidak ditemukan');
  await expect(call.finance.fetchExpenseReceipt('asset:../sync')).rejects.toThrow('Foto tidak ditemukan');
});
