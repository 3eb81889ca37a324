import { recordAccountTransaction } from '../cash/account-transactions.ts';
import { returnToDrawer } from '../cash/drawer-expenses.ts';
import { writeAuditLog } from '../core/audit.ts';
import { findRow, updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { fail, invalidError, notFoundError } from '../core/errors.ts';
import { voidEntryId } from '../core/ids.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { nowIso } from '../core/time.ts';
import { voidPayoutsOfExpense } from './commission-payouts.ts';

/** Takes an expense back that was wrong: its money returns, and the entry stays for all to see. */
export function voidExpense(context: RequestContext, expenseId: string, givenReason: string): void {
  const reason = givenReason.trim();
  if (reason === '') throw invalidError('Alasan pembatalan wajib diisi', 'reason');
  const { database, session } = context;
  runInTransaction(database, () => {
    const expense = findRow(database, 'expenses', expenseId) ?? fail(notFoundError('Pengeluaran'));
    if (expense.voided_at !== null) throw invalidError('Pengeluaran sudah dibatalkan');
    const now = nowIso();
    takeExpenseBack(context, expense, reason, now);
    writeAuditLog(database, session.userId, 'VOID', 'expenses', {
      entityId: expenseId,
      before: { voidedAt: null },
      after: { voidedAt: now, reason },
      note: reason,
    });
    voidPayoutsOfExpense(context, expenseId, reason, now);
  });
}

/** Marks an expense as void, and returns its money to its account and to the drawer behind that. */
export function takeExpenseBack(context: RequestContext, expense: Row<'expenses'>, reason: string, at: string): void {
  const { database, session } = context;
  const { id, number, amount, account_id: accountId, location_id: locationId } = expense;
  const note = [expense.note, `Dibatalkan: ${reason}`].filter(Boolean).join(' — ');
  const entryId = voidEntryId(id);
  updateWhere(database, 'expenses', { voided_at: at, note }, 'id = ?', [id]);
  recordAccountTransaction(database, {
    id: entryId,
    accountId,
    direction: 'IN',
    amount,
    at,
    category: 'EXPENSE',
    refType: 'expense_void',
    refId: id,
    locationId,
    userId: session.userId,
    note: `Batal ${number}: ${reason}`,
  });
  returnToDrawer(context, { ...expense, entryId });
}
