import type { SqlValue } from '../core/database/database.ts';
import type { MergeRule } from '../core/schema/table.ts';
import { isoUtc } from '../core/time.ts';
import type { SyncedTable } from './synced-tables.ts';

export type RowData = Readonly<Record<string, unknown>>;

/** Whether a row has reached a state that it never leaves. */
export const isFinal = ({ terminal }: MergeRule, row: RowData): boolean =>
  terminal?.values.includes(String(row[terminal.column] ?? '')) ?? false;

/**
 * What becomes of two versions of a row where neither may simply win: a voided sale stays voided, and what was printed
 * stays printed. Null when the later version holds all of that by itself.
 */
export function mergeRows(table: SyncedTable, local: RowData, pulled: RowData, localWins: boolean): RowData | null {
  const isEnd = isFinal(table.merge, local);
  const localLeads = isEnd === isFinal(table.merge, pulled) ? localWins : isEnd;
  const [winner, loser] = localLeads ? [local, pulled] : [pulled, local];
  const merged: Record<string, unknown> = { ...local, ...winner };
  for (const column of table.merge.sticky ?? []) merged[column] ??= loser[column];

  const later = localWins ? local : { ...local, ...pulled };
  const isSame = [...table.columns.keys()].every(
    (column) => !(column in merged) || storedValue(merged[column]) === storedValue(later[column]),
  );
  return isSame ? null : merged;
}

/** The form in which a value from the server is kept; whether the column takes it is another question. */
export const storedValue = (value: unknown): SqlValue =>
  typeof value === 'boolean'
    ? Number(value)
    : typeof value === 'object' && value !== null
      ? JSON.stringify(value)
      : (value as SqlValue);

/** A time by which a merged row beats both of its versions on every device. */
export function nextUpdatedAt(...times: readonly unknown[]): string {
  const latest = Math.max(...times.map((time) => millisecondsOf(time) ?? 0));
  return isoUtc(new Date(latest === 0 ? Date.now() : latest + 1));
}

/** Null for what is no time. */
export function millisecondsOf(time: unknown): number | null {
  const milliseconds = typeof time === 'string' ? Date.parse(time) : Number.NaN;
  return Number.isNaN(milliseconds) ? null : milliseconds;
}
