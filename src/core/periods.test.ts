/*
 * Checks which days a period covers, how it is named, and what becomes of it when the date
 * changes. The clock is set by hand, and local time must be UTC+7, because the expected moments
 * are written for that offset.
 */
import { expect, test, vi } from 'vitest';
import { customPeriod, type PeriodPreset, periodLabel, periodTimes, selectPeriodPreset } from './periods.ts';
import { isoUtc } from './time.ts';

test.each<[PeriodPreset, string, string, string]>([
  ['today', 'Hari ini', '2026-03-01', '2026-03-01'],
  ['yesterday', 'Kemarin', '2026-02-28', '2026-02-28'],
  ['week', '7 hari terakhir', '2026-02-23', '2026-03-01'],
  ['month', 'Bulan ini', '2026-03-01', '2026-03-01'],
])('on 1 March, %s is "%s", from %s to %s', (preset, label, first, last) => {
  // On the first of a month the day arithmetic has to cross into February: for the week, day 1 - 6
  // = -5 gives 23 February.
  vi.setSystemTime('2026-03-01T20:00:00+07:00');
  const period = selectPeriodPreset(preset);
  expect(periodLabel(period)).toBe(label);
  expect(isoUtc(period.start)).toBe(isoUtc(new Date(`${first}T00:00:00.000+07:00`)));
  expect(isoUtc(period.end)).toBe(isoUtc(new Date(`${last}T23:59:59.999+07:00`)));
});

test('picked days are named by their dates and count in full', () => {
  // Months count from 0, so 4 is May. The hours 15 and 9 must vanish from the result.
  const [first, last] = [new Date(2024, 4, 1, 15), new Date(2024, 4, 31, 9)];
  expect(periodLabel(customPeriod(first, last))).toBe('1 Mei 2024 – 31 Mei 2024');
  const day = customPeriod(first, first);
  expect(periodLabel(day)).toBe('1 Mei 2024');
  expect([day.start, day.end].map(isoUtc)).toEqual(['2024-04-30T17:00:00.000Z', '2024-05-01T16:59:59.999Z']);
});

test('on a screen that stays open over midnight, today goes on and a picked day stays', () => {
  vi.setSystemTime('2026-03-01T23:59:00+07:00');
  const [today, day] = [selectPeriodPreset('today'), customPeriod(new Date(), new Date())];
  vi.setSystemTime('2026-03-02T00:01:00+07:00');
  // The preset is worked out again from the new clock, although its stored start and end are still
  // those of 1 March.
  expect(periodTimes(today)).toEqual(['2026-03-01T17:00:00.000Z', '2026-03-02T16:59:59.999Z']);
  expect(periodTimes(day)).toEqual(['2026-02-28T17:00:00.000Z', '2026-03-01T16:59:59.999Z']);
});
