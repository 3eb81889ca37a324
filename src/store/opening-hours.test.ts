/*
 * Pins how opening hours are stored and read back. The first test goes both ways; the table feeds
 * stored texts to the parser alone.
 */
import { expect, test } from 'vitest';
import { openingHoursToJson, parseOpeningHours, usualOpeningDay } from './opening-hours.ts';

test('hours are stored from Monday to Sunday, whichever day was set first', () => {
  const hours = { sun: { ...usualOpeningDay, closed: true }, mon: usualOpeningDay };
  const json =
    '{"mon":{"open":"08:00","close":"21:00","closed":false},"sun":{"open":"08:00","close":"21:00","closed":true}}';
  expect(openingHoursToJson(hours)).toBe(json);
  expect(parseOpeningHours(json)).toEqual(hours);
  // No days at all and null are stored alike.
  expect([openingHoursToJson({}), openingHoursToJson(null)]).toEqual([null, null]);
});

test.each([
  [
    '{"mon":{"open":"00:00","close":"23:59","closed":1},"tue":null,"x":7}',
    { mon: { open: '00:00', close: '23:59', closed: false } },
  ],
  ['{}', {}],
  ['{"mon":{"open":"8:00","close":"21:00"}}', null],
  ['{"mon":{"open":"08:00","close":"24:00"}}', null],
  ['{"mon":"08:00"}', null],
  ['[]', null],
  ['rusak', null],
  ['', null],
  [null, null],
])('%s is read as %j', (text, hours) => {
  // A wrong time spoils the whole text, while a null day, an unknown key or a bad `closed`
  // doesn't. `toEqual` overlooks keys that are undefined.
  expect(parseOpeningHours(text)).toEqual(hours);
});
