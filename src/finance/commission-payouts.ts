import { recordAccountTransaction } from '../cash/account-transactions.ts';
import { hasTable, touched, updateWhere } from '../core/database/rows.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';

/** A commission whose expense is taken back is due again. */
export function voidPayoutsOfExpense(context: RequestContext, expenseId: string, reason: string, at: string): void {
  const { database } = context;
  const unpaid = 'expense_id = ? AND voided_at IS NULL';
  const payouts = database.selectAll<{ id: string }>(`SELECT id FROM commission_payouts WHERE ${unpaid}`, [expenseId]);
  for (const { id } of payouts) releasePayoutTips(context, id, at);
  const voided = { voided_at: at, void_reason: reason, updated_at: at };
  updateWhere(database, 'commission_payouts', voided, unpaid, [expenseId]);
}

/** The tips that were handed over with a commission, in businesses that have tips: staff gets them another time. */
function releasePayoutTips({ database, session }: RequestContext, payoutId: string, at: string): void {
  if (!hasTable(database, 'sale_tips')) return;
  const tips = database.selectAll<Row<'sale_tips'>>('SELECT * FROM sale_tips WHERE payout_id = ? ORDER BY rowid', [
    payoutId,
  ]);
  for (const tip of tips) {
    const isReturn = tip.method === 'RETURN';
    if (isReturn && tip.voided_at !== null) continue;
    const released = isReturn ? { voided_at: at } : { payout_id: null };
    updateWhere(database, 'sale_tips', { ...released, ...touched(tip, at) }, 'id = ?', [tip.id]);
  }
  const booking = database.selectOne<Row<'account_transactions'>>(
    "SELECT * FROM account_transactions WHERE ref_type = 'tip_payout' AND ref_id = ?",
    [payoutId],
  );
  if (!booking) return;
  const { account_id: accountId, amount, direction, note } = booking;
  recordAccountTransaction(database, {
    accountId,
    amount,
    at,
    ...(direction === 'OUT' ? { direction: 'IN', category: 'OTHER_IN' } : { direction: 'OUT', category: 'OTHER_OUT' }),
    refType: 'tip_payout_void',
    refId: payoutId,
    userId: session.userId,
    note: `Batal serah tip · ${note ?? ''}`.trim(),
  });
}
