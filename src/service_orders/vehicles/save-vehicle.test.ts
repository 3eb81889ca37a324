import { beforeEach, expect, test } from 'vitest';
import { updateWhere } from '../../core/database/rows.ts';
import { addCustomer } from '../../testing/test-customers.ts';
import { openWorkshop, type TestStore } from '../../testing/test-store.ts';
import { vehicle } from '../../testing/test-vehicles.ts';
import { saveVehicle, type VehicleInput } from './save-vehicle.ts';
import { getVehicle, type Vehicle } from './vehicle-records.ts';

let store: TestStore;
beforeEach(() => {
  store = openWorkshop();
});

const save = (change: Partial<VehicleInput> = {}): string => saveVehicle(store.context, vehicle(change));
const stored = (id: string): Vehicle => getVehicle(store.database, id);

test('a plate is the same vehicle however it is typed, and on every device', () => {
  const id = save({ plate: 'b 1234-xyz', brand: ' Honda ', vin: 'MH1', engineNo: 'JM1' });
  expect(id).toBe('ff15fcbb-d05c-5365-893d-b4181b21768f');
  expect(stored(id)).toMatchObject({ plate_key: 'B1234XYZ', plate: 'B 1234 XYZ', brand: 'Honda', version: 1 });

  expect(save({ plate: 'B1234 XYZ', brand: ' ', color: 'Merah' })).toBe(id);
  expect(stored(id)).toMatchObject({ brand: null, color: 'Merah', vin: 'MH1', engine_no: 'JM1', version: 2 });
  expect(stored(save({ plate: 'ab12c3' })).plate).toBe('AB 12 C 3');
});

test.each<[Partial<VehicleInput>, string | null, string]>([
  [{ plate: ' - ' }, 'INVALID', 'Nomor plat wajib diisi'],
  [{ plate: 'ABCD EFGH IJKL MNOP' }, null, ''],
  [{ plate: 'ABCDEFGHIJKLMNOPQ' }, 'INVALID', 'Nomor plat terlalu panjang (maks. 16 huruf/angka)'],
  [{ type: 'TRUCK' }, 'VALIDATION', 'Jenis kendaraan tidak valid'],
  [{ year: 1899 }, 'VALIDATION', 'Tahun kendaraan tidak valid'],
  [{ year: 2100, odometer: 0, brand: `${'a'.repeat(60)} ` }, null, ''],
  [{ odometer: -1 }, 'VALIDATION', 'Kilometer tidak boleh negatif'],
  [{ brand: 'a'.repeat(61) }, 'VALIDATION', 'Merek maksimal 60 karakter'],
  [{ vin: 'a'.repeat(31) }, 'VALIDATION', 'No. rangka maksimal 30 karakter'],
])('%o is accepted, or refused with its reason', (change, code, message) => {
  if (code === null) save(change);
  else expect(() => save(change)).toThrow(expect.objectContaining({ code, message }));
});

test('a vehicle belongs to a customer who is still there, and never to everybody', () => {
  const ani = addCustomer(store, 'Ani');
  const merged = addCustomer(store, 'Ani 2', { merged_into: ani });
  const gone = addCustomer(store, 'Candra', { deleted_at: '2026-01-01' });
  expect(stored(save({ customerId: merged })).customer_id).toBe(ani);
  expect(() => save({ customerId: gone })).toThrow('Pelanggan tidak ditemukan');
  expect(stored(save({ customerId: 'customer-walk-in' })).customer_id).toBeNull();
});

test('a plate that comes back has no schedule of the vehicle that once stood under it', () => {
  const id = save();
  const schedule = { next_service_date: '2026-07-01', next_service_km: 12_000, service_advice: 'Ganti kampas' };
  updateWhere(store.database, 'vehicles', schedule, 'id = ?', [id]);
  save();
  expect(stored(id)).toMatchObject(schedule);
  updateWhere(store.database, 'vehicles', { deleted_at: '2026-05-01' }, 'id = ?', [id]);
  save();
  expect(stored(id)).toMatchObject({ next_service_date: null, next_service_km: null, service_advice: null });
});

test('a change of some things leaves the others as they are', async () => {
  const [siti, budi] = ['Siti', 'Budi'].map((name) => addCustomer(store, name));
  const known = { year: 2019, odometer: 8000, vin: 'MH1', customerId: siti as string };
  const id = save({ ...known, brand: 'Honda', note: 'Spion retak' });
  const { changeVehicleOwner, editVehicle } = store.call.serviceOrders;
  await changeVehicleOwner(id, budi as string);
  expect(stored(id)).toMatchObject({ brand: 'Honda', year: 2019, customer_id: budi });
  await editVehicle(id, { type: 'CAR_BIG', brand: 'Toyota', model: '', color: null, note: null });
  expect(stored(id)).toMatchObject({
    ...{ type: 'CAR_BIG', brand: 'Toyota', model: null, note: null },
    ...{ year: 2019, odometer: 8000, vin: 'MH1', customer_id: budi },
  });
});
