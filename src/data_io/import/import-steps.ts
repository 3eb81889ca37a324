import * as v from 'valibot';
import { hasPermission, requirePermission } from '../../core/access.ts';
import type { Permission } from '../../core/config/roles.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { readJsonObject, wholeNumber } from '../../core/json.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { readMeta, writeMeta } from '../../core/settings.ts';
import { workshopSettings } from '../../store/workshop-settings.ts';
import { catalogueColumns } from './columns/catalogue-columns.ts';
import type { ImportKind } from './columns/column-spec.ts';
import { customerColumns, receivableColumns } from './columns/customer-columns.ts';
import type { KnownColumns } from './columns/match-columns.ts';

/** What a shop brings along from another app, in the order in which it should. */
export const importSteps = ['products', 'customers', 'receivables'] as const;
export type ImportStep = (typeof importSteps)[number];

/** Debts come with customers, whom the same rows may bring along. */
export const kindOfStep = (step: ImportStep): ImportKind => (step === 'products' ? 'products' : 'customers');

/** All of them are needed. */
const rightsFor: Readonly<Record<ImportKind, readonly Permission[]>> = {
  customers: ['settings.manage', 'customers.manage', 'customers.contact'],
  products: ['settings.manage', 'catalog.manage'],
};

export const mayImport = (context: RequestContext, kind: ImportKind): boolean =>
  rightsFor[kind].every((right) => hasPermission(context, right));

export function requireImportRights(context: RequestContext, kind: ImportKind): void {
  for (const right of rightsFor[kind]) requirePermission(context, right);
}

export function columnsOfStep(context: RequestContext, step: ImportStep): KnownColumns {
  const showsCost = hasPermission(context, 'purchasing.view');
  const columns = {
    products: () => catalogueColumns(workshopSettings(context.database).mode, showsCost),
    customers: () => customerColumns,
    receivables: () => receivableColumns,
  }[step]();
  return { kind: kindOfStep(step), columns, hidesCost: step === 'products' && !showsCost };
}

const doneKey = 'import_migration';
const doneShape = v.record(v.string(), v.fallback(wholeNumber, 0));

interface StepState {
  step: ImportStep;
  isAllowed: boolean;
  /** How many rows its last file had; null before the first one. */
  doneRows: number | null;
}

export function loadImportSteps(context: RequestContext): StepState[] {
  const done = stepsDone(context.database);
  return importSteps.map((step) => ({
    step,
    isAllowed: mayImport(context, kindOfStep(step)),
    doneRows: done[step] ?? null,
  }));
}

const stepsDone = (database: AppDatabase): Record<string, number> =>
  readJsonObject(readMeta(database, doneKey), doneShape) ?? {};

export const noteStepDone = (database: AppDatabase, step: ImportStep, rows: number): void =>
  writeMeta(database, doneKey, JSON.stringify({ ...stepsDone(database), [step]: rows }));
