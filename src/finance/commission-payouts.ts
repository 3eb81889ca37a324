import { updateWhere } from '../core/database/rows.ts';
import type { RequestContext } from '../core/request-context.ts';
import { releasePayoutTips } from './tip-payouts.ts';

/** A commission whose expense is taken back is due again. */
export function voidPayoutsOfExpense(context: RequestContext, expenseId: string, reason: string, at: string): void {
  const { database } = context;
  const unpaid = 'expense_id = ? AND voided_at IS NULL';
  const payouts = database.selectAll<{ id: string }>(`SELECT id FROM commission_payouts WHERE ${unpaid}`, [expenseId]);
  for (const { id } of payouts) releasePayoutTips(context, id, at);
  const voided = { voided_at: at, void_reason: reason };
  updateWhere(database, 'commission_payouts', voided, unpaid, [expenseId]);
}
