/*
 * Checks the exact text that csvFile writes in each format, from the byte-order mark to the last
 * line end.
 */
import { expect, test } from 'vitest';
import { writtenBytes } from '../../testing/written-files.ts';
import { csvFile } from './csv.ts';

const written = (...args: Parameters<typeof csvFile>) => writtenBytes(csvFile(...args)).toString();

// A semicolon alone brings quotes in the last two formats only. Null leaves an empty field after
// its separator, and a row without cells is just a line end.
test.each([
  ['report', '\uFEFFOli; 1 liter,"Budi, ""Bos""","a\nb",-5000,1.5,\r\n\r\n'],
  ['cashBook', '\uFEFF"Oli; 1 liter","Budi, ""Bos""","a\nb",-5000,1.5,\n\n'],
  ['importTemplate', '\uFEFF"Oli; 1 liter";"Budi, ""Bos""";"a\nb";-5000;1.5;\r\n\r\n'],
] as const)('the format "%s"', (format, expected) => {
  expect(written([['Oli; 1 liter', 'Budi, "Bos"', 'a\nb', -5000, 1.5, null], []], format)).toBe(expected);
});

// A sign in front is guarded only when a letter follows somewhere, which spares phone numbers, "-"
// and "-5%".
test('no text is run as a formula, and only a copy keeps it as it is', () => {
  const texts = ['=1+1', ' @SUM(A1)', "+cmd|'/C calc'!A0", '- ganti oli', '+62 812-3456', '-', '-5%', 'a=b'];
  const guarded = ["'=1+1", "' @SUM(A1)", "'+cmd|'/C calc'!A0", "'- ganti oli", '+62 812-3456', '-', '-5%', 'a=b'];
  expect(written([texts], 'report')).toBe(`\uFEFF${guarded.join(',')}\r\n`);
  expect(written([texts], 'tableCopy')).toBe(`\uFEFF${texts.join(',')}\r\n`);
});

test('a long table lets others work in between and loses no row', () => {
  const names = Array.from({ length: 20_000 }, (_, index) => `Part ${index} é`);
  const rows = names.map((name) => [name]);
  // About 269,000 letters in pieces of at least 65,536 make five steps.
  expect([...csvFile(rows, 'report')].length).toBeGreaterThan(2);
  expect(written(rows, 'report')).toBe(`\uFEFF${names.join('\r\n')}\r\n`);
});
