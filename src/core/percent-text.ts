import { roundHalfAwayFromZero } from './formats.ts';

/** Basis points as people write a percentage: 1150 is "11,5". */
export const bpsToPercentText = (bps: number): string => String(bps / 100).replace('.', ',');

/** Reads such a percentage as basis points; an empty field is 0, and null what is no rate from 0 to 100. */
export function percentTextToBps(text: string): number | null {
  const percent = Number(text.trim().replace(',', '.'));
  return percent >= 0 && percent <= 100 ? roundHalfAwayFromZero(percent * 100) : null;
}
