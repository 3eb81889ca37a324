import { expect, test } from 'vitest';
import { saveWorkshopSettings, workshopSettings } from '../store/workshop-settings.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { followReading, nextServiceFormDefaults } from './next-service.ts';

const motorcycle = { vehicleType: 'MOTOR', odometer: 12_000, nextService: null };
const agreed = { date: null, km: 15_000, advice: 'Cek rantai' };

test.each([
  {
    name: 'the rule for motorcycles and the advice that is still open',
    details: motorcycle,
    next: { date: '2026-03-31', km: 14_000, advice: 'Ganti ban' },
  },
  {
    name: 'the rule for cars',
    details: { ...motorcycle, vehicleType: 'CAR_BIG' },
    next: { date: null, km: 17_000, advice: 'Ganti ban' },
  },
  {
    name: 'no distance where nobody read the odometer',
    details: { ...motorcycle, odometer: null },
    next: { date: '2026-03-31', km: null, advice: 'Ganti ban' },
  },
  {
    name: 'what was agreed before',
    details: { ...motorcycle, nextService: agreed },
    next: { ...agreed, date: '2026-03-31' },
  },
])('the next service begins with $name', ({ details, next }) => {
  const { database, context } = openWorkshop();
  saveWorkshopSettings(context, { reminder: { MOTOR: { km: 2000, months: 2 }, CAR: { km: 5000, months: 0 } } });
  expect(nextServiceFormDefaults(details, workshopSettings(database), '2026-01-31', 'Ganti ban')).toEqual(next);
});

test.each([
  { name: 'what was reckoned from it', next: { date: null, km: 14_000, advice: null }, km: 15_500 },
  {
    name: 'what the vehicle has passed',
    next: { date: null, km: 13_000, advice: null, asked: true as const },
    km: 15_500,
  },
  { name: 'nothing that lies ahead', next: { date: null, km: 16_000, advice: null }, km: 16_000 },
  { name: 'nothing that was emptied', next: { date: null, km: null, advice: null, asked: true as const }, km: null },
])('a reading that is put right moves $name', ({ next, km }) => {
  const { database, context } = openWorkshop();
  saveWorkshopSettings(context, { reminder: { MOTOR: { km: 2000, months: 2 }, CAR: { km: 5000, months: 0 } } });
  const before = { ...motorcycle, nextService: next };
  const after = { ...before, odometer: 13_500 };
  expect(followReading(before, after, workshopSettings(database))).toEqual({ ...next, km });
});
