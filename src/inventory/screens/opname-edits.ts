import { parseQtyMilli } from '../../catalog/quantities.ts';
import { invalidError } from '../../core/errors.ts';
import { formatQtyMilli } from '../../core/formats.ts';
import { nowIso } from '../../core/time.ts';
import type { StockOpnameLine } from '../opname-records.ts';
import type { OpnameCountEntry } from '../opname-steps.ts';

/** What somebody has typed on a line since it was saved. What is missing follows the stored value. */
export interface OpnameEdit {
  count?: string;
  /** When it was typed, and what should have lain on the shelf then: selling goes on before it is saved. */
  countedAt?: string;
  systemMilli?: number;
  reason?: string;
}

export const typedCount = ({ currentMilli }: StockOpnameLine, count: string): OpnameEdit => ({
  count,
  countedAt: nowIso(),
  systemMilli: currentMilli,
});

export const noEdit: OpnameEdit = {};

/** By line. */
export type OpnameEdits = Readonly<Record<string, OpnameEdit>>;

export const noEdits: OpnameEdits = {};

/** What is left to save: somebody may have gone on typing meanwhile. */
export function withoutSaved(edits: OpnameEdits, saved: OpnameEdits): OpnameEdits {
  const left = Object.entries(edits).filter(([lineId, edit]) => edit !== saved[lineId]);
  return left.length > 0 ? Object.fromEntries(left) : noEdits;
}

export const countText = ({ countedMilli }: StockOpnameLine, { count }: OpnameEdit): string =>
  count ?? (countedMilli === null ? '' : formatQtyMilli(countedMilli));

/** Null without a count, and while it can't be read. */
export const countOf = ({ countedMilli }: StockOpnameLine, { count }: OpnameEdit): number | null =>
  count === undefined ? countedMilli : parseQtyMilli(count);

/** For whoever counts goods of which the books still hold what is on vehicles. */
export const inWorkText = (inWorkMilli: number): string =>
  `${formatQtyMilli(inWorkMilli)} untuk kendaraan yang dikerjakan: hitung juga yang sudah terpasang`;

/** What the count is compared with. */
export const expectedMilli = (line: StockOpnameLine, edit: OpnameEdit): number => edit.systemMilli ?? line.systemMilli;

/** The most that can be typed. */
const mostMilli = 99_999_000;

/** The count with one unit more or less. Without a count it begins with what there should be. */
export function steppedCount(line: StockOpnameLine, edit: OpnameEdit, direction: 1 | -1): string {
  const stepped = (countOf(line, edit) ?? line.currentMilli) + direction * (line.isFractional ? 100 : 1000);
  return formatQtyMilli(Math.max(0, Math.min(stepped, mostMilli)));
}

/** What is to be saved. The refusal names the line as its field. */
export const countEntries = (lines: readonly StockOpnameLine[], edits: OpnameEdits): OpnameCountEntry[] =>
  lines.flatMap((line) => {
    const edit = edits[line.id];
    if (!edit) return [];
    const countedMilli = countOf(line, edit);
    if (countedMilli === null && edit.count?.trim()) {
      throw invalidError(`Jumlah dihitung "${line.name}" tidak valid (contoh: 12 atau 2,5)`, line.id);
    }
    const { countedAt, reason } = edit;
    return [{ lineId: line.id, reason, countedAt, countedMilli: edit.count === undefined ? undefined : countedMilli }];
  });
