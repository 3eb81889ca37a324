import { groupThousands } from '../formats.ts';

/** Up to this many metres a customer finds the door. */
const gpsGoodAccuracyM = 100;

export const isGoodGpsAccuracy = (accuracyM: number): boolean => accuracyM <= gpsGoodAccuracyM;

/** "± 1.250 m" */
export const gpsAccuracyText = (accuracyM: number): string =>
  `± ${groupThousands(Math.max(0, Math.round(accuracyM)))} m`;

/** What to do about a point that isn't good enough. */
export const gpsAccuracyHint = (accuracyM: number): string =>
  `Akurasi ${gpsAccuracyText(accuracyM)} masih kurang tepat. Pindah ke dekat pintu toko, tunggu sebentar, lalu tekan "Coba lagi".`;
