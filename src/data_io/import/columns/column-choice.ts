import { type ColumnSpec, headerKey, type ImportKind } from './column-spec.ts';
import type { ColumnMatch } from './match-columns.ts';
import { columnLabel } from './synonyms.ts';

/** For each column of a file, the one of ours that it fills; null for those that stay out. */
export type ColumnChoice = readonly (string | null)[];

/** Whether somebody has to look at the pairs before anything is read by them. */
export function needsMappingReview(
  headers: readonly string[],
  columns: readonly ColumnSpec[],
  matches: readonly ColumnMatch[],
): boolean {
  const sure = new Set(matches.filter(({ level }) => level === 'sure').map(({ key }) => key));
  if (columns.some(({ required, key }) => required && !sure.has(key))) return true;
  return matches.some(
    ({ level }, index) => level === 'guess' || (level === 'none' && headerKey(headers[index] ?? '') !== ''),
  );
}

/** What keeps a choice from being used. */
export function columnMappingProblems(
  kind: ImportKind,
  columns: readonly ColumnSpec[],
  choice: ColumnChoice,
): string[] {
  const missing = columns.filter(({ key, required }) => required && !choice.includes(key));
  const repeated = columns.filter(({ key }) => choice.indexOf(key) !== choice.lastIndexOf(key));
  return [
    ...missing.map(({ key }) => `Kolom wajib ${columnLabel(kind, key)} belum dipasangkan.`),
    ...repeated.map(({ key }) => `Dua kolom file dipasangkan ke ${columnLabel(kind, key)}. Pilih salah satu.`),
  ];
}
