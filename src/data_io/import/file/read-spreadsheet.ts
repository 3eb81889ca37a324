import { validationError } from '../../../core/errors.ts';
import type { LongWork } from '../../../core/long-work.ts';
import { decodeCsvBytes, parseCsvText } from './csv-reader.ts';
import { type ParsedSheet, type SheetRow, sheetFromRows } from './sheet.ts';
import { readXlsxRows } from './xlsx-reader.ts';

/**
 * Reads a file that some other program wrote. What it is, its first bytes tell better than its name. Of several sheets the
 * first is read whose first rows have titles.
 */
export async function* readSpreadsheetFile(
  bytes: Uint8Array<ArrayBuffer>,
  fileName: string,
  hasTitles: (rows: readonly SheetRow[]) => boolean,
): LongWork<ParsedSheet> {
  const extension = fileName.toLowerCase().split('.').at(-1) ?? '';
  const startsWith = (first: number, second: number) => bytes[0] === first && bytes[1] === second;
  if (bytes.length === 0) throw validationError('File kosong');
  if (extension === 'xls' || (bytes.length > 8 && startsWith(0xd0, 0xcf))) {
    throw validationError(
      isEncrypted(bytes)
        ? 'File ini memakai kata sandi. Buka di Excel, hapus kata sandinya, simpan, lalu pilih lagi'
        : 'File .xls (Excel lama) belum bisa dibaca. Buka di Excel / Google Sheets lalu simpan sebagai .xlsx atau .csv',
    );
  }
  if (bytes.length > 4 && startsWith(0x50, 0x4b)) {
    const { rows, sheetNote } = yield* readXlsxRows(bytes, hasTitles);
    return yield* sheetFromRows(rows, 'xlsx', sheetNote);
  }
  if (extension === 'xlsx') throw validationError('File .xlsx rusak atau bukan file Excel');
  if (extension !== 'csv' && extension !== 'txt') throw validationError('Pilih file .xlsx atau .csv');
  return yield* sheetFromRows(parseCsvText(decodeCsvBytes(bytes)), 'csv');
}

/** With a password a workbook lies in a container that old Excel files have, too, under this name in UTF-16. */
const isEncrypted = (bytes: Uint8Array): boolean =>
  new TextDecoder('latin1').decode(bytes).includes([...'EncryptedPackage'].join('\0'));
