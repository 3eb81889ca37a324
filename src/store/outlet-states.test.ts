/*
 * Checks what has to be settled before an outlet is closed or archived, and that wrong PINs lock
 * the way back. Each list given to `expectRefusals` pairs a refusal with the step that clears it,
 * so it also fixes the order in which the obstacles are reported.
 */
import { beforeEach, expect, test } from 'vitest';
import { insertRow } from '../core/database/rows.ts';
import { currentLocationId, manageOutlet } from '../core/location.ts';
import { addOrder } from '../testing/test-orders.ts';
import { expectRefusals } from '../testing/test-sales.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore, testPin } from '../testing/test-store.ts';
import { takePayment } from '../testing/test-takings.ts';

let store: TestStore;
/**
 * Where the device works at first, read before a test moves it.
 */
let main: string;
let east: string;
beforeEach(() => {
  store = openWorkshop();
  main = currentLocationId(store.database);
  east = addOutlet(store, 'Timur');
});

test('an outlet closes once nothing waits there any more', async () => {
  const { call, database } = store;
  // Makes Timur the device's own outlet, so the payment and the shift land there. It is also the
  // first obstacle to closing.
  manageOutlet(database, east);
  // Its daily drawer opens by itself, and must not keep it from closing.
  takePayment(store, { CASH: 1000 });
  // Unlike the daily drawer, this shift does stand in the way. The step that closes it touches
  // only shifts without a note.
  await call.cash.openShift(0);
  // Ready isn't enough: the order counts as waiting until it is picked up.
  const order = addOrder(store, { location_id: east, status: 'READY' });
  const stamps = { created_at: '', updated_at: '' };
  insertRow(database, 'stock_transfers', {
    id: 't',
    number: 't',
    from_location_id: main,
    to_location_id: east,
    status: 'SENT',
    user_id: store.context.session.userId,
    ...stamps,
  });
  // Read anew at each attempt, so the last step can confirm that the Rp1.000 stay behind.
  let force = false;
  await expectRefusals(store, () => call.store.setOutletActive(east, false, force), [
    [
      'INVALID',
      'Lokasi kerja perangkat ini tidak bisa dinonaktifkan. Pindahkan lokasi perangkat dulu.',
      () => manageOutlet(database, main),
    ],
    [
      'INVALID',
      'Masih ada shift terbuka di lokasi ini',
      () => database.execute("UPDATE shifts SET status = 'CLOSED' WHERE note IS NULL"),
    ],
    [
      'INVALID',
      'Masih ada 1 order yang belum diambil di cabang ini. Di HP cabang ini, serahkan, batalkan, atau pindahkan dulu (menu order → Pindah ke cabang lain).',
      () => database.execute("UPDATE service_orders SET status = 'PICKED_UP' WHERE id = ?", [order]),
    ],
    [
      'INVALID',
      'Masih ada 1 transfer stok (draf/dikirim) untuk lokasi ini. Selesaikan atau batalkan dulu.',
      () => database.execute("UPDATE stock_transfers SET status = 'RECEIVED'"),
    ],
    [
      'CONFIRM_REQUIRED',
      'Lokasi "Timur" masih memiliki uang tunai Rp1.000. Ambil uangnya dulu, atau konfirmasi untuk tetap menonaktifkan.',
      () => (force = true),
    ],
  ]);
  await call.store.setOutletActive(east, false, force);
  // Closing a closed outlet must write nothing, and it asks for no confirmation although the cash
  // is still there.
  const changes = database.totalChangeCount();
  await call.store.setOutletActive(east, false);
  expect(database.totalChangeCount()).toBe(changes);

  // Moves the device away from the main outlet, which would otherwise be refused as the device's
  // own.
  manageOutlet(database, addOutlet(store, 'Utara'));
  await expect(call.store.setOutletActive(main, false)).rejects.toThrow('Lokasi default tidak bisa dinonaktifkan');
});

test('only an owner with the right PIN puts an outlet away', async () => {
  const { call, database } = store;
  // Changed by the steps below, each mending what the attempt before was refused for.
  const attempt = { name: '', pin: '' };
  const owner = store.context.session.userId;
  // An admin is asked for a name and a PIN first and only then turned away for not being the
  // owner.
  workAs(store, addStaff(store, 'Budi', 'ADMIN'));
  await expectRefusals(store, () => call.store.archiveOutlet(east, attempt.name, attempt.pin), [
    ['VALIDATION', 'Ketik nama cabang', () => Object.assign(attempt, { name: 'Barat' })],
    ['VALIDATION', 'Isi PIN Pemilik', () => Object.assign(attempt, { pin: '9999' })],
    ['FORBIDDEN', 'Hanya Pemilik yang bisa mengarsipkan cabang', () => workAs(store, owner)],
    ['PIN_INVALID', 'PIN Pemilik salah', () => Object.assign(attempt, { pin: testPin })],
    ['INVALID', 'Nonaktifkan cabang dulu sebelum diarsipkan', () => call.store.setOutletActive(east, false)],
    ['INVALID', 'Nama cabang yang diketik tidak sama', () => Object.assign(attempt, { name: 'timur ' })],
  ]);
  // "timur " is accepted for "Timur": neither case nor spaces at the end matter.
  await call.store.archiveOutlet(east, attempt.name, attempt.pin);
  await expect(call.store.archiveOutlet(main, 'Toko Utama', testPin)).rejects.toThrow(
    'Cabang utama tidak bisa diarsipkan',
  );

  const guess = () => call.store.restoreOutlet(east, '0000');
  for (let tries = 0; tries < 5; tries++) await expect(guess()).rejects.toThrow('PIN Pemilik salah');
  // After five wrong PINs even the right one is refused, and the next line shows that signing in
  // is locked as well.
  await expect(call.store.restoreOutlet(east, testPin)).rejects.toMatchObject({ code: 'LOGIN_LOCKED' });
  await expect(call.staff.signIn('ani', testPin)).rejects.toMatchObject({ code: 'LOGIN_LOCKED' });
  expect(database.selectOne('SELECT archived_at FROM locations WHERE id = ?', [east])?.archived_at).not.toBeNull();
});
