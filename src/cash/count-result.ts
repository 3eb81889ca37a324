import { invalidError } from '../core/errors.ts';
import { formatRupiah } from '../core/formats.ts';

/** What a count of the drawer says to the one who counted. */
export interface DrawerCountResult {
  /** Counted less expected. */
  diff: number;
  kind: 'PAS' | 'KURANG' | 'LEBIH';
  text: string;
}

/** The name is that of the person who answers for the difference. */
export function drawerCountResult(expected: number, counted: number, name: string): DrawerCountResult {
  requireCountedCash(counted);
  const diff = counted - expected;
  if (diff === 0) return { diff, kind: 'PAS', text: 'Pas. Uang di laci sama dengan catatan.' };
  const recorded = `${formatRupiah(Math.abs(diff))}. Selisih dicatat atas nama ${name}.`;
  return diff < 0
    ? { diff, kind: 'KURANG', text: `Kurang ${recorded}` }
    : { diff, kind: 'LEBIH', text: `Lebih ${recorded}` };
}

export function requireCountedCash(counted: number): void {
  if (counted < 0) throw invalidError('Uang dihitung tidak boleh negatif');
}

/** Whether somebody seems to have typed a zero too few. */
export const lacksZero = (expected: number, counted: number): boolean =>
  counted > 0 && Math.abs(10 * counted - expected) <= expected / 5;

/** How a difference is booked: money that isn't there has left the books, and money found too much has entered them. */
export const differenceEntry = (diff: number) =>
  diff < 0
    ? ({ direction: 'OUT', category: 'OTHER_OUT', amount: -diff } as const)
    : ({ direction: 'IN', category: 'OTHER_IN', amount: diff } as const);
