/*
 * Checks that stored workshop settings are repaired on reading and that saving touches only the
 * entries given. Reading is tried with missing, damaged and out-of-range values; each row names
 * only the settings it is about, as toMatchObject ignores the rest.
 */
import { expect, test } from 'vitest';
import { writeSetting } from '../core/settings.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { saveWorkshopSettings, workshopSettings } from './workshop-settings.ts';

/**
 * What applies when nothing usable is stored.
 */
const forMotorcycles = { mode: 'MOTOR', bays: 0, approveInStore: true, intakePhotos: { MOTOR: 0, CAR: 4 } };

// Bad values fall back one by one. In the row with 51 bays, the limit of 50 is passed, so the
// motorcycle default 0 applies; 7 car photos exceed 6 and become the usual 4, which maxPhotos then
// cuts to 2.
test.each([
  { stored: undefined, settings: forMotorcycles },
  { stored: 'damaged', settings: forMotorcycles },
  { stored: { mode: 'car' }, settings: forMotorcycles },
  { stored: { mode: 'BOTH' }, settings: { mode: 'BOTH', bays: 2, approveInStore: false } },
  { stored: { mode: 'CAR', bays: 50, approveInStore: 1 }, settings: { bays: 50, approveInStore: false } },
  { stored: { bays: 51, maxPhotos: 2, intakePhotos: { CAR: 7 } }, settings: { bays: 0, intakePhotos: { CAR: 2 } } },
  {
    stored: { reminder: { CAR: { km: 8000, months: -1 } } },
    settings: { reminder: { MOTOR: { km: 2000, months: 2 }, CAR: { km: 8000, months: 6 } } },
  },
  { stored: { warrantyTerms: ' ' }, settings: { warrantyTerms: expect.stringContaining('membawa nota') } },
  { stored: { warrantyTerms: ` ${'x'.repeat(301)}` }, settings: { warrantyTerms: 'x'.repeat(300) } },
  {
    stored: { stampCard: { every: 101, itemIds: ['a', '', 7, 'a', 'x'.repeat(61)], freeMaxValue: 5 } },
    settings: { stampCard: { every: 0, itemIds: ['a'], freeMaxValue: 5 } },
  },
  {
    stored: { partDeposit: { required: 'true', percent: 0 } },
    settings: { partDeposit: { required: false, percent: 50 } },
  },
])('what is stored as $stored is read as $settings', ({ stored, settings }) => {
  const { database } = openWorkshop();
  if (stored !== undefined) writeSetting(database, 'workshop', stored);
  expect(workshopSettings(database)).toMatchObject(settings);
});

test('a change writes nothing but itself, and never nonsense', () => {
  const { database, context } = openWorkshop();
  writeSetting(database, 'workshop', { mode: 'CAR', towTruck: true });
  // 99 is beyond the limit of 6 and is stored as the usual 6. The unknown towTruck survives, and
  // no other default is written.
  saveWorkshopSettings(context, { bays: 3, maxPhotos: 99 });
  expect(
    JSON.parse(String(database.selectOne("SELECT value_json FROM settings WHERE key = 'workshop'")?.value_json)),
  ).toEqual({
    towTruck: true,
    mode: 'CAR',
    bays: 3,
    maxPhotos: 6,
  });
});
