import { beforeEach, expect, test, vi } from 'vitest';
import { selectPeriodPreset } from '../core/periods.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { payBack, takePayment } from '../testing/test-takings.ts';

let store: TestStore;
beforeEach(() => {
  // Half past six in the morning: in London it is still the day before.
  vi.setSystemTime('2026-01-04T23:30:00Z');
  store = openWorkshop();
});

const week = (branch: string | null = null) => ({ period: selectPeriodPreset('week'), branch });

/** Two days of the drawer, then two shifts. */
async function workTwoDays(): Promise<void> {
  const { call } = store;
  takePayment(store, { CASH: 60_000 });
  await call.cash.countDailyDrawer(58_000, '');
  vi.setSystemTime('2026-01-06T01:00:00Z');
  takePayment(store, { CASH: 40_000 });
  await call.cash.changeCashMode('SHIFT');
  await call.cash.openShift(98_000);
  payBack(store, takePayment(store, { CASH: 50_000 }), 'CASH', 20_000);
  takePayment(store, { CASH: 7000 }, { status: 'VOIDED' });
  vi.setSystemTime('2026-01-06T10:00:00Z');
  await call.cash.closeOwnShift(129_000, '');
  await call.cash.openShift(129_000);
}

test('a recap has the days of the drawer, what each cashier did, and every shift', async () => {
  await workTwoDays();
  expect(`${(await store.call.reports.printDrawerRecap(week())).text}\n`).toBe(`Bengkel Maju
REKAP UANG LACI
31 Des 2025 – 6 Jan 2026
--------------------------------
Laci harian 2026-01-05
Sisa kemarin: Rp0
Masuk: Rp60.000
Keluar: Rp0
Selisih: -2.000
Sisa: Rp58.000
Laci harian 2026-01-06
Sisa kemarin: Rp58.000
Masuk: Rp40.000
Keluar: Rp0
Selisih: tidak dihitung
Sisa: Rp98.000
--------------------------------
Ani
Shift / transaksi: 2 / 1
Penjualan: Rp50.000
Retur: -Rp20.000
Void: 1
Selisih kas: +1.000
--------------------------------
SFT-20260106-0001 Ani: +1.000
SFT-20260106-0002 Ani: buka
`);
});

test('what a cashier had too much in one shift hides nothing that was missing in another, and no count is not right', async () => {
  const { cash, reports } = store.call;
  const recap = async () => (await reports.printDrawerRecap(week())).text;
  await cash.changeCashMode('SHIFT');
  await cash.openShift(100_000);
  expect(await recap()).toContain('Selisih kas: belum dihitung');
  await cash.closeOwnShift(50_000, '');
  await cash.openShift(50_000);
  await cash.closeOwnShift(100_000, '');
  expect(await recap()).toContain('Selisih kas: kurang 50.000, lebih 50.000');
});

test('its file has the same figures for a spreadsheet', async () => {
  await workTwoDays();
  const file = await store.call.reports.exportDrawerRecap(week(), 'csv');
  expect([file.name, file.subject]).toEqual([
    'uang-laci_2025-12-31_2026-01-06.csv',
    'Uang laci 31 Des 2025 – 6 Jan 2026',
  ]);
  const [, totals, , , ...rows] = Buffer.concat(file.content).toString().split('\r\n');
  expect(totals).toBe('Toko Utama,Ani,4,3,150000,20000,1,-1000');
  expect(rows).toEqual([
    expect.stringMatching(
      /^LACI-20260105,Toko Utama,Ani,CLOSED,2026-01-05 06:30,.*,0,1,60000,60000,0,2000,0,58000,58000,-2000,Laci harian$/,
    ),
    expect.stringMatching(/^LACI-20260106,.*,58000,1,40000,40000,0,0,0,98000,98000,,Laci harian$/),
    expect.stringMatching(/^SFT-20260106-0001,.*,98000,1,50000,50000,0,0,20000,128000,129000,1000,Shift$/),
    expect.stringMatching(/^SFT-20260106-0002,.*,OPEN,2026-01-06 17:00,,129000,.*,129000,,,Shift$/),
    '',
  ]);
});

test('who leads a workshop sees its drawers, and who works at one outlet only those there', async () => {
  const { call, database } = store;
  takePayment(store, { CASH: 60_000 });
  const east = addOutlet(store, 'Timur');
  expect((await call.reports.loadDrawerRecap(week('ALL'))).dailyDrawers).toHaveLength(1);
  expect((await call.reports.printDrawerRecap(week('ALL'))).text).toContain('Laci harian 2026-01-05 - Toko Utama\n');
  workAs(store, addStaff(store, 'Dewi', 'CASHIER', { location_ids_json: JSON.stringify([east]) }));
  await expect(call.reports.loadDrawerRecap(week())).rejects.toMatchObject({
    code: 'FORBIDDEN',
    message: 'Anda tidak memiliki akses laporan',
  });
  database.execute(`UPDATE roles SET permissions_json = '["services.manage"]' WHERE system_role = 'CASHIER'`);
  workAs(store, store.context.session.userId);
  expect((await call.reports.loadDrawerRecap(week('ALL'))).dailyDrawers).toEqual([]);
});
