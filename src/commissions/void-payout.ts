import { writeAuditLog } from '../core/audit.ts';
import { findRow, updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { fail, invalidError, notFoundError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import { nowIso } from '../core/time.ts';
import { releasePayoutTips } from '../finance/tip-payouts.ts';
import { takeExpenseBack } from '../finance/void-expense.ts';
import { findPayoutExpense } from './payout-records.ts';

export interface PayoutVoidResult {
  payoutId: string;
  /** Null when the payout had none. */
  expenseId: string | null;
  /** Whether money came back: it did already where somebody had voided the expense. */
  reversed: boolean;
}

/** Takes a payout back that was wrong: its money returns to its account, and the period can be paid again. */
export function voidCommissionPayout(context: RequestContext, payoutId: string, givenReason: string): PayoutVoidResult {
  const reason = givenReason.trim();
  if (reason.length < 3) throw invalidError('Alasan pembatalan wajib diisi', 'reason');
  const { database, session } = context;
  return runInTransaction(database, () => {
    const payout = findRow(database, 'commission_payouts', payoutId) ?? fail(notFoundError('Pembayaran komisi'));
    if (payout.voided_at !== null) throw invalidError('Pembayaran komisi sudah dibatalkan');
    const now = nowIso();
    const expense = findPayoutExpense(database, payout);
    const reversed = expense !== null && expense.voided_at === null;
    if (reversed) {
      takeExpenseBack(context, expense, reason, now);
      writeAuditLog(database, session.userId, 'VOID', 'expenses', {
        entityId: expense.id,
        before: expense,
        note: `Komisi ${payout.number} dibatalkan: ${reason}`,
      });
    }
    releasePayoutTips(context, payoutId, now);
    const expenseId = payout.expense_id ?? expense?.id ?? null;
    const voided = { voided_at: now, void_reason: reason, expense_id: expenseId };
    updateWhere(database, 'commission_payouts', voided, 'id = ?', [payoutId]);
    writeAuditLog(database, session.userId, 'VOID', 'commission_payouts', {
      entityId: payoutId,
      before: payout,
      after: { voidedAt: now, reversed },
      note: reason,
    });
    return { payoutId, expenseId, reversed };
  });
}
