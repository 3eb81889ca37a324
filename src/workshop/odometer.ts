import { groupThousands } from '../core/formats.ts';

const highest = 9_999_999;

interface OdometerReading {
  km: number | null;
  /** What the vehicle showed last time. */
  last?: number | null;
  /** Whether the odometer was replaced or is broken. */
  isReset?: boolean;
  reason?: string | null;
  isRequired?: boolean;
}

/** Why a reading can't be right, or null. */
export function validateOdometer({ km, last = null, isReset, reason, isRequired }: OdometerReading): string | null {
  if (km === null) return isRequired ? 'KM saat masuk wajib diisi' : null;
  if (km < 0) return 'KM harus angka bulat 0 atau lebih';
  if (km > highest) return `KM terlalu besar (maks. ${groupThousands(highest)})`;
  if (last === null || km >= last) return null;
  if (!isReset) {
    return `KM tidak boleh lebih kecil dari KM terakhir (${groupThousands(last)} km). Centang "Odometer diganti/rusak" bila memang begitu.`;
  }
  return (reason ?? '').trim().length < 3 ? 'Tulis alasan odometer diganti/rusak' : null;
}
