import { expect, test } from 'vitest';
import { BarcodeKeys } from './barcode-keys.ts';

type Stroke = [key: string, pause: number];

/** Types each key so many milliseconds after the one before, and gives the codes that came out. */
function scanIn(place: 'inField' | 'elsewhere', strokes: Stroke[]): (string | null)[] {
  const keys = new BarcodeKeys();
  let at = 1000;
  return strokes.flatMap(([key, pause]) => {
    at += pause;
    return keys.press(key, at, place).code ?? [];
  });
}

const scan = (...strokes: Stroke[]) => scanIn('inField', strokes);

test.each([
  ['a scan', scan(['A', 0], ['Shift', 5], ['B', 60], ['C', 60], ['Enter', 60]), ['ABC']],
  ['a scan that ends with a tab', scan(['8', 0], ['9', 5], ['9', 5], ['Tab', 5]), ['899']],
  ['two keys', scan(['A', 0], ['B', 5], ['Enter', 5]), []],
  ['a pause within', scan(['X', 0], ['A', 61], ['B', 5], ['C', 5], ['Enter', 5]), ['ABC']],
  ['a person at the keyboard', scan(['A', 0], ['B', 61], ['C', 61], ['Enter', 61]), []],
  [
    'a slow scanner where nobody types',
    scanIn('elsewhere', [
      ['8', 0],
      ['9', 150],
      ['9', 150],
      ['Enter', 150],
    ]),
    ['899'],
  ],
  ['a late end', scan(['A', 0], ['B', 5], ['C', 5], ['Enter', 61]), []],
  [
    'two scans',
    scan(['1', 0], ['2', 5], ['3', 5], ['Enter', 5], ['4', 5], ['5', 5], ['6', 5], ['Enter', 5]),
    ['123', '456'],
  ],
])('%s', (_, codes, expected) => {
  expect(codes).toEqual(expected);
});

test.each(['Enter', ' '])('"%s" outside a scan still works the button in focus', (key) => {
  expect(new BarcodeKeys().press(key, 0, 'elsewhere').taken).toBe(false);
});
