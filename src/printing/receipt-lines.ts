import { timeText, ymdText } from '../core/dates.ts';

/** One line of a document with a fixed number of columns: the same lines are printed, shared and shown. */
export interface ReceiptLine {
  readonly text: string;
  readonly align: 'left' | 'center' | 'right';
  readonly bold: boolean;
  readonly big: boolean;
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

/** A label at the left edge and its value at the right one. The value matters more: it is the label that is cut. */
export function twoColumnText(left: string, right: string, width: number): string {
  const room = width - right.length - 1;
  if (room <= 0) return right.slice(-width);
  return left.slice(0, room).padEnd(room + 1) + right;
}

export type ReceiptLayout = ReturnType<typeof receiptLayout>;

/** The lines of which most documents are made, all of one width. */
export const receiptLayout = (columns: number) => ({
  dashes: receiptDashLine(columns),
  pair: (label: string, value: string, style?: Partial<Omit<ReceiptLine, 'text'>>) =>
    receiptLine(twoColumnText(label, value, columns), style),
  /** A name stays whole, as it can't be told by its end: one that is too long for the line goes on below. */
  named: (label: string, name: string, style?: Partial<Omit<ReceiptLine, 'text'>>) =>
    label.length + name.length < columns
      ? [receiptLine(twoColumnText(label, name, columns), style)]
      : wrapReceiptText(`${label}: ${name}`, columns).map((piece) => receiptLine(piece, style)),
  paragraph: (text: string) => wrapReceiptText(text, columns).map((piece) => receiptLine(piece)),
  /** Nothing for a text that isn't there. */
  centered: (text: string | null, bold = false, big = false) =>
    text ? centeredReceiptLines(text, columns, bold, big) : [],
});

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
