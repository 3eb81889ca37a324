/*
 * Checks which typed texts count as a map point or a plain number, and that everything else gives
 * null.
 */
import { expect, test } from 'vitest';
import { parseDecimalNumber, parseLocationPoint } from './typed-point.ts';

const bandung = { latitude: -6.914744, longitude: 107.60981 };

// 91 fits the pattern and fails on its range, while 123.5 already has one digit too many for a
// latitude.
test.each([
  ['-6.914744, 107.609810', bandung],
  ['-6,914744;107,609810', bandung],
  [' -6.914744 107.609810 ', bandung],
  ['-6.9147446, 107.6098104', { latitude: -6.914745, longitude: 107.60981 }],
  ['91, 10', null],
  ['10, 181', null],
  ['123.5, 10', null],
  ['-6.914744', null],
  ['https://maps.example/@-6.914744,107.609810', null],
])('"%s" as two plain numbers', (text, point) => expect(parseLocationPoint(text)).toEqual(point));

test.each([
  [' 10 ', 10],
  ['10.5', 10.5],
  ['-3', -3],
  ['', null],
  ['10 km', null],
  ['1e3', null],
])('"%s" as a number', (text, number) => expect(parseDecimalNumber(text)).toBe(number));
