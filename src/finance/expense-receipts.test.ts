import { beforeEach, expect, test, vi } from 'vitest';
import { startServer } from '../../server/testing/test-server.ts';
import { selectPeriodPreset } from '../core/periods.ts';
import { cleanOldPhotos } from '../core/photos/photo-store.ts';
import { SyncedDevices } from '../testing/synced-devices.ts';
import { payExpense } from '../testing/test-expenses.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { findUnsentReceipts, sendUnsentReceipts } from './expense-receipts.ts';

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

test('without a connection the photo stays on this phone, whatever becomes of the store, until the server has it', async () => {
  const { call, server, services, photoFiles } = store;
  const online = startServer();
  server.answer = online;
  await call.sync.enableSync('H1');
  server.answer = () => Promise.reject(new Error('no connection'));
  await expect(call.finance.sendExpenseReceipt(expenseId, photo)).rejects.toMatchObject({ code: 'SERVER_UNREACHABLE' });
  const wanted = { period: selectPeriodPreset('today'), branch: null, limit: 1 };
  const { expenses } = await call.finance.loadExpenses(wanted);
  expect(photoUrl()).toBeNull();
  expect(await call.finance.fetchExpenseReceipt(String(expenses[0]?.photoUrl))).toEqual(photo);

  const begin = Date.now();
  for (const day of [400, 401]) {
    vi.setSystemTime(begin + day * 86_400_000);
    await cleanOldPhotos(services, []);
  }
  // The file of the store was lost, and its backup knew nothing of the photo.
  store.database.execute("DELETE FROM mobile_meta WHERE key LIKE 'receipt%'");
  await findUnsentReceipts(services);
  server.answer = online;
  await sendUnsentReceipts(services);
  expect(photoUrl()).toBe(`asset:receipt-${expenseId}`);
  expect(photoFiles.files.size).toBe(0);
  expect(await call.finance.fetchExpenseReceipt(`asset:receipt-${expenseId}`)).toEqual(photo);
});

test('a phone that the server has shut out doesn’t pay for the same photo each minute, and sends it once it is back', async () => {
  const { call, server, services } = store;
  const online = startServer();
  server.answer = online;
  await call.sync.enableSync('H1');
  let tries = 0;
  server.answer = async (_, { method }) => {
    if (method === 'PUT') tries += 1;
    return Response.json({ code: 'UNAUTHENTICATED' }, { status: 401 });
  };
  await expect(call.finance.sendExpenseReceipt(expenseId, photo)).rejects.toMatchObject({ code: 'UNAUTHENTICATED' });
  await call.sync.syncNow();
  await sendUnsentReceipts(services);
  expect(tries).toBe(1);
  server.answer = online;
  await call.sync.syncNow();
  await sendUnsentReceipts(services);
  expect(photoUrl()).toBe(`asset:receipt-${expenseId}`);
});

test.each(['before', 'after'])(
  'a photo that arrives %s the expense is voided elsewhere undoes nothing',
  async (when) => {
    const devices = new SyncedDevices();
    const cashier = await devices.begin();
    const owner = await devices.join();
    const { id = '' } = (await devices.on(cashier, (phone) => payExpense(phone))) ?? {};
    await devices.meet();
    const steps = [
      () => devices.on(cashier, ({ call }) => call.finance.sendExpenseReceipt(id, photo)),
      () => devices.on(owner, ({ call }) => call.finance.voidExpense(id, 'Salah catat')),
    ];
    for (const step of when === 'before' ? steps : steps.reverse()) await step();
    await devices.meet();
    for (const { store: phone } of devices.all) {
      expect(phone.database.selectOne('SELECT photo_url, note FROM expenses WHERE voided_at IS NOT NULL')).toEqual({
        photo_url: `asset:receipt-${id}`,
        note: 'Dibatalkan: Salah catat',
      });
    }
  },
);
