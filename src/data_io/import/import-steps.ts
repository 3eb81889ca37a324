import * as v from 'valibot';
import { hasPermission, requirePermission } from '../../core/access.ts';
import { costsRight, type Permission } from '../../core/config/roles.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { hasTable } from '../../core/database/rows.ts';
import { invalidError } from '../../core/errors.ts';
import { readJsonObject, wholeNumber } from '../../core/json.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { isModuleOn, readMeta, writeMeta } from '../../core/settings.ts';
import { workshopSettings } from '../../store/workshop-settings.ts';
import { catalogueColumns } from './columns/catalogue-columns.ts';
import type { ImportKind } from './columns/column-spec.ts';
import { customerColumns, receivableColumns } from './columns/customer-columns.ts';
import type { KnownColumns } from './columns/match-columns.ts';
import { quotaColumns } from './other-trades/quota-columns.ts';
import { tradeOf } from './other-trades/trade.ts';
import { columnsOfTrade } from './other-trades/trade-columns.ts';

/** What a shop brings along from another app, in the order in which it should. */
const listedSteps = ['products', 'customers', 'receivables'] as const;
export type ListedStep = (typeof listedSteps)[number];

/** Each file is one. Only laundries have quotas. */
export type ImportStep = ListedStep | 'quota';

/** Debts come with customers, whom the same rows may bring along. */
export const kindOfStep = (step: ImportStep): ImportKind => (step === 'receivables' ? 'customers' : step);

/** All of them are needed. */
const rightsFor: Readonly<Record<ImportKind, readonly Permission[]>> = {
  customers: ['settings.manage', 'customers.manage', 'customers.contact'],
  products: ['settings.manage', 'catalog.manage'],
  quota: ['settings.manage', 'services.manage'],
};

const hasQuotas = ({ database }: RequestContext): boolean =>
  isModuleOn(database, 'laundry') && hasTable(database, 'laundry_packages');

export const mayImport = (context: RequestContext, kind: ImportKind): boolean =>
  rightsFor[kind].every((right) => hasPermission(context, right)) && (kind !== 'quota' || hasQuotas(context));

export function requireImportRights(context: RequestContext, kind: ImportKind): void {
  for (const right of rightsFor[kind]) requirePermission(context, right);
  if (kind === 'quota' && !hasQuotas(context)) throw invalidError('Paket langganan tidak dipakai di usaha ini');
}

export function columnsOfStep(context: RequestContext, step: ImportStep): KnownColumns {
  const showsCost = hasPermission(context, costsRight);
  const { mode } = workshopSettings(context.database);
  const columns = {
    products: () => columnsOfTrade(tradeOf(context.database), catalogueColumns(mode, showsCost)),
    customers: () => customerColumns,
    receivables: () => receivableColumns,
    quota: () => quotaColumns,
  }[step]();
  return { kind: kindOfStep(step), columns, hidesCost: step === 'products' && !showsCost };
}

const doneKey = 'import_migration';
const doneShape = v.record(v.string(), v.fallback(wholeNumber, 0));

interface StepState {
  step: ListedStep;
  isAllowed: boolean;
  /** How many rows its last file had; null before the first one. */
  doneRows: number | null;
}

export function loadImportSteps(context: RequestContext): StepState[] {
  const done = stepsDone(context.database);
  return listedSteps.map((step) => ({
    step,
    isAllowed: mayImport(context, kindOfStep(step)),
    doneRows: done[step] ?? null,
  }));
}

const stepsDone = (database: AppDatabase): Record<string, number> =>
  readJsonObject(readMeta(database, doneKey), doneShape) ?? {};

export const noteStepDone = (database: AppDatabase, step: ImportStep, rows: number): void =>
  writeMeta(database, doneKey, JSON.stringify({ ...stepsDone(database), [step]: rows }));
