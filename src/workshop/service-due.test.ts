import { expect, test } from 'vitest';
import { estimateKm, estimateKmPerDay, isLongDue, type OdometerReading, serviceDueStatus } from './service-due.ts';

const read = (...readings: [date: string, km: number][]): OdometerReading[] =>
  readings.map(([date, km]) => ({ date, km }));

test.each([
  [read(['2026-01-01', 14_000], ['2026-01-11', 15_000]), 100],
  [read(['2025-01-01', 0], ['2026-01-01', 14_000], ['2026-01-11', 14_335]), 34],
  [read(['2026-01-01', 14_000]), null],
  [read(['2026-01-01', 14_000], ['2026-01-01', 14_010]), null],
  [read(['2026-01-01', 14_000], ['2026-01-11', 900]), null],
])('%o come to %s km a day', (readings, kmPerDay) => {
  expect(estimateKmPerDay(readings)).toBe(kmPerDay);
});

test('the odometer goes on from the last visit, and never back', () => {
  const readings = read(['2026-01-01', 14_000], ['2026-01-11', 15_000]);
  expect([estimateKm(readings, '2026-01-31'), estimateKm(readings, '2026-01-05')]).toEqual([17_000, 15_000]);
});

const unknown = { date: null, km: null, presentKm: null, kmPerDay: null };

test.each([
  [{ date: '2026-01-30' }, 'OVERDUE'],
  [{ date: '2026-01-31' }, 'SOON'],
  [{ date: '2026-02-07' }, 'SOON'],
  [{ date: '2026-02-08' }, 'OK'],
  [{ km: 17_000, presentKm: 17_000 }, 'OVERDUE'],
  [{ km: 17_700, presentKm: 17_000, kmPerDay: 100 }, 'SOON'],
  [{ km: 17_701, presentKm: 17_000, kmPerDay: 100 }, 'OK'],
  [{ km: 17_001, presentKm: 17_000 }, 'OK'],
  [{ km: 17_000 }, 'OK'],
])('on 31 January a service at %o is %s', (schedule, status) => {
  expect(serviceDueStatus({ ...unknown, ...schedule }, '2026-01-31')).toBe(status);
});

test.each([
  [{ date: '2025-12-02' }, false],
  [{ date: '2025-12-01' }, true],
  [{ km: 17_000, presentKm: 23_000, kmPerDay: 100 }, false],
  [{ km: 17_000, presentKm: 23_001, kmPerDay: 100 }, true],
  [{ km: 17_000, presentKm: 23_001 }, false],
  [{ date: '2026-01-30', km: 17_000, presentKm: 23_001, kmPerDay: 100 }, false],
])('on 31 January a service at %o is long due: %s', (schedule, isLong) => {
  expect(isLongDue({ ...unknown, ...schedule }, '2026-01-31')).toBe(isLong);
});
