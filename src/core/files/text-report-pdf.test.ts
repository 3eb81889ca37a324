/*
 * Checks the finished PDF by reading its bytes as latin1, where one letter is one byte. So places
 * counted in bytes also work as indexes into the string, and the texts can be picked out with
 * regular expressions.
 */
import { expect, test } from 'vitest';
import { writtenBytes } from '../../testing/written-files.ts';
import { textReportPdf } from './text-report-pdf.ts';

const written = (...args: Parameters<typeof textReportPdf>) => writtenBytes(textReportPdf(...args)).toString('latin1');
/** What stands on each page, its title first. */
const pagesOf = (pdf: string) =>
  [...pdf.matchAll(/stream\n(.*?)endstream/gs)].map(([, page]) =>
    [...(page ?? '').matchAll(/Td \((.*)\) Tj/g)].map(([, text]) => text),
  );
const lines = (count: number) => Array.from({ length: count }, (_, index) => `baris ${index + 1}`);

test('a page holds 76 lines; pages are only counted when there are several', () => {
  // Even a report without lines has one page.
  expect(pagesOf(written('Kas', []))).toEqual([['Kas']]);
  expect(pagesOf(written('Kas', lines(76)))).toEqual([['Kas', ...lines(76)]]);
  expect(pagesOf(written('Kas', lines(77)))).toEqual([
    ['Kas (1/2)', ...lines(76)],
    ['Kas (2/2)', 'baris 77'],
  ]);
});

// The expected texts still have their backslashes, as they are read from the file and not from a
// PDF reader.
test('letters that would end the text or have no place in the font are replaced, and long lines are cut', () => {
  const [page] = pagesOf(written('Kas — Café', ['Oli (1\\2)', 'W'.repeat(120)]));
  expect(page).toEqual(['Kas - Cafe', 'Oli \\(1\\\\2\\)', 'W'.repeat(96)]);
});

// 100 lines need two pages: four shared objects and two for each page make eight. The table counts
// nine, as it begins with an entry for object 0.
test('readers find each object where the table says', () => {
  const pdf = written('Kas', lines(100));
  const table = pdf.slice(Number(/startxref\n(\d+)/.exec(pdf)?.[1]));
  const places = [...table.matchAll(/^(\d{10}) 00000 n $/gm)].map(([, place]) => Number(place));
  expect(places.map((place) => Number.parseInt(pdf.slice(place), 10))).toEqual([1, 2, 3, 4, 5, 6, 7, 8]);
  expect(table).toMatch(/^xref\n0 9\n0{10} 65535 f \n/);
});

// 7600 lines fill 100 pages, and wholeFile pauses after every piece.
test('a long report lets others work between its pages', () => {
  expect([...textReportPdf('Kas', lines(7600))].length).toBeGreaterThanOrEqual(100);
});
