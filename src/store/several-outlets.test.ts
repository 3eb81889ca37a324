/*
 * Follows one device through the life of a second outlet: opened, sold from, deactivated,
 * archived, restored and activated again. It is one long test because each step needs the state
 * left by those before it, above all where the device stands and who is signed in. Receipt
 * numbers, outlet versions and the audit log show that the steps took effect in order.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { selectPeriodPreset } from '../core/periods.ts';
import { outletInput, syncAs } from '../testing/test-outlets.ts';
import { addGoods } from '../testing/test-products.ts';
import { sell } from '../testing/test-sales.ts';
import { addStaff } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore, testPin } from '../testing/test-store.ts';

let store: TestStore;
// The fixed time makes the date in receipt numbers predictable: 20261019, both in UTC and in
// Indonesia.
beforeEach(() => {
  vi.setSystemTime('2026-10-19T03:00:00Z');
  store = openWorkshop();
});

test('a second outlet opens, sells under its own code, and closes for good', async () => {
  const { call } = store;
  // This code becomes the middle part of the receipt numbers below.
  syncAs(store, 'H2');
  const [main] = (await call.store.loadOutletList()).outlets.map(({ id }) => id) as [string];
  await call.store.saveOutlet(main, outletInput({ name: 'Bandung', code: 'BDG' }));
  const cimahi = await call.store.saveOutlet(null, outletInput());
  addStaff(store, 'Budi', 'CASHIER', { location_ids_json: JSON.stringify([cimahi]) });
  // Stock is counted in thousandths: 5000 is five pieces, and each sale of 1000 takes one.
  const busi = addGoods(store, { sellPrice: 20_000, initialStockMilli: 5000 });
  expect((await sell(store, [[busi, 1000]])).number).toBe('BDG-H2-20261019-0001');
  expect(await call.app.loadRootState()).toMatchObject({ branchChoiceNeeded: true });

  // The daily drawer of the first outlet is open, and stays there.
  await call.store.moveDeviceOutlet(cimahi);
  expect(await call.app.loadRootState()).toMatchObject({
    branchChoiceNeeded: false,
    session: null,
    outletName: 'Cimahi',
  });
  await call.staff.signIn('budi', testPin);
  // The number carries the new outlet's code, and its count starts at 0001 again.
  expect((await sell(store, [[busi, 1000]])).number).toBe('CMH-H2-20261019-0001');
  // All branches are asked for, yet Budi gets one sale of the two: he is assigned to Cimahi alone.
  const today = { period: selectPeriodPreset('today'), search: '', branch: 'ALL', limit: 100 };
  expect(await call.sales.loadTransactions(today)).toMatchObject({
    count: 1,
    transactions: [{ number: 'CMH-H2-20261019-0001' }],
  });

  await call.staff.signIn('ani', testPin);
  // The device still works for Cimahi, so the outlet can't be closed under it.
  await expect(call.store.setOutletActive(cimahi, false)).rejects.toThrow('Pindahkan lokasi perangkat dulu');
  await call.store.moveDeviceOutlet(main);
  // Back at the main outlet, Budi's assignment shuts him out.
  await expect(call.staff.signIn('budi', testPin)).rejects.toMatchObject({ code: 'LOCATION_NOT_ALLOWED' });
  await call.staff.signIn('ani', testPin);
  await expect(call.store.setOutletActive(cimahi, false)).rejects.toMatchObject({
    code: 'CONFIRM_REQUIRED',
    message: expect.stringMatching(
      /^Lokasi "Cimahi" masih memiliki stok 1 barang dan uang tunai Rp[\d.]+\. Transfer stok dulu,/,
    ),
  });
  await call.store.setOutletActive(cimahi, false, true);
  // The typed name is accepted despite its capitals and the blanks around it.
  await call.store.archiveOutlet(cimahi, ' CIMAHI ', testPin);
  await expect(call.store.setOutletActive(cimahi, true)).rejects.toThrow(
    'Cabang "Cimahi" diarsipkan. Pulihkan dari arsip dulu.',
  );
  await call.store.restoreOutlet(cimahi, testPin);
  // Cimahi's version counts its changes: created 1, deactivated 2, archived 3, restored 4.
  // Restoring leaves it inactive, so activating is a step of its own.
  expect((await call.store.loadOutletList()).outlets).toMatchObject([
    { name: 'Bandung', isDevice: true, version: 2 },
    { name: 'Cimahi', isDevice: false, active: 0, archived_at: null, version: 4 },
  ]);
  await call.store.setOutletActive(cimahi, true);
  expect(
    store.database.selectAll(
      "SELECT action, note FROM audit_logs WHERE entity = 'locations' AND entity_id = ? ORDER BY rowid",
      [cimahi],
    ),
  ).toEqual([
    { action: 'CREATE', note: null },
    { action: 'DEACTIVATE', note: 'Dinonaktifkan dengan stok atau uang tersisa' },
    { action: 'ARCHIVE', note: null },
    { action: 'RESTORE', note: null },
    { action: 'ACTIVATE', note: null },
  ]);
});
