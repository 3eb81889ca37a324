import { expect, test } from 'vitest';
import { BarcodeKeys } from './barcode-keys.ts';

type Stroke = [key: string, pause: number];

/** Types each key so many milliseconds after the one before, and gives the codes that came out. */
function scanIn(place: 'inField' | 'inText' | 'elsewhere', strokes: Stroke[]): (string | null)[] {
  const keys = new BarcodeKeys();
  let at = 1000;
  return strokes.flatMap(([key, pause]) => {
    at += pause;
    return keys.press(key, at, place).code ?? [];
  });
}

const typed = (text: string, pause: number): Stroke[] => [...text].map((key) => [key, pause]);
const scan = (...strokes: Stroke[]) => scanIn('inField', strokes);

test.each([
  ['a scan', scan(['A', 0], ['Shift', 5], ...typed('BCDEF', 60), ['Enter', 60]), ['ABCDEF']],
  ['a scan that ends with a tab', scan(...typed('899123', 5), ['Tab', 5]), ['899123']],
  ['a "000" key and a quick Enter', scan(['5', 0], ...typed('000', 4), ['Enter', 50]), []],
  ['a pause within', scan(['X', 0], ['A', 61], ...typed('BCDEF', 5), ['Enter', 5]), ['ABCDEF']],
  ['a person at the keyboard', scan(...typed('150000', 61), ['Enter', 61]), []],
  ['a slow scanner where nobody types', scanIn('elsewhere', [...typed('899', 150), ['Enter', 150]]), ['899']],
  ['a scan into a text', scanIn('inText', [...typed('899123', 5), ['Tab', 5]]), ['899123']],
  [
    'a scan into a text over a line that falters',
    scanIn('inText', [...typed('Busi', 100), ['8', 200], ['9', 90], ...typed('9123456', 5), ['Enter', 5]]),
    ['899123456'],
  ],
  ['a late end', scan(...typed('ABCDEF', 5), ['Enter', 61]), []],
  ['two scans', scan(...typed('123456', 5), ['Enter', 5], ...typed('456789', 5), ['Enter', 5]), ['123456', '456789']],
])('%s', (_, codes, expected) => {
  expect(codes).toEqual(expected);
});

test('a text keeps all keys, also those of a scanner', () => {
  const keys = new BarcodeKeys();
  expect([...'899123', 'Enter'].filter((key, at) => keys.press(key, at, 'inText').taken)).toEqual([]);
});

test.each(['Enter', ' '])('"%s" outside a scan still works the button in focus', (key) => {
  expect(new BarcodeKeys().press(key, 0, 'elsewhere').taken).toBe(false);
});

test.each([8, 100])('the second Enter of a scanner that takes %d ms a key presses nothing', (pause) => {
  const keys = new BarcodeKeys();
  let at = 1000;
  const press = (key: string) => {
    at += pause;
    return keys.press(key, at, 'elsewhere');
  };
  for (const key of [...'899123', 'Enter']) press(key);
  expect(press('Enter')).toMatchObject({ taken: true, code: null });
  at += 500;
  expect(press('Enter').taken).toBe(false);
});
