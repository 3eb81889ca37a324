import { recordAccountTransaction } from '../cash/account-transactions.ts';
import { requireActiveAccount } from '../cash/cash-accounts.ts';
import { bookExpenseOnDrawer } from '../cash/drawer-expenses.ts';
import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { findRow, insertRow, updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { fail, invalidError, notFoundError } from '../core/errors.ts';
import { followingEntryId, uuidV7 } from '../core/ids.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { RowChange } from '../core/schema/contract.ts';
import { trimOrNull } from '../core/texts.ts';
import { nowIso } from '../core/time.ts';
import { fieldError } from './field-error.ts';

export interface PayablePayment {
  payableId: string;
  accountId: string | null;
  /** Whose drawer it is paid from, where several cashiers are on duty. */
  drawerId?: string | null;
  /** What had left the account for it already, as `findPaidBefore` gives it. */
  paidBeforeId?: string | null;
  amount: number;
  note: string;
}

/** How a payable stands after a payment. */
export interface PayablePaymentOutcome {
  rest: number;
  status: 'OPEN' | 'PAID';
}

/** Pays a supplier what is owed, or a part of it. */
export function recordPayablePayment(context: RequestContext, payment: PayablePayment): PayablePaymentOutcome {
  const { amount, accountId } = payment;
  if (amount < 1) throw fieldError('amount', 'Nominal harus lebih dari 0');
  if (!accountId) throw fieldError('accountId', 'Pilih akun kas/bank');
  const note = trimOrNull(payment.note);
  if (note && note.length > 500) throw fieldError('note', 'Too big: expected string to have <=500 characters');
  return runInTransaction(context.database, () => payPayable(context, { ...payment, accountId, note }));
}

interface CheckedPayment {
  payableId: string;
  accountId: string;
  drawerId?: string | null;
  paidBeforeId?: string | null;
  amount: number;
  note: string | null;
}

/** The payment within a transaction of the caller's, who has asked for the right. */
export function payPayable(context: RequestContext, payment: CheckedPayment): PayablePaymentOutcome {
  const { payableId, accountId, drawerId, paidBeforeId, amount, note } = payment;
  const { database, session } = context;
  requireActiveAccount(database, accountId);
  const payable = findRow(database, 'payables', payableId) ?? fail(notFoundError('Utang'));
  if (payable.status !== 'OPEN') throw invalidError('Utang sudah lunas atau dibatalkan');
  const rest = payable.amount - payable.paid_amount - amount;
  if (amount <= 0 || rest < 0) throw invalidError('Nominal melebihi sisa utang', 'amount');

  // What is left of a debt is paid once, though two phones note it. So is what one "Kas keluar" has paid.
  const before = database.selectAll<{ id: string }>('SELECT id FROM payable_payments WHERE payable_id = ?', [
    payableId,
  ]);
  const id = rest > 0 ? (paidBeforeId ?? uuidV7()) : followingEntryId(`debt-rest|${payableId}`, before);
  const entry = { category: 'AP_PAYMENT', ref_type: 'payable_payment', ref_id: id };
  const at = paidBeforeId ? becomePayment(database, paidBeforeId, amount, entry) : nowIso();
  const status = rest > 0 ? 'OPEN' : 'PAID';
  const paidAmount = payable.paid_amount + amount;
  insertRow(database, 'payable_payments', {
    id,
    payable_id: payableId,
    at,
    amount,
    account_id: accountId,
    note,
    user_id: session.userId,
    created_at: nowIso(),
  });
  updateWhere(database, 'payables', { paid_amount: paidAmount, status }, 'id = ?', [payableId]);
  if (!paidBeforeId) {
    recordAccountTransaction(database, {
      id,
      accountId,
      direction: 'OUT',
      amount,
      at,
      category: 'AP_PAYMENT',
      refType: 'payable_payment',
      refId: id,
      userId: session.userId,
    });
    bookExpenseOnDrawer(context, { id, accountId, drawerId, amount, at, reason: `Bayar utang ${payable.number}` });
  }
  writeAuditLog(database, session.userId, 'PAYMENT', 'payables', {
    entityId: payableId,
    after: { payableId, amount, accountId, note, status, paidAmount },
  });
  return { rest, status };
}

/**
 * What was taken out of the drawer stays there, in its shift and at its time: only what it was for is known now. Gives that
 * time.
 */
export function becomePayment(
  database: AppDatabase,
  entryId: string,
  amount: number,
  paid: RowChange<'account_transactions'>,
): string {
  const entry = findRow(database, 'account_transactions', entryId);
  if (entry?.ref_type !== 'cash_movement' || entry.amount !== amount) {
    throw invalidError('Kas keluar itu sudah dipakai untuk barang lain. Simpan lagi.');
  }
  updateWhere(database, 'account_transactions', paid, 'id = ?', [entryId]);
  return entry.at;
}
