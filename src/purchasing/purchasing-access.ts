import { hasPermission, liveAllowedLocationIds } from '../core/access.ts';
import type { RequestContext } from '../core/request-context.ts';
import { isModuleOn } from '../core/settings.ts';

// What screens offer. Operations ask for rights alone: a module that was switched off still has its records.

export const canSeePurchasing = (context: RequestContext): boolean =>
  isModuleOn(context.database, 'purchasing') && hasPermission(context, 'purchasing.view');

export const canManagePurchasing = (context: RequestContext): boolean =>
  isModuleOn(context.database, 'purchasing') && hasPermission(context, 'purchasing.manage');

export const canOpenPayables = (context: RequestContext): boolean =>
  isModuleOn(context.database, 'finance') && hasPermission(context, 'finance.view') && seesWholeStore(context);

/** Payables have no outlet: they tell how the whole store stands. */
export const seesWholeStore = ({ database, session }: Pick<RequestContext, 'database' | 'session'>): boolean =>
  liveAllowedLocationIds(database, session.userId) === null;

/** Paying what is owed to a supplier, at once or later. */
export const canRecordPurchasePayments = (context: RequestContext): boolean =>
  isModuleOn(context.database, 'finance') && hasPermission(context, 'finance.manage');
