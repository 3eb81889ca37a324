import { foldAccents } from '../core/fold-accents.ts';
import type { QrMode } from './printer-settings.ts';
import { encodeQrText } from './qr-code.ts';
import type { QrMatrix } from './qr-symbol.ts';
import { isBarcodeLine, isQrLine, type ReceiptLine } from './receipt-lines.ts';

const esc = 27;
const gs = 29;
const lineFeed = 10;

const initialise = [esc, 64];
const openDrawer = [esc, 112, 0, 25, 250];
const alignTo = { left: [esc, 97, 0], center: [esc, 97, 1], right: [esc, 97, 2] } as const;
const setBold = (on: boolean): number[] => [esc, 69, Number(on)];
/** Double height only: the line keeps its width, for which it was laid out. */
const setBig = (on: boolean): number[] => [gs, 33, Number(on)];
const feedLines = (count: number): number[] => [esc, 100, count];
const cut = [gs, 86, 66, 0];

/** Opens the drawer and leaves the paper alone. */
export const drawerTestBytes = Uint8Array.from([...initialise, ...openDrawer]);

/** What an ESC/POS printer must receive to print the document. */
export function encodeReceipt(
  lines: readonly ReceiptLine[],
  kickDrawer: boolean,
  qrMode: QrMode,
  widthMm: number,
): Uint8Array {
  const parts: (readonly number[])[] = [initialise];
  if (kickDrawer) parts.push(openDrawer);
  let align: ReceiptLine['align'] | null = null;
  let bold = false;
  let big = false;
  for (const line of lines) {
    const code = codeBytes(line, qrMode, widthMm);
    if (code?.length === 0) continue;
    if (line.align !== align) parts.push(alignTo[line.align]);
    align = line.align;
    if (!code) {
      if (line.bold !== bold) parts.push(setBold(line.bold));
      if (line.big !== big) parts.push(setBig(line.big));
      ({ bold, big } = line);
    }
    parts.push(code ?? foldAccents(line.text), [lineFeed]);
  }
  if (bold) parts.push(setBold(false));
  if (big) parts.push(setBig(false));
  parts.push(alignTo.left, feedLines(4), cut);
  return Uint8Array.from(parts.flat());
}

/** Null for a line of text; nothing for a QR code that is too long, which the receipt then goes without. */
function codeBytes(line: ReceiptLine, qrMode: QrMode, widthMm: number): number[] | null {
  if (isBarcodeLine(line)) return barcodeBytes(line.barcode);
  if (!isQrLine(line)) return null;
  const matrix = encodeQrText(line.qr);
  if (!matrix) return [];
  const moduleSize = widthMm < 80 ? 5 : 6;
  return qrMode === 'native' ? qrNativeBytes(line.qr, moduleSize) : qrRasterBytes(matrix, moduleSize);
}

/** The printer draws the code itself: model 2, error correction level M. */
function qrNativeBytes(data: string, moduleSize: number): number[] {
  const command = (...content: number[]) => [gs, 40, 107, ...twoBytes(content.length), ...content];
  return [
    ...command(49, 65, 50, 0),
    ...command(49, 67, moduleSize),
    ...command(49, 69, 49),
    ...command(49, 80, 48, ...foldAccents(data)),
    ...command(49, 81, 48),
  ];
}

/** The code as an image, a bit for each dot, with a quiet zone of 4 modules around it. */
function qrRasterBytes(matrix: QrMatrix, scale: number): number[] {
  const side = scale * (matrix.length + 8);
  const rowLength = Math.ceil(side / 8);
  const moduleOf = (dot: number) => Math.floor(dot / scale) - 4;
  const image = Array.from({ length: side * rowLength }, (_, index) => {
    const row = matrix[moduleOf(Math.floor(index / rowLength))];
    const left = 8 * (index % rowLength);
    let byte = 0;
    for (let bit = 0; bit < 8; bit++) {
      if (row?.[moduleOf(left + bit)]) byte |= 128 >> bit;
    }
    return byte;
  });
  return [gs, 118, 48, 0, ...twoBytes(rowLength), ...twoBytes(side), ...image];
}

/** CODE128 in its code set B, with the data in print below the bars. */
function barcodeBytes(data: string): number[] {
  const content = Array.from(`{B${data}`, (letter) => letter.codePointAt(0) as number);
  if (content.some((code) => code > 127)) throw new RangeError(`barcode data is not ASCII: ${data}`);
  const height = [gs, 104, 60];
  const moduleWidth = [gs, 119, 2];
  const textBelow = [gs, 72, 2];
  return [...height, ...moduleWidth, ...textBelow, gs, 107, 73, content.length, ...content];
}

const twoBytes = (value: number): number[] => [value % 256, Math.floor(value / 256)];
