import { foldAccents } from '../fold-accents.ts';
import { type FilePiece, type FileWork, wholeFile } from './rows.ts';

const linesPerPage = 76;
const longestLine = 96;

/**
 * Lines of text on A4 pages, in a typewriter font that every reader brings along: columns padded with blanks stand in
 * line. What is longer than 96 letters is cut.
 */
export const textReportPdf = (title: string, lines: readonly string[]): FileWork =>
  wholeFile(pdfPieces(reportObjects(title, lines)));

/** Page by page, as a report may hold years. */
function* reportObjects(title: string, lines: readonly string[]): Generator<string, void> {
  const pageCount = Math.max(1, Math.ceil(lines.length / linesPerPage));
  const pages = Array.from({ length: pageCount }, (_, index) => ({ index, textId: 5 + 2 * index, id: 6 + 2 * index }));
  yield '<< /Type /Catalog /Pages 2 0 R >>';
  yield `<< /Type /Pages /Kids [${pages.map(({ id }) => `${id} 0 R`).join(' ')}] /Count ${pageCount} >>`;
  yield font('Courier');
  yield font('Courier-Bold');
  for (const { index, textId } of pages) {
    const pageNumber = pageCount > 1 ? ` (${index + 1}/${pageCount})` : '';
    const text = pageText(title, pageNumber, lines.slice(index * linesPerPage, (index + 1) * linesPerPage));
    yield `<< /Length ${text.length} >>\nstream\n${text}endstream`;
    yield `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595.28 841.89] /Resources << /Font << /F1 3 0 R /F2 4 0 R >> >> /Contents ${textId} 0 R >>`;
  }
}

const font = (name: string): string =>
  `<< /Type /Font /Subtype /Type1 /BaseFont /${name} /Encoding /WinAnsiEncoding >>`;

function pageText(title: string, pageNumber: string, lines: readonly string[]): string {
  const head = `BT /F2 11 Tf 36 801.89 Td (${pdfText(title)}${pageNumber}) Tj ET\n`;
  const body = lines.map((line, index) => {
    return `BT /F1 9 Tf 36 ${(779.89 - 10.2 * index).toFixed(2)} Td (${pdfText(line)}) Tj ET\n`;
  });
  return head + body.join('');
}

const pdfText = (text: string): string =>
  String.fromCharCode(...foldAccents(text.slice(0, longestLine))).replace(/[\\()]/g, '\\$&');

/** The objects, numbered from 1, and a table of the places where they begin. */
function* pdfPieces(objects: Iterable<string>): Generator<FilePiece, void> {
  // The four letters beyond ASCII tell programs that this isn't a text file.
  const head = pieceOf('%PDF-1.4\n%\xE2\xE3\xCF\xD3\n');
  yield head;
  let size = head.length;
  const places: string[] = [];
  for (const body of objects) {
    places.push(`${String(size).padStart(10, '0')} 00000 n \n`);
    const object = pieceOf(`${places.length} 0 obj\n${body}\nendobj\n`);
    yield object;
    size += object.length;
  }
  const count = places.length + 1;
  const table = `xref\n0 ${count}\n0000000000 65535 f \n${places.join('')}`;
  yield pieceOf(`${table}trailer\n<< /Size ${count} /Root 1 0 R >>\nstartxref\n${size}\n%%EOF\n`);
}

const pieceOf = (text: string): FilePiece => Uint8Array.from(text, (letter) => letter.charCodeAt(0));
