import { AppError, errorText } from '../errors.ts';

const full = new AppError(
  'STORAGE_FULL',
  'Penyimpanan HP penuh. Yang sudah tersimpan tidak hilang. Hapus foto, video, atau aplikasi yang tidak dipakai, lalu coba lagi.',
);
const damaged = new AppError(
  'STORAGE_DAMAGED',
  'Data toko di HP ini tidak bisa dibaca. Jangan hapus aplikasi atau datanya. Mulai ulang HP; bila tetap begini, hubungi tim Kovani.',
);

/** The primary result codes of SQLite. A browser that has no room left for a page tells it as a failed write (10). */
const refusals = new Map([
  [10, full],
  [11, damaged],
  [13, full],
  [14, damaged],
  [26, damaged],
]);

/** What a user can make of a failure of the device's storage; any other error as it is. */
export function explainStorageError(error: unknown): unknown {
  if (!(error instanceof Error)) return error;
  const resultCode = 'resultCode' in error ? Number(error.resultCode) & 0xff : null;
  const refusal = error.name === 'QuotaExceededError' ? full : refusals.get(resultCode ?? -1);
  return refusal ? new AppError(refusal.code, refusal.message, errorText(error)) : error;
}
