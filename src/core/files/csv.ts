import { type Cell, type FileWork, type Row, underWay, writeRows } from './rows.ts';

interface CsvFormat {
  separator: ',' | ';';
  lineEnd: '\n' | '\r\n';
  /** A field with one of these stands in quotes. */
  quoted: RegExp;
  /** Texts stay as they are, also those that a spreadsheet would run. */
  isCopy?: boolean;
}

const csvFormats = {
  report: { separator: ',', lineEnd: '\r\n', quoted: /[",\r\n]/ },
  cashBook: { separator: ',', lineEnd: '\n', quoted: /[",;\r\n]/ },
  /** Indonesian spreadsheet programs part columns at semicolons. */
  importTemplate: { separator: ';', lineEnd: '\r\n', quoted: /[";\r\n]/ },
  /** A whole table for another app to read. */
  tableCopy: { separator: ',', lineEnd: '\r\n', quoted: /[",\r\n]/, isCopy: true },
} as const satisfies Record<string, CsvFormat>;

/** A CSV file in UTF-8. Its byte-order mark tells spreadsheet programs so. */
export function csvFile(rows: Iterable<Row>, formatName: keyof typeof csvFormats, progress = underWay): FileWork {
  const format: CsvFormat = csvFormats[formatName];
  const lineOf = (row: Row) => row.map((cell) => csvField(cell, format)).join(format.separator) + format.lineEnd;
  return writeRows({ head: '\uFEFF' }, rows, lineOf, progress);
}

function csvField(cell: Cell, { quoted, isCopy }: CsvFormat): string {
  const text = typeof cell === 'string' && !isCopy ? withoutFormula(cell) : String(cell ?? '');
  return quoted.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}

/**
 * A customer may call himself "=HYPERLINK(...)", and a spreadsheet would run it: an apostrophe in front makes it a
 * text. Phone numbers may begin with a sign.
 */
const withoutFormula = (text: string): string => (/^\s*(?:[=@]|[+-].*[a-z])/is.test(text) ? `'${text}` : text);
