import { expect, test } from 'vitest';
import { birthDateStart } from './birth-date.ts';

test.each([
  ['1985-08-17', '1985-08-17'],
  ['2026-01-05', '2026-01-05'],
  ['2026-01-06', '1990-01-01'],
  ['1850-05-01', '1990-01-01'],
  ['2001-02-29', '1990-01-01'],
  ['17 Agustus', '1990-01-01'],
  ['', '1990-01-01'],
])('a birthday known as "%s" is looked for from %s on', (known, start) => {
  expect(birthDateStart(known, '2026-01-05')).toBe(start);
});
