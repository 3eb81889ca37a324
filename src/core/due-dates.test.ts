/*
 * Checks how stored dates are written in Indonesian, counted in days and moved on to a due day.
 */
import { expect, test } from 'vitest';
import { daysOverdue, formatLongDate, isoDatePlusDays } from './due-dates.ts';

// At 23:30 UTC it is already 1 January here, but the date in the text counts.
test.each([
  ['2024-12-31T23:30:00.000Z', '31 Desember 2024'],
  ['2024-03-09', '9 Maret 2024'],
])('%s is written as "%s"', (isoText, text) => expect(formatLongDate(isoText)).toBe(text));

test.each([
  ['2024-03-01', '2024-03-05', 4],
  ['2024-03-10', '2024-03-05', -5],
  ['2024-03-01T10:00:00.000Z', '2024-03-02', 1],
  ['2024-02-28', '2024-03-01', 2],
  [null, '2024-03-01', 0],
  ['', '2024-03-01', 0],
])('what was due on %s is %s late by %d days', (due, today, days) => expect(daysOverdue(due, today)).toBe(days));

// 31 + 30 is day 61 of January: 1 March in a leap year, 2 March otherwise.
test.each([
  ['2024-01-31T03:00:00.000Z', 30, '2024-03-01'],
  ['2023-01-31T03:00:00.000Z', 30, '2023-03-02'],
  ['2024-03-05T18:00:00.000Z', 0, '2024-03-06'],
])('%s and %d days is %s here', (time, days, day) => expect(isoDatePlusDays(time, days)).toBe(day));
