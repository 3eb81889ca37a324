import { timeText, ymdText } from '../core/dates.ts';
import { formatRupiah, groupThousands } from '../core/formats.ts';

/** One line of a document with a fixed number of columns: the same lines are printed, shared and shown. */
export interface ReceiptLine {
  readonly text: string;
  readonly align: 'left' | 'center' | 'right';
  readonly bold: boolean;
  readonly big: boolean;
  /** How it reads in a chat, whose letters make columns ragged; null where another line says it there. */
  readonly message?: string | null;
}

/** Prints as a QR code and is left out of a text. */
interface ReceiptQrLine extends ReceiptLine {
  readonly qr: string;
}

/** Prints as bars; a text shows the data itself. */
interface ReceiptBarcodeLine extends ReceiptLine {
  readonly barcode: string;
}

export const isQrLine = (line: ReceiptLine): line is ReceiptQrLine => 'qr' in line;
export const isBarcodeLine = (line: ReceiptLine): line is ReceiptBarcodeLine => 'barcode' in line;

export function receiptLine(text: string, style: Partial<Omit<ReceiptLine, 'text'>> = {}): ReceiptLine {
  return { text, align: 'left', bold: false, big: false, ...style };
}

/** Begins a part of a document. */
export const receiptHeading = (text: string): ReceiptLine => receiptLine(text, { bold: true });

export const emptyReceiptLine = receiptLine('');

export const receiptQrLine = (qr: string): ReceiptQrLine => ({ ...receiptLine('', { align: 'center' }), qr });

export const receiptDashLine = (width: number): ReceiptLine => receiptLine('-'.repeat(width));

export function centeredReceiptLines(text: string, width: number, bold = false, big = false): ReceiptLine[] {
  return wrapReceiptText(text, width).map((piece) => receiptLine(piece, { align: 'center', bold, big }));
}

/** Packs words into lines of at most the width; an empty line of the text stays an empty line. */
export function wrapReceiptText(text: string, width: number): string[] {
  return text
    .replaceAll('\r', '')
    .split('\n')
    .flatMap((line) => wrapLine(line, width));
}

function wrapLine(line: string, width: number): string[] {
  const lines: string[] = [];
  let current = '';
  for (let word of line.split(/\s+/).filter((piece) => piece !== '')) {
    while (word.length > width) {
      if (current !== '') lines.push(current);
      current = '';
      lines.push(word.slice(0, width));
      word = word.slice(width);
    }
    if (current !== '' && current.length + 1 + word.length <= width) {
      current += ` ${word}`;
    } else {
      if (current !== '') lines.push(current);
      current = word;
    }
  }
  return [...lines, current];
}

/** A label at the left edge and its value at the right one. Where both don't fit, the value matters more. */
export function twoColumnText(left: string, right: string, width: number): string {
  const room = width - right.length - 1;
  if (room <= 0) return right.slice(-width);
  return left.slice(0, room).padEnd(room + 1) + right;
}

type LineStyle = Partial<Omit<ReceiptLine, 'text'>>;

interface Signature {
  title: string;
  name?: string;
}

/** Nothing is cut that somebody signs for: what doesn't fit beside its value stands above it. */
function sideBySide(left: string, right: string, columns: number, style?: LineStyle): ReceiptLine[] {
  if (left.length + right.length < columns) return [receiptLine(twoColumnText(left, right, columns), style)];
  const below = wrapReceiptText(right, columns).map((piece) => receiptLine(piece, { ...style, align: 'right' }));
  return [...indentedLines(left, columns, style), ...below];
}

/** Also where the text goes on in another line it stands as far from the edge as it begins. */
function indentedLines(text: string, columns: number, style?: LineStyle): ReceiptLine[] {
  const indent = ' '.repeat(Math.min(4, text.search(/[^ ]|$/)));
  return wrapReceiptText(text, columns - indent.length).map((piece) => receiptLine(indent + piece, style));
}

const asMessage = (lines: readonly ReceiptLine[], message: string): ReceiptLine[] =>
  lines.map((line, index) => ({ ...line, message: index === 0 ? message : null }));

export type ReceiptLayout = ReturnType<typeof receiptLayout>;

/** The lines of which most documents are made, all of one width. */
export const receiptLayout = (columns: number) => ({
  dashes: receiptDashLine(columns),
  pair: (label: string, value: string, style?: LineStyle) =>
    asMessage(sideBySide(label, value, columns, style), `${label.trim()}: ${value}`),
  /** As `pair`, for papers that have no room for the currency. */
  money: (label: string, amount: number, style?: LineStyle) =>
    asMessage(sideBySide(label, groupThousands(amount), columns, style), `${label.trim()}: ${formatRupiah(amount)}`),
  /** Where two people sign, each with what they sign for and, if it is known, their name. */
  signatures: (left: Signature, right: Signature) => [
    ...sideBySide(left.title, right.title, columns),
    emptyReceiptLine,
    emptyReceiptLine,
    ...sideBySide(`(${left.name ?? '________'})`, `(${right.name ?? '________'})`, columns),
  ],
  paragraph: (text: string, style?: LineStyle) => asMessage(indentedLines(text, columns, style), text),
  /** Nothing for a text that isn't there. */
  centered: (text: string | null, bold = false, big = false) =>
    text ? asMessage(centeredReceiptLines(text, columns, bold, big), text) : [],
});

/** A document for a chat. */
export const receiptMessage = (lines: readonly ReceiptLine[]): string =>
  lines
    .filter((line) => !isQrLine(line) && line.message !== null)
    .map(({ text, message }) => message ?? text)
    .join('\n');

/** A document as it looks on paper, for letters of one width. */
export function receiptLinesToText(lines: readonly ReceiptLine[], columns: number): string {
  return lines
    .filter((line) => !isQrLine(line))
    .map(({ text, align }) => {
      if (align === 'right') return text.padStart(columns);
      return align === 'center' ? text.padStart(text.length + Math.floor((columns - text.length) / 2)) : text;
    })
    .join('\n');
}

/** "05/01/2026 08:02", in local time. */
export function formatNumericDateTime(isoText: string): string {
  const time = new Date(isoText);
  if (Number.isNaN(time.getTime())) throw new Error(`invalid date-time ${isoText}`);
  return `${formatNumericDate(ymdText(time))} ${timeText(time)}`;
}

/** "05/01/2026" from a text that begins with "2026-01-05". */
export const formatNumericDate = (isoDateText: string): string =>
  `${isoDateText.slice(8, 10)}/${isoDateText.slice(5, 7)}/${isoDateText.slice(0, 4)}`;
