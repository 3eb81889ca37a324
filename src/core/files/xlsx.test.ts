/*
 * Checks workbooks by unpacking them with readZip and comparing the XML of their parts. Reports
 * come from xlsxSheetXml and tables to fill in from buildWorkbook; the tests look at cell texts,
 * column letters, formats, sheet names and the size of the file.
 */
import { expect, test } from 'vitest';
import type { FileContent } from '../../platform/share.ts';
import { readZip } from '../../testing/written-files.ts';
import { finishWork } from '../long-work.ts';
import { buildWorkbook, xlsxSheetXml } from './xlsx.ts';

const rowsOf = (xml: string | undefined) => /<sheetData>(.*)<\/sheetData>/s.exec(xml ?? '')?.[1];

test('a report: a bold header, numbers to add up, texts that may hold anything', async () => {
  const rows = [['Nama', 2026], ['<Budi> & "Ani"\x1D', -1500], [], [null, 0.5]];
  const parts = await readZip(xlsxSheetXml(`Laba & rugi ${'x'.repeat(40)}`, rows));
  // The name is cut to 31 letters before it is escaped: "Laba & rugi " has 12, which leaves room
  // for 19 of the 40.
  expect(parts.get('xl/workbook.xml')).toContain(`<sheet name="Laba &amp; rugi ${'x'.repeat(19)}" sheetId="1"`);
  // The control character \x1D is gone, the row without cells keeps its number, and null becomes
  // an empty text.
  expect(rowsOf(parts.get('xl/worksheets/sheet1.xml'))).toBe(
    [
      '<row r="1"><c r="A1" s="1" t="inlineStr"><is><t>Nama</t></is></c><c r="B1" s="1"><v>2026</v></c></row>',
      '<row r="2"><c r="A2" t="inlineStr"><is><t>&lt;Budi&gt; &amp; &quot;Ani&quot;</t></is></c><c r="B2"><v>-1500</v></c></row>',
      '<row r="3"></row>',
      '<row r="4"><c r="A4" t="inlineStr"><is><t></t></is></c><c r="B4"><v>0.5</v></c></row>',
    ].join(''),
  );
});

test('a long report is small enough to be sent', async () => {
  const rows = Array.from({ length: 20_000 }, (_, index) => [`INV-${index}`, 'Budi', 50_000]);
  const size = { deflated: 0, text: 0 };
  for (const piece of (await finishWork(xlsxSheetXml('Penjualan', rows))) as FileContent) size.deflated += piece.length;
  // The work can be run through only once, so the same report is made again to measure its
  // unpacked text.
  for (const text of (await readZip(xlsxSheetXml('Penjualan', rows))).values()) size.text += text.length;
  expect(size.deflated).toBeLessThan(size.text / 8);
});

test('columns go on after Z', async () => {
  const parts = await readZip(xlsxSheetXml('Data', [Array(703).fill(1)]));
  // Rows have an r attribute too, but it begins with a digit and so doesn't match.
  const columns = parts.get('xl/worksheets/sheet1.xml')?.match(/(?<=r=")[A-Z]+/g);
  expect([25, 26, 51, 52, 701, 702].map((index) => columns?.[index])).toEqual(['Z', 'AA', 'AZ', 'BA', 'ZZ', 'AAA']);
});

test('a table to fill in keeps typed texts and its header in sight', async () => {
  // The second column has no width of its own and gets 18. It is there because the longest row,
  // the header, has two cells.
  const table = { rows: [['Nama', 'HP'], ['Budi']], textColumns: new Set([1]), widths: [30] };
  const empty = { rows: [[]], textColumns: new Set<number>(), widths: [] };
  const parts = await readZip(
    buildWorkbook([
      { name: 'Data', ...table },
      { name: 'Petunjuk', ...empty },
    ]),
  );
  const [data, guide] = [1, 2].map((number) => parts.get(`xl/worksheets/sheet${number}.xml`));
  expect(data).toContain('<pane ySplit="1" topLeftCell="A2" activePane="bottomLeft" state="frozen"/>');
  expect(data).toContain(
    '<cols><col min="1" max="1" width="30" customWidth="1"/><col min="2" max="2" width="18" customWidth="1" style="2"/></cols>',
  );
  // A sheet whose rows have no cells gets no column list at all.
  expect(guide).not.toContain('<cols>');
  expect(parts.get('xl/workbook.xml')).toMatch(/"Data" sheetId="1" r:id="rId1".*"Petunjuk" sheetId="2" r:id="rId2"/);
});
