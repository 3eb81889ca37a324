import { groupThousands } from '../core/formats.ts';
import { formatNumericDate } from '../printing/receipt-lines.ts';

/** "12.000 km atau 05/07/2026", whichever comes first; empty when neither is known. */
export const serviceDueText = (date: string | null, km: number | null): string =>
  [km !== null && `${groupThousands(km)} km`, date && formatNumericDate(date)].filter(Boolean).join(' atau ');
