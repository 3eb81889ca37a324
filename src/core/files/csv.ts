import { type Cell, type FilePiece, type FileWork, type Row, textPieces, wholeFile } from './rows.ts';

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

export const csvFile = (rows: Iterable<Row>, format: keyof typeof csvFormats): FileWork =>
  wholeFile(csvPieces(rows, format));

/** A CSV file in UTF-8. Its byte-order mark tells spreadsheet programs so. */
export function csvPieces(rows: Iterable<Row>, formatName: keyof typeof csvFormats): Iterable<FilePiece> {
  const format: CsvFormat = csvFormats[formatName];
  const lineOf = (row: Row) => row.map((cell) => csvField(cell, format)).join(format.separator) + format.lineEnd;
  return textPieces({ head: '\uFEFF' }, rows, lineOf);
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
