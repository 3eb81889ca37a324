import { beforeEach, expect, test } from 'vitest';
import { insertRow, updateWhere } from '../core/database/rows.ts';
import type { WorkshopOrderDetails } from '../service_orders/order-details.ts';
import { getServiceOrderRow } from '../service_orders/order-records.ts';
import { addOrder } from '../testing/test-orders.ts';
import { storedData } from '../testing/test-sales.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import type { NotedDetails } from './change-details.ts';
import { validateOdometer } from './odometer.ts';

let store: TestStore;
let order: string;
beforeEach(() => {
  store = openWorkshop();
  insertRow(store.database, 'vehicles', {
    id: 'v',
    plate_key: 'B1',
    plate: 'B 1',
    odometer: 12_000,
    created_at: '',
    updated_at: '',
  });
  const kept = { estimateRev: 3, discount: { type: 'AMOUNT', value: 1 }, towTruck: true };
  order = addOrder(store, { details: { vehicleId: 'v', odometer: 12_000, bay: 'Lift 1', diagnosis: 'Busi', ...kept } });
});

const change = (details: Partial<NotedDetails>) => store.call.workshop.changeWorkshopDetails(order, details);
const details = () => JSON.parse(getServiceOrderRow(store.database, order).details_json);
const vehicle = () => store.database.selectOne('SELECT odometer, version FROM vehicles');

test('a change touches what it names, clears what it empties and keeps what others have stored', async () => {
  const before = details();
  await change({ bay: null, model: ' Beat ', plate: ' b 1234   xyz ' });
  expect(details()).toEqual({ ...before, bay: null, model: 'Beat', plate: 'B 1234 XYZ' });
  const after = storedData(store);
  await change({ model: 'Beat' });
  expect(storedData(store)).toEqual(after);
});

test('a new reading of the odometer reaches the vehicle, and a lower one says why', async () => {
  await change({ bay: 'Lift 2' });
  expect(vehicle()).toEqual({ odometer: 12_000, version: 1 });
  await change({ odometer: 12_500 });
  expect(vehicle()).toEqual({ odometer: 12_500, version: 2 });
  await expect(change({ odometer: 10 })).rejects.toMatchObject({
    code: 'INVALID',
    message: expect.stringContaining('KM terakhir (12.500 km)'),
  });
  await change({ odometer: 10, odometerReset: 'ganti' });
  expect(vehicle()).toEqual({ odometer: 10, version: 3 });
  expect(store.database.selectOne("SELECT note, after_json FROM audit_logs WHERE action = 'ODOMETER_RESET'")).toEqual({
    note: 'ganti',
    after_json: JSON.stringify({ odometer: 10, orderId: order }),
  });
  // The reason was for that reading, and for no other.
  await expect(change({ odometer: 5 })).rejects.toMatchObject({ code: 'INVALID' });
});

test.each<[Partial<WorkshopOrderDetails>, string]>([
  [{ plate: ' ' }, 'Nomor polisi / ID unit wajib diisi'],
  [{ plate: 'x'.repeat(21) }, 'Nomor polisi / ID unit maksimal 20 karakter'],
  [{ vehicleType: 'TRUCK' }, 'Jenis kendaraan tidak valid'],
  [{ color: 'x'.repeat(41), complaint: ' ab ' }, 'Keluhan wajib diisi'],
  [{ color: 'x'.repeat(41), year: 1899 }, 'Tahun tidak valid'],
  [{ color: 'x'.repeat(41) }, 'Warna maksimal 40 karakter'],
  [{ odometer: 10_000_000 }, 'KM tidak valid'],
])('%o is refused: %s', async (wrong, message) => {
  const before = storedData(store);
  await expect(change(wrong)).rejects.toMatchObject({ code: 'INVALID', message });
  expect(storedData(store)).toEqual(before);
});

test('only a workshop notes such details', async () => {
  updateWhere(store.database, 'service_orders', { kind: 'LAUNDRY' }, 'id = ?', [order]);
  await expect(change({ bay: null })).rejects.toMatchObject({ message: 'Detail order tidak sesuai jenis order' });
});

test.each([
  [{ km: null }, null],
  [{ km: null, isRequired: true }, 'KM saat masuk wajib diisi'],
  [{ km: -1 }, 'KM harus angka bulat 0 atau lebih'],
  [{ km: 9_999_999 }, null],
  [{ km: 10_000_000 }, 'KM terlalu besar (maks. 9.999.999)'],
  [{ km: 500, last: 500 }, null],
  [
    { km: 499, last: 1500 },
    'KM tidak boleh lebih kecil dari KM terakhir (1.500 km). Centang "Odometer diganti/rusak" bila memang begitu.',
  ],
  [{ km: 499, last: 500, isReset: true, reason: ' ab ' }, 'Tulis alasan odometer diganti/rusak'],
  [{ km: 499, last: 500, isReset: true, reason: 'ganti' }, null],
])('an odometer at %o: %s', (reading, problem) => {
  expect(validateOdometer(reading)).toBe(problem);
});
