import { recordAccountTransaction } from '../cash/account-transactions.ts';
import { accountForPaymentMethod, requireActiveAccount } from '../cash/cash-accounts.ts';
import { timeOfDebtPayment } from '../cash/debt-payments.ts';
import { bookIncomeOnDrawer } from '../cash/drawer-expenses.ts';
import { writeAuditLog } from '../core/audit.ts';
import { insertRow, updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { invalidError, validationError } from '../core/errors.ts';
import { followingEntryId, uuidV7 } from '../core/ids.ts';
import type { RequestContext } from '../core/request-context.ts';
import { trimOrNull } from '../core/texts.ts';
import { recountOverpaid } from './overpaid-debts.ts';
import { getOwnReceivable, otherDebts } from './receivable-rows.ts';
import { refreshSalePaymentState } from './sale-receivable.ts';

export interface ReceivablePayment {
  receivableId: string;
  amount: number;
  method: string;
  note: string;
  /** Whose drawer the cash comes to, where several cashiers are on duty. */
  drawerId?: string | null;
}

/** How a receivable stands after a payment. */
export interface ReceivablePaymentResult {
  remaining: number;
  status: 'OPEN' | 'PAID';
  /** What the customer still owes besides it. */
  otherDebts: number;
}

/** A customer pays a debt, all at once or a part. */
export const payReceivable = (context: RequestContext, payment: ReceivablePayment): ReceivablePaymentResult =>
  postReceivablePayment(context, payment);

interface KnownPayment {
  accountId: string;
  /** By which other devices make the same payment. */
  id: string;
  /** What is too much becomes the customer's balance. */
  mayExceedDebt: boolean;
}

/** The same for callers that know more of it. */
export function postReceivablePayment(
  context: RequestContext,
  { receivableId, amount, method, drawerId, ...payment }: ReceivablePayment,
  known?: KnownPayment,
): ReceivablePaymentResult {
  if (amount < 1) throw validationError('Nominal harus lebih dari 0', 'amount');
  const note = trimOrNull(payment.note);
  if (note && note.length > 500) throw validationError('Catatan maksimal 500 karakter', 'note');
  const { database, session } = context;
  return runInTransaction(database, () => {
    if (method === 'STORE_CREDIT') {
      throw invalidError('Saldo pelanggan tidak bisa dipakai untuk membayar piutang. Gunakan tunai/transfer');
    }
    const account = requireActiveAccount(database, known?.accountId ?? accountForPaymentMethod(database, method));
    const receivable = getOwnReceivable(context, receivableId);
    if (receivable.status !== 'OPEN') throw invalidError('Piutang sudah lunas atau dibatalkan');
    const owed = receivable.amount - receivable.paid_amount;
    const remaining = Math.max(0, owed - amount);
    if (amount > owed && !known?.mayExceedDebt)
      throw invalidError('Nominal pembayaran melebihi sisa piutang', 'amount');

    // What is left of a debt is paid once, though two phones note it.
    const before = database.selectAll<{ id: string }>('SELECT id FROM receivable_payments WHERE receivable_id = ?', [
      receivableId,
    ]);
    const id = known?.id ?? (remaining > 0 ? uuidV7() : followingEntryId(`debt-rest|${receivableId}`, before));
    const { at, findsIt } = timeOfDebtPayment(context, account);
    const accountId = account.id;
    const userId = session.userId;
    const booking = { accountId, amount, at };
    insertRow(database, 'receivable_payments', {
      id,
      receivable_id: receivableId,
      at,
      amount,
      account_id: accountId,
      method,
      note,
      user_id: userId,
      created_at: at,
    });
    const status = remaining > 0 ? 'OPEN' : 'PAID';
    const paidAmount = receivable.paid_amount + amount;
    updateWhere(database, 'receivables', { paid_amount: paidAmount, status }, 'id = ?', [receivableId]);
    if (amount > owed) recountOverpaid(database, [receivableId]);
    recordAccountTransaction(database, {
      id,
      ...booking,
      direction: 'IN',
      category: 'AR_PAYMENT',
      refType: 'receivable_payment',
      refId: id,
      userId,
    });
    const reason = `Bayar piutang ${receivable.number}`;
    if (!findsIt) bookIncomeOnDrawer(context, { id, ...booking, drawerId, reason });
    if (receivable.sale_id) refreshSalePaymentState(database, receivable.sale_id);
    writeAuditLog(database, userId, 'PAYMENT', 'receivables', {
      entityId: receivableId,
      after: { receivableId, amount, method, accountId, note, status, paidAmount },
    });
    return { remaining, status, otherDebts: otherDebts(database, receivable) };
  });
}
