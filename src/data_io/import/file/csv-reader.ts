import { sumOf } from '../../../core/sum-of.ts';
import { mostColumns, piecesAtOnce, type SheetRow } from './sheet.ts';

/**
 * Spreadsheet programs write UTF-8 or, on many Indonesian computers, Windows-1252: "latin1" is that for a browser. What
 * Excel calls "Unicode Text" is UTF-16.
 */
export function decodeCsvBytes(bytes: Uint8Array): string {
  const [first, second] = bytes;
  if (first === 0xff && second === 0xfe) return new TextDecoder('utf-16le').decode(bytes);
  if (first === 0xfe && second === 0xff) return new TextDecoder('utf-16be').decode(bytes);
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    return new TextDecoder('latin1').decode(bytes);
  }
}

/** What most of the first lines hold equally often: a title above the table may have other marks. */
function detectCsvSeparator(text: string): string {
  const lines = text.slice(0, 20_000).split(/\r\n|\r|\n/, 20);
  const scores = [',', ';', '\t'].map((separator) => {
    const counts = lines.map((line) => line.split(separator).length - 1).filter((count) => count > 0);
    const alike = counts.map((count) => counts.filter((other) => other === count).length);
    return { separator, lines: Math.max(0, ...alike), marks: sumOf(counts) };
  });
  const isBetter = (one: (typeof scores)[0], other: (typeof scores)[0]) =>
    one.lines > other.lines || (one.lines === other.lines && one.marks > other.marks);
  return scores.reduce((best, next) => (isBetter(next, best) ? next : best)).separator;
}

const noColumns: ReadonlySet<number> = new Set();

/** A record may reach over several lines; it is known by its first one. */
export function* parseCsvText(csv: string): Generator<SheetRow | null> {
  const text = csv.startsWith('\uFEFF') ? csv.slice(1) : csv;
  const separator = detectCsvSeparator(text);
  const plainEnd = new RegExp(`[${separator}\r\n]`, 'g');
  let line = 1;
  let cells: string[] = [];
  let recordLine = line;
  let place = 0;
  let seen = 0;

  while (place < text.length) {
    let field = '';
    if (text[place] === '"') {
      const quoted = readQuoted(text, place + 1);
      field = quoted.text;
      place = quoted.end;
      line += field.split('\n').length - 1;
    }
    plainEnd.lastIndex = place;
    const end = plainEnd.exec(text)?.index ?? text.length;
    if (cells.length < mostColumns) cells.push(field + text.slice(place, end));
    if (++seen % piecesAtOnce === 0) yield null;
    place = end + 1;
    if (text[end] === separator) {
      // The text may end here, and with it an empty last field.
      if (place < text.length) continue;
      if (cells.length < mostColumns) cells.push('');
    }
    if (text[end] === '\r' && text[place] === '\n') place += 1;
    yield { line: recordLine, cells, numberColumns: noColumns, dateColumns: noColumns };
    line += 1;
    recordLine = line;
    cells = [];
  }
}

/** Up to the closing quote; two quotes stand for one. */
function readQuoted(text: string, start: number): { text: string; end: number } {
  let read = '';
  let from = start;
  for (;;) {
    const quote = text.indexOf('"', from);
    if (quote === -1) return { text: read + text.slice(from), end: text.length };
    read += text.slice(from, quote);
    if (text[quote + 1] !== '"') return { text: read, end: quote + 1 };
    read += '"';
    from = quote + 2;
  }
}
