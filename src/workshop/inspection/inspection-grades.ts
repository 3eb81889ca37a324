import { firstLetters } from '../../core/texts.ts';

export const inspectionGrades = { OK: 'Baik', ATTENTION: 'Perlu perhatian', URGENT: 'Segera' } as const;

export type InspectionGrade = keyof typeof inspectionGrades;

/** Something that the customer should hear of. */
export const isFinding = (grade: string | null): boolean => grade === 'ATTENTION' || grade === 'URGENT';

/** "2 perlu perhatian, 1 segera"; empty while nothing was graded. */
export function inspectionSummary(checks: readonly { grade: string }[]): string {
  if (checks.length === 0) return '';
  const count = (wanted: InspectionGrade) => checks.filter(({ grade }) => grade === wanted).length;
  const [attention, urgent] = [count('ATTENTION'), count('URGENT')];
  const found = [attention > 0 && `${attention} perlu perhatian`, urgent > 0 && `${urgent} segera`].filter(Boolean);
  return found.join(', ') || 'Semua baik';
}

/** How a finding stands in the estimate: "Rem depan (segera): kampas tinggal 2 mm". */
export function findingLineDescription(label: string, grade: string, note: string | null): string {
  const urgency = grade === 'URGENT' ? 'segera' : 'perlu perhatian';
  return firstLetters(`${label} (${urgency})${note ? `: ${note}` : ''}`, 200);
}
