import { expect, test } from 'vitest';
import { businessDateOf, businessDayStart, timeOfDayLabel } from './business-day.ts';

test.each([
  ['2026-01-05T20:59:59.999Z', 4, '2026-01-05'],
  ['2026-01-05T21:00:00.000Z', 4, '2026-01-06'],
  ['2026-01-05T16:59:00.000Z', 0, '2026-01-05'],
  ['2026-01-05T17:00:00.000Z', 0, '2026-01-06'],
  ['2025-12-31T17:30:00.000Z', 12, '2025-12-31'],
])('%s with day change at %i belongs to %s', (timestamp, dayStartHour, day) => {
  expect(businessDateOf(timestamp, dayStartHour)).toBe(day);
});

test('a business day begins at the local hour of the day change', () => {
  expect(businessDayStart('2026-01-06', 4).toISOString()).toBe('2026-01-05T21:00:00.000Z');
  expect(timeOfDayLabel('2026-01-05T21:05:00.000Z')).toBe('04:05');
});
