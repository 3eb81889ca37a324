import * as v from 'valibot';
import type { AppDatabase } from '../../../core/database/database.ts';
import { readJsonObject } from '../../../core/json.ts';
import { readMeta, writeMeta } from '../../../core/settings.ts';
import type { ImportStep } from '../import-steps.ts';
import { type ColumnChoice, columnMappingProblems } from './column-choice.ts';
import { type KnownColumns, titleKeys } from './match-columns.ts';

/** Earlier versions kept guesses under "import_mappings" that nobody had looked at. */
const choicesKey = 'import_column_choices';
const mostChoices = 30;
const choicesShape = v.record(v.string(), v.fallback(v.nullable(v.array(v.nullable(v.string()))), null));

/**
 * Files with the same titles have the same signature. Debts have their own: the customers of the same file have more
 * columns.
 */
function mappingSignature(step: ImportStep, headers: readonly string[], known: KnownColumns): string {
  const keys = titleKeys(headers, known);
  const last = keys.findLastIndex((key) => key !== '');
  return `${step}:${keys.slice(0, last + 1).join('|')}`;
}

const savedChoices = (database: AppDatabase) => readJsonObject(readMeta(database, choicesKey), choicesShape) ?? {};

/** What somebody chose for such a file before; null when it doesn't fit any more. */
export function findSavedChoice(
  database: AppDatabase,
  step: ImportStep,
  headers: readonly string[],
  known: KnownColumns,
): ColumnChoice | null {
  const { kind, columns } = known;
  const saved = savedChoices(database)[mappingSignature(step, headers, known)];
  if (saved?.length !== headers.length) return null;
  const choice = saved.map((key) => (columns.some((column) => column.key === key) ? key : null));
  return columnMappingProblems(kind, columns, choice).length === 0 ? choice : null;
}

/** Keeps the newest ones. */
export function saveChoice(
  database: AppDatabase,
  step: ImportStep,
  headers: readonly string[],
  known: KnownColumns,
  choice: ColumnChoice,
): void {
  const signature = mappingSignature(step, headers, known);
  const others = Object.entries(savedChoices(database)).filter(([key]) => key !== signature);
  const kept = [...others, [signature, choice]].slice(-mostChoices);
  writeMeta(database, choicesKey, JSON.stringify(Object.fromEntries(kept)));
}
