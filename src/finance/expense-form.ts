import { canBookCashNow } from '../cash/booking-shift.ts';
import { type CashAccountOption, ensureOutletDrawerAccount, listCashAccounts } from '../cash/cash-accounts.ts';
import { openShiftOfUser } from '../cash/shifts.ts';
import { hasPermission } from '../core/access.ts';
import { uuidV7 } from '../core/ids.ts';
import { currentLocationId } from '../core/location.ts';
import type { RequestContext } from '../core/request-context.ts';
import { type ExpenseCategory, expenseCategories } from './expense-categories.ts';

export interface ExpenseFormStart {
  /** That of the expense to come. */
  id: string;
  categories: ExpenseCategory[];
  /** What a manager can pay from; null for everybody else, who pays from the drawer. */
  accounts: CashAccountOption[] | null;
  drawerAccountId: string;
  hasOwnShift: boolean;
  /** False while a cashier must open a shift first. */
  canPay: boolean;
}

export function loadExpenseForm(context: RequestContext): ExpenseFormStart {
  const { database } = context;
  const isManager = hasPermission(context, 'finance.manage');
  return {
    id: uuidV7(),
    categories: expenseCategories(database),
    accounts: isManager ? listCashAccounts(context).filter(({ type }) => type !== 'COURIER') : null,
    drawerAccountId: ensureOutletDrawerAccount(database, currentLocationId(database)),
    hasOwnShift: openShiftOfUser(context) !== null,
    canPay: isManager || canBookCashNow(context),
  };
}
