import { crc32, deflateRawSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { buildWorkbook } from '../../../core/files/xlsx.ts';
import { storedZip } from '../../../core/files/zip.ts';
import { finishWork } from '../../../core/long-work.ts';
import { writtenBytes } from '../../../testing/written-files.ts';
import { readSpreadsheetFile } from './read-spreadsheet.ts';
import type { ParsedSheet } from './sheet.ts';

const read = (content: string | Buffer, name = 'data.csv') =>
  finishWork(
    readSpreadsheetFile(
      Uint8Array.from(typeof content === 'string' ? Buffer.from(content) : content),
      name,
      () => false,
    ),
  ) as Promise<ParsedSheet>;

const rowsOf = ({ allRows }: ParsedSheet) => allRows.map(({ line, cells }) => [line, ...cells]);

/** A compressed archive, as spreadsheet programs write it. */
function zipped(parts: Record<string, string | Buffer>): Buffer {
  const entries = Object.entries(parts).map(([name, text]) => ({
    name,
    data: [Uint8Array.from(deflateRawSync(text))],
    original: { size: Buffer.byteLength(text), crc: crc32(text) },
  }));
  return writtenBytes(storedZip(entries));
}

const workbook = (sheetData: string, parts: Record<string, Buffer> = {}) =>
  zipped({
    'xl/workbook.xml': '<workbook/>',
    'xl/worksheets/sheet1.xml': `<sheetData>${sheetData}</sheetData>`,
    ...parts,
  });

test.each([
  [
    'the marks of Indonesian Excel',
    'nama;harga\nOli, 1 l;15.000',
    [
      [1, 'nama', 'harga'],
      [2, 'Oli, 1 l', '15.000'],
    ],
  ],
  [
    'a title that has other marks',
    'Harga, Januari, Bandung\na;b\n1;2',
    [
      [1, 'Harga, Januari, Bandung'],
      [2, 'a', 'b'],
      [3, '1', '2'],
    ],
  ],
  ['a tie of marks', 'a,b;c', [[1, 'a', 'b;c']]],
  ['a mark of UTF-8', '\uFEFFnama\tno\r\n', [[1, 'nama', 'no']]],
  [
    'quotes',
    'a,b\n"1 ""2""\nx"y,5" z\n\n"",",\r\n',
    [
      [1, 'a', 'b'],
      [2, '1 "2"\nxy', '5" z'],
      [5, '', ',\r\n'],
    ],
  ],
  [
    'an empty last cell',
    'a,b\n1,',
    [
      [1, 'a', 'b'],
      [2, '1', ''],
    ],
  ],
])('CSV with %s', async (_, text, rows) => {
  expect(rowsOf(await read(text))).toEqual(rows);
});

test('text is read in the letters in which Windows and Excel write it', async () => {
  expect((await read(Buffer.from('José', 'latin1'))).headers).toEqual(['José']);
  expect((await read(Buffer.from('\uFEFFnama\tkota\n', 'utf16le'), 'data.txt')).headers).toEqual(['nama', 'kota']);
});

test('the sheet is read that people see and whose titles are known, and they are told so', async () => {
  const sheets = { Lama: 'state="hidden"', Sampul: '', Harga: '', Rekap: '' };
  const parts = Object.entries(sheets).map(([name, state], id) => ({
    sheet: `<sheet name="${name}" ${state} r:id="r${id}"/>`,
    target: `<Relationship Id="r${id}" Target="worksheets/${id}.xml"/>`,
    file: [`xl/worksheets/${id}.xml`, `<row><c t="str"><v>${name}_x000D_\n1</v></c></row>`] as const,
  }));
  const file = zipped({
    'xl/workbook.xml': parts.map(({ sheet }) => sheet).join(''),
    'xl/_rels/workbook.xml.rels': parts.map(({ target }) => target).join(''),
    ...Object.fromEntries(parts.map((part) => part.file)),
  });
  const readWith = async (title: string) => {
    const isKnown = (rows: ParsedSheet['allRows']) => rows.some(({ cells }) => cells[0]?.startsWith(title));
    return (await finishWork(readSpreadsheetFile(Uint8Array.from(file), 'a.xlsx', isKnown))) as ParsedSheet;
  };
  expect(await readWith('Harga')).toMatchObject({
    headers: ['Harga\r\n1'],
    sheetNote: 'Lembar "Harga" dibaca. Yang tidak dibaca: "Lama", "Sampul", "Rekap".',
  });
  expect((await readWith('Lama')).headers).toEqual(['Sampul\r\n1']);
});

test('the sheet with the data, as spreadsheet programs write it', async () => {
  const rels =
    '<Relationship Id="a" Target="worksheets/guide.xml"/><Relationship Id="b" Target="/xl/worksheets/d.xml"/>';
  const row = [
    '<x:c r="A1" t="s"><x:v>2</x:v></x:c><x:c t="s"><x:v>1</x:v></x:c><x:c r="D1" t="s"><x:v>9</x:v></x:c>',
    '<x:c t="inlineStr"><x:is><x:r><x:t>A &amp; </x:t></x:r><x:t xml:space="preserve"/><x:t>B&#x41;</x:t></x:is></x:c>',
    '<x:c t="str"><x:f>1&lt;2</x:f><x:v>&lt;ya></x:v></x:c><x:c t="b"><x:v>1</x:v></x:c>',
  ];
  const numbers = ['1500.0', '0.1', '1E+20', '1.5E-3', '12.0'].map((value) => `<c><v>${value}</v></c>`);
  const dates = ['45658.7', '59', '61'].map((value) => `<c s="1"><v>${value}</v></c>`);
  const barcode = '<c s="2"><v>899</v></c>';
  const file = zipped({
    'xl/workbook.xml': '<sheet name=" Petunjuk" r:id="a"/><sheet name="Data" sheetId="2" r:id="b"/>',
    'xl/_rels/workbook.xml.rels': rels,
    'xl/sharedStrings.xml':
      '<si><t>Nol</t></si><si/><si><r><t>Du</t></r><r><t>a</t></r><rPh><t>x</t></rPh></si><si><t>Tiga</t></si>',
    'xl/styles.xml':
      '<numFmt numFmtId="164" formatCode="[Red]d mmm"/><numFmt numFmtId="165" formatCode="00000"/><cellStyleXfs><xf/></cellStyleXfs><cellXfs><xf numFmtId="0"/><xf numFmtId="164"/><xf numFmtId="165"/></cellXfs>',
    'xl/worksheets/d.xml': `<x:row r="1">${row.join('')}</x:row><row/><row>${numbers.join('')}</row><row r="7">${dates.join('')}${barcode}</row>`,
  });
  const sheet = await read(file, 'data.xlsx');
  expect(rowsOf(sheet)).toEqual([
    [1, 'Dua', '', '', '', 'A & BA', '<ya>', 'ya'],
    [3, '1500', '0.1', `1${'0'.repeat(20)}`, '0.0015', '12'],
    [7, '2025-01-01', '1900-02-28', '1900-03-01', '00899'],
  ]);
  expect(sheet.dataRows.map(({ numberColumns, dateColumns }) => [numberColumns.size, dateColumns.size])).toEqual([
    [5, 0],
    [1, 3],
  ]);
});

test('a workbook of the app itself comes back as it was', async () => {
  const rows = [
    ['Nama', 'HP'],
    ['<Budi> & "Ani"', '0812'],
  ];
  const file = writtenBytes(buildWorkbook([{ name: 'Data', rows, textColumns: new Set([1]), widths: [] }]));
  expect(rowsOf(await read(file, 'unduhan'))).toEqual(rows.map((cells, index) => [index + 1, ...cells]));
});

const lines = (count: number) => 'nama\n'.repeat(count);
const good = workbook('<row/>');

/** With other bytes where the first entry begins. */
const damaged = (file: Buffer) => Buffer.from(file).fill(0xff, 30 + 'xl/workbook.xml'.length, 50);

/** One bit makes another price. */
function withFlippedBit(): Buffer {
  const sheet = Buffer.from('<row><c><v>12500</v></c></row>');
  const file = writtenBytes(
    storedZip([
      { name: 'xl/workbook.xml', data: [Uint8Array.from(Buffer.from('<workbook/>'))] },
      { name: 'xl/worksheets/sheet1.xml', data: [Uint8Array.from(sheet)] },
    ]),
  );
  file.write('92500', file.indexOf('12500'));
  return file;
}

const withPassword = Buffer.from(`\xd0\xcf${'\0'.repeat(600)}${[...'EncryptedPackage'].join('\0')}`, 'latin1');

test.each<[string | Buffer, string, string, string]>([
  ['', 'a.csv', 'nothing', 'File kosong'],
  ['x', 'a.xls', 'old Excel', 'File .xls (Excel lama) belum bisa dibaca'],
  ['x', 'a.pdf', 'another file', 'Pilih file .xlsx atau .csv'],
  ['nama', 'a.xlsx', 'a wrong name', 'File .xlsx rusak atau bukan file Excel'],
  [' ; \n\n', 'a.csv', 'blank rows', 'File kosong: tidak ada baris judul kolom'],
  [lines(5002), 'a.csv', 'too many rows', 'Maksimal 5.000 baris per impor (file ini 5.001 baris)'],
  [good.subarray(0, 60), 'a.xlsx', 'half of a file', 'File .xlsx rusak (bukan zip yang utuh)'],
  [good.subarray(40), 'PK.xlsx', 'a file without its start', 'File .xlsx rusak'],
  [zipped({ 'a.txt': 'x' }), 'a.xlsx', 'another archive', 'File .xlsx rusak (workbook tidak ada)'],
  [
    workbook('', { 'xl/sharedStrings.xml': Buffer.alloc(45_000_000) }),
    'a.xlsx',
    'a bomb',
    'Isi file .xlsx terlalu besar',
  ],
  [damaged(good), 'a.xlsx', 'damaged data', 'File .xlsx rusak. Simpan ulang'],
  [withFlippedBit(), 'a.xlsx', 'another price', 'File .xlsx rusak. Simpan ulang'],
  [workbook('<row><c><f>A1*2</f><v></v></c></row>'), 'a.xlsx', 'open formulas', 'File ini berisi rumus'],
  [withPassword, 'a.xlsx', 'a password', 'File ini memakai kata sandi'],
  [zipped({ 'content.xml': 'x' }), 'a.ods', 'another program', 'File .ods (LibreOffice) belum bisa dibaca'],
  [zipped({ 'produk.xlsx': 'x' }), 'a.zip', 'an archive of sheets', 'Ini file .zip. Buka (ekstrak) dulu'],
  [zipped({ 'xl/workbook.xml': 'x' }), 'a.xlsx', 'no sheet', 'File .xlsx tidak berisi lembar data'],
  // Whoever looks at a letter twice takes hours for these.
  [workbook('<row r="1"><c><v>'.repeat(500_000)), 'a.xlsx', 'unclosed tags', 'File kosong'],
  [workbook(`<row ${'a'.repeat(20_000_000)}`), 'a.xlsx', 'an unclosed name', 'File kosong'],
  [workbook(`<row ${' '.repeat(20_000_000)}r="1"/>`), 'a.xlsx', 'many blanks before a name', 'File kosong'],
])('%#: refused in plain words', async (content, name, _, message) => {
  await expect(read(content, name)).rejects.toThrow(message);
});

test('5,000 rows are read', async () => {
  expect((await read(lines(5001))).dataRows).toHaveLength(5000);
});
