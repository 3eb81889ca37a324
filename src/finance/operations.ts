import { afterHearingShifts } from '../cash/hear-shifts.ts';
import { forRight } from '../core/door.ts';
import { exportCashBook } from './cash-book-export.ts';
import { loadCashBook } from './cash-book-page.ts';
import { loadExpenseCategories, saveExpenseCategories } from './expense-categories.ts';
import { loadExpenseForm } from './expense-form.ts';
import { loadExpenses } from './expense-list.ts';
import { fetchExpenseReceipt, sendExpenseReceipt } from './expense-receipts.ts';
import { depositToCompanyCash, receiveCourierDeposit, transferBetweenAccounts } from './move-money.ts';
import { loadOutletCash } from './outlet-cash.ts';
import { recordExpense } from './record-expense.ts';
import { voidExpense } from './void-expense.ts';

export const operations = {
  ...forRight(['finance.manage', 'shift.manage'], {
    depositToCompanyCash: afterHearingShifts(depositToCompanyCash),
    loadExpenseForm,
    loadOutletCash,
    receiveCourierDeposit: afterHearingShifts(receiveCourierDeposit),
    recordExpense: afterHearingShifts(recordExpense),
    sendExpenseReceipt,
  }),
  ...forRight(['finance.view', 'shift.manage'], { fetchExpenseReceipt, loadExpenses }),
  ...forRight('finance.manage', {
    loadExpenseCategories,
    saveExpenseCategories,
    transferBetweenAccounts: afterHearingShifts(transferBetweenAccounts),
    voidExpense: afterHearingShifts(voidExpense),
  }),
  ...forRight('finance.view', { exportCashBook, loadCashBook }),
};
