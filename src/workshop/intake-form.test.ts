import { expect, test } from 'vitest';
import type { Vehicle } from '../service_orders/vehicles/vehicle-records.ts';
import { emptyIntake, type IntakeForm, intakeFromForm, uncheckedName } from './intake-form.ts';

const known = {
  ...{ id: 'known', type: 'CAR_BIG', brand: 'Toyota', model: null, color: 'Hitam', year: 2019, vin: 'MH1' },
  ...{ engine_no: null, odometer: 12_000 },
} as Vehicle;

const facts = { known: null, mode: 'MOTOR', mayTakeMoney: true } as const;
const filled = (change: Partial<IntakeForm> = {}): IntakeForm => ({
  ...emptyIntake('order', 'MOTOR', true),
  ...{ plate: 'B 1', odometer: '12.500', complaint: 'Rem bunyi' },
  ...change,
});

test('what was typed for a new plate is about no known vehicle, until somebody opens its fields', () => {
  const typed = filled({ brand: 'Honda', ownerName: 'Budi', ownerPhone: '0812', fuel: 'F', belongings: 'Payung' });
  expect(intakeFromForm(typed, facts)).toMatchObject({
    ...{ type: 'MOTOR', brand: 'Honda', ownerName: 'Budi', ownerPhone: '0812', fuel: null, belongings: null },
    odometer: 12_500,
  });
  expect(intakeFromForm(typed, { ...facts, known })).toMatchObject({
    ...{ type: 'CAR_BIG', brand: 'Toyota', model: '', year: 2019, vin: 'MH1', fuel: 'F', belongings: 'Payung' },
    ...{ ownerName: null, ownerPhone: null },
  });
  const edited = { ...typed, type: 'CAR_SMALL', editedVehicleId: 'known', isEditing: true };
  expect(intakeFromForm(edited, { ...facts, known })).toMatchObject({
    type: 'CAR_SMALL',
    brand: 'Honda',
    ownerName: 'Budi',
  });
  const customer = { id: 'siti', name: 'Siti', phone: null };
  expect(intakeFromForm({ ...typed, customer }, facts)).toMatchObject({ customerId: 'siti', ownerName: null });
});

test.each<[string, Partial<IntakeForm>, string]>([
  ['a name alone', { ownerName: ' CV Maju ' }, 'CV Maju'],
  ['a name with a number', { ownerName: 'CV Maju', ownerPhone: '0812' }, ''],
  ['a name that was checked', { ownerName: 'cv  maju', checkedName: 'CV Maju' }, ''],
  ['another one since', { ownerName: 'CV Maju Jaya', checkedName: 'CV Maju' }, 'CV Maju Jaya'],
  ['a customer who was chosen', { ownerName: 'CV Maju', customer: { id: 'maju', name: 'CV Maju', phone: null } }, ''],
])('%s may or may not be a known customer', (_, change, expected) => {
  const form = filled(change);
  expect(uncheckedName(intakeFromForm(form, facts), form)).toBe(expected);
});

test('money and the word of a customer are for those who may take them', () => {
  const line = { description: 'Rem' } as never;
  const form = filled({ deposit: '50.000', lines: [{ line, isPart: false, price: 1 }] });
  expect(intakeFromForm(form, facts)).toMatchObject({
    deposit: { amount: 50_000, method: 'CASH' },
    approveNow: true,
  });
  expect(intakeFromForm(form, { ...facts, mayTakeMoney: false })).toMatchObject({ deposit: null, approveNow: false });
  expect(intakeFromForm(filled(), facts)).toMatchObject({ deposit: null, approveNow: false });
});

test.each<[Partial<IntakeForm>, string, string]>([
  [{ plate: '-', type: null }, 'plate', 'Nomor plat wajib diisi'],
  [{ type: null, odometer: '' }, 'type', 'Pilih jenis kendaraan'],
  [{ odometer: '12rb', complaint: '' }, 'odometer', 'KM saat masuk wajib diisi'],
  [{ complaint: ' ab ' }, 'complaint', 'Isi keluhan pelanggan'],
])('%o takes the user to the field %s', (change, field, message) => {
  expect(() => intakeFromForm(filled(change), facts)).toThrow(expect.objectContaining({ field, message }));
});

test('an odometer that shows less than last time needs a reason, which is kept for no other reading', () => {
  const read = (change: Partial<IntakeForm>) => intakeFromForm(filled(change), { ...facts, known });
  expect(() => read({ odometer: '500' })).toThrow(expect.objectContaining({ field: 'odometer' }));
  const reset = { odometerIsReset: true, odometerReason: 'Diganti' };
  expect(() => read({ ...reset, odometer: '500', odometerReason: '' })).toThrow(
    expect.objectContaining({ field: 'odometerReason' }),
  );
  expect(read({ ...reset, odometer: '500' }).odometerReset).toBe('Diganti');
  expect(read(reset).odometerReset).toBeNull();
  expect(intakeFromForm(filled({ type: 'OTHER', odometer: '' }), facts).odometer).toBeNull();
});
