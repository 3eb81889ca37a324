import { AppError, errorText } from '../errors.ts';

const full = new AppError(
  'STORAGE_FULL',
  'Penyimpanan HP penuh. Yang sudah tersimpan tidak hilang. Hapus foto, video, atau aplikasi yang tidak dipakai, lalu coba lagi.',
);
const damaged = new AppError(
  'STORAGE_DAMAGED',
  'Data toko di HP ini tidak bisa dibaca. Jangan hapus aplikasi atau datanya. Mulai ulang HP; bila tetap begini, hubungi tim Kovani.',
);

/** What a document rests on can come from another device later than the document. */
export const dataIncomplete = new AppError(
  'DATA_INCOMPLETE',
  'Data dari HP lain belum lengkap diterima. Tunggu sinkronisasi selesai, lalu coba lagi.',
);
/** SQLite's extended code. */
const missingParent = 787;

/** The primary result codes of SQLite. A browser that has no room left for a page tells it as a failed write (10). */
const refusals = new Map([
  [10, full],
  [11, damaged],
  [13, full],
  [14, damaged],
  [26, damaged],
]);

/** SQLite's own code for a failure, with the primary one in its lowest byte; 0 when the failure comes from elsewhere. */
const resultCodeOf = (error: unknown): number =>
  error instanceof Error && 'resultCode' in error ? Number(error.resultCode) : 0;

/** Whether a row could not be written for what it holds. */
export const isConstraintError = (error: unknown): boolean => (resultCodeOf(error) & 0xff) === 19;

/** What a user can make of a failure of the device's storage; any other error as it is. */
export function explainStorageError(error: unknown): unknown {
  if (!(error instanceof Error)) return error;
  const resultCode = resultCodeOf(error);
  const known = resultCode === missingParent ? dataIncomplete : refusals.get(resultCode & 0xff);
  const refusal = error.name === 'QuotaExceededError' ? full : known;
  return refusal ? new AppError(refusal.code, refusal.message, errorText(error)) : error;
}
