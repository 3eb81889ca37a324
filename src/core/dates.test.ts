/*
 * Checks the date helpers on a device clock seven hours ahead of UTC, which the expected texts
 * take for granted. Helpers given a moment answer in local time, while those given a day text
 * count in UTC, so no time zone can shift them.
 */
import { expect, test, vi } from 'vitest';
import {
  addMonthsClamped,
  dayBefore,
  dayLabel,
  daysBetween,
  formatDayMonthTime,
  localDateOf,
  longDateText,
  parseYmd,
  shortDateText,
  ymdText,
} from './dates.ts';
import { isoUtc } from './time.ts';

test('a moment belongs to the day on the shop wall, and is stored in UTC', () => {
  const afterMidnight = new Date(2026, 0, 5, 0, 30, 0, 5);
  expect(ymdText(afterMidnight)).toBe('2026-01-05');
  expect(isoUtc(afterMidnight)).toBe('2026-01-04T17:30:00.005Z');
  expect(localDateOf('2026-01-04T17:30:00.005Z')).toBe('2026-01-05');
  expect(shortDateText(afterMidnight)).toBe('5 Jan 2026');
});

test('a moment names its year only where that is another one on the shop wall', () => {
  // In the shop it is now 23:59 on 31 December 2027. The third moment is one minute later, so it
  // names 2028 although UTC still has 2027.
  vi.setSystemTime('2027-12-31T16:59:00Z');
  const moments = ['2026-07-31T17:05:00Z', '2027-07-31T17:05:00Z', '2027-12-31T17:00:00Z'];
  expect(moments.map(formatDayMonthTime)).toEqual(['1 Agu 2026 00:05', '1 Agu 00:05', '1 Jan 2028 00:00']);
});

test('the day before goes back over months, years and leap days', () => {
  expect([new Date(2026, 0, 1), new Date(2024, 2, 1)].map(dayBefore)).toEqual(['2025-12-31', '2024-02-29']);
});

test.each([
  ['2026-01-05', 'Senin, 5 Januari 2026', 'Senin 5 Jan 2026'],
  ['2026-08-16', 'Minggu, 16 Agustus 2026', 'Minggu 16 Agu 2026'],
])('%s is "%s" or "%s"', (day, long, short) => {
  expect([longDateText(day), dayLabel(day)]).toEqual([long, short]);
});

test('day texts are read from their start and counted apart', () => {
  expect(isoUtc(parseYmd('2024-05-06T10:00:00Z'))).toBe('2024-05-06T00:00:00.000Z');
  expect(isoUtc(parseYmd('2024-02-30'))).toBe('2024-03-01T00:00:00.000Z');
  expect(() => parseYmd('6/5/2024')).toThrow('invalid date 6/5/2024');
  // 2024 is a leap year, so 366 days lead to its last day and one more to 2025.
  expect([daysBetween('2024-05-06', '2024-05-01'), daysBetween('2023-12-31', '2025-01-01')]).toEqual([-5, 367]);
});

test('months are added without running over the end of a shorter one', () => {
  // Thirty days after 1 February 2024 would be 2 March, so the result is capped at 29 February.
  const added = [
    addMonthsClamped('2023-08-31', 6),
    addMonthsClamped('2024-08-31', 6),
    addMonthsClamped('2026-12-15', 1),
  ];
  expect(added).toEqual(['2024-02-29', '2025-02-28', '2027-01-15']);
});
