import { validationError } from '../core/errors.ts';
import { groupThousands } from '../core/formats.ts';

/** What the longest odometer can show. */
export const highestKm = 9_999_999;

interface ReadingToCheck {
  km: number | null;
  /** What the vehicle showed last time. */
  last?: number | null;
  /** Whether the odometer was replaced or is broken. */
  isReset?: boolean;
  reason?: string | null;
  isRequired?: boolean;
}

/** Why a reading can't be right, or null. */
export function validateOdometer({ km, last = null, isReset, reason, isRequired }: ReadingToCheck): string | null {
  if (km === null) return isRequired ? 'KM saat masuk wajib diisi' : null;
  if (km < 0) return 'KM harus angka bulat 0 atau lebih';
  if (km > highestKm) return `KM terlalu besar (maks. ${groupThousands(highestKm)})`;
  if (last === null || km >= last) return null;
  if (!isReset) {
    return `KM tidak boleh lebih kecil dari KM terakhir (${groupThousands(last)} km). Centang "Odometer diganti/rusak" bila memang begitu.`;
  }
  return (reason ?? '').trim().length < 3 ? 'Tulis alasan odometer diganti/rusak' : null;
}

/** A reading as a form asks for it. */
export interface OdometerForm {
  odometer: string;
  odometerIsReset: boolean;
  odometerReason: string;
}

/** "12.500" as 12500; null when it is no number. */
export function wholeNumberFromField(text: string): number | null {
  const digits = text.replace(/[.\s]/g, '');
  return /^\d+$/.test(digits) ? Number(digits) : null;
}

/** Shows less than last time: typed wrongly, or the odometer is another one. */
export function isBelowLastReading({ odometer }: Pick<OdometerForm, 'odometer'>, last: number | null): boolean {
  const km = wholeNumberFromField(odometer);
  return km !== null && last !== null && km < last;
}

/** What the form comes to, with the reason for a lower reading. Or what is wrong with it. */
export function odometerFromForm(
  form: OdometerForm,
  last: number | null,
  isRequired = false,
): { odometer: number | null; odometerReset: string | null } {
  const odometer = wholeNumberFromField(form.odometer);
  const isReset = form.odometerIsReset && isBelowLastReading(form, last);
  const odometerReset = isReset ? form.odometerReason : null;
  const problem = validateOdometer({ km: odometer, last, isReset, reason: odometerReset, isRequired });
  if (problem) throw validationError(problem, isReset ? 'odometerReason' : 'odometer');
  return { odometer, odometerReset };
}
