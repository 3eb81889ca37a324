import { beforeEach, expect, test } from 'vitest';
import { insertRow, updateWhere } from '../../core/database/rows.ts';
import { nowIso } from '../../core/time.ts';
import { serviceOrderLines } from '../../service_orders/order-records.ts';
import { addOrder } from '../../testing/test-orders.ts';
import { expectRefusals, storedData } from '../../testing/test-sales.ts';
import { addStaff, workAs } from '../../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../../testing/test-store.ts';
import { setWorkshopMode } from '../workshop-mode.ts';
import { checkRowId } from './inspection-checks.ts';
import { findingLineDescription, inspectionSummary } from './inspection-grades.ts';
import type { InspectionGradeEntry } from './vehicle-inspection.ts';

let store: TestStore;
let order: string;
beforeEach(() => {
  store = openWorkshop();
  order = addOrder(store, { details: { vehicleType: 'CAR_SMALL' } });
});

const entry = (pointKey: string, grade: InspectionGradeEntry['grade'] = 'OK', note: string | null = null) => ({
  pointKey,
  grade,
  note,
});
const grade = (...entries: InspectionGradeEntry[]) => store.call.workshop.saveInspectionGrades(order, entries);
const load = (id = order) => store.call.workshop.loadInspection(id);

test('grades are summed up in two or three words', () => {
  expect(
    [[], ['OK'], ['ATTENTION', 'OK', 'URGENT', 'ATTENTION'], ['URGENT']].map((grades) =>
      inspectionSummary(grades.map((grade) => ({ grade }))),
    ),
  ).toEqual(['', 'Semua baik', '2 perlu perhatian, 1 segera', '1 segera']);
  expect(findingLineDescription('Rem depan', 'URGENT', 'x'.repeat(300))).toMatch(/^Rem depan \(segera\): x{180}$/);
});

test('the round fits the vehicle, and goes on as it began', async () => {
  const templateOf = async (details: object, change = {}) =>
    (await load(addOrder(store, { details: { ...details }, ...change }))).template;
  expect(await templateOf({ vehicleType: 'CAR_BIG' })).toBe('CAR');
  expect(await templateOf({ vehicleType: 'OTHER' })).toBe('MOTOR');
  setWorkshopMode(store.context, 'CAR');
  expect(await templateOf({ vehicleType: 'OTHER' })).toBe('CAR');
  expect(await templateOf({ vehicleType: 'MOTOR' })).toBe('MOTOR');
  await grade(entry('coolant'));
  updateWhere(store.database, 'service_orders', { details_json: '{"vehicleType":"MOTOR"}' }, 'id = ?', [order]);
  expect(await load()).toMatchObject({ template: 'CAR', summary: 'Semua baik' });
});

test('a point keeps its newest grade, and photos count from before it has one', async () => {
  const [at, photo] = [nowIso(), { order_id: order, check_id: checkRowId(order, 'battery') }];
  insertRow(store.database, 'service_order_photos', {
    id: 'p',
    ...photo,
    taken_at: at,
    created_at: at,
    updated_at: at,
  });
  await grade(entry('battery'), entry('tires', 'ATTENTION', ' tipis '));
  await grade(entry('tires', 'URGENT', 'gundul'));
  const rows = storedData(store).find(([name]) => name === 'service_order_checks');
  await grade(entry('tires', 'URGENT', ' gundul'));
  expect(storedData(store).find(([name]) => name === 'service_order_checks')).toEqual(rows);
  const { points, summary } = await load();
  expect(summary).toBe('1 segera');
  expect(points.filter(({ grade }) => grade !== null)).toEqual([
    { key: 'tires', label: 'Ban (alur & kondisi)', grade: 'URGENT', note: 'gundul', photoCount: 0, isProposed: false },
    { key: 'battery', label: 'Aki', grade: 'OK', note: null, photoCount: 1, isProposed: false },
  ]);
});

test('findings become lines for the cashier to price, and again when those were removed', async () => {
  const budi = addStaff(store, 'Budi', 'PETUGAS');
  workAs(store, budi);
  const propose = () => store.call.workshop.findingsToEstimate(order);
  const lines = () => serviceOrderLines(store.database, order);
  expect(await propose()).toBe(0);
  await grade(entry('body', 'ATTENTION'), entry('brake_front', 'URGENT', 'kampas 2 mm'), entry('ac'));
  expect(await propose()).toBe(2);
  expect(lines()).toMatchObject([
    { description: 'Rem depan (segera): kampas 2 mm', needs_price: 1, staff_user_id: budi },
    { description: 'Body / lecet (perlu perhatian)', unit_price: 0 },
  ]);
  expect(await propose()).toBe(0);
  await store.call.serviceOrders.changeOrderLines(order, { remove: [String(lines()[0]?.id)] });
  expect(await propose()).toBe(1);
  expect((await load()).points.filter(({ isProposed }) => isProposed).map(({ key }) => key)).toEqual([
    'brake_front',
    'body',
  ]);
});

test('what does not fit is refused as a whole', async () => {
  const set = (change: Parameters<typeof addOrder>[1]) =>
    updateWhere(store.database, 'service_orders', change ?? {}, 'id = ?', [order]);
  set({ status: 'PICKED_UP', kind: 'LAUNDRY' });
  const bad = entry('chain_cvt', 'X' as 'OK', 'x'.repeat(301));
  await expectRefusals(store, () => grade(entry('ac'), bad), [
    ['INVALID', 'Hanya untuk order bengkel', () => set({ kind: 'WORKSHOP' })],
    ['INVALID', 'Order yang sudah diambil atau dibatalkan tidak dapat diubah', () => set({ status: 'RECEIVED' })],
    ['INVALID', 'Titik inspeksi tidak dikenal: chain_cvt', () => Object.assign(bad, { pointKey: 'fuel' })],
    ['INVALID', 'Nilai inspeksi tidak valid', () => Object.assign(bad, { grade: 'OK' })],
    ['INVALID', 'Catatan maksimal 300 karakter', () => Object.assign(bad, { note: 'x'.repeat(300) })],
  ]);
  await grade(bad);
  await expect(grade()).rejects.toThrow('Nilai minimal satu titik');
});
