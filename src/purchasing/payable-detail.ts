import type { DebtPayment } from '../core/debts.ts';
import { fail, notFoundError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import { type PayableRow, selectPayables } from './payable-rows.ts';
import { canRecordPurchasePayments, canSeePurchasing } from './purchasing-access.ts';

/** A payable with what has been paid of it. */
export interface PayableDetail {
  payable: PayableRow;
  /** Null where it came without one. */
  receipt: { id: string; number: string; at: string; total: number } | null;
  /** The oldest first. */
  payments: PayablePaymentRow[];
  mayPay: boolean;
  mayOpenReceipt: boolean;
}

interface PayablePaymentRow extends DebtPayment {
  kind: string;
}

export function getPayableDetail(context: RequestContext, payableId: string): PayableDetail {
  const { database } = context;
  const payable = selectPayables(context, 'p.id = ?', [payableId])[0] ?? fail(notFoundError('Utang'));
  return {
    payable,
    receipt: database.selectOne('SELECT id, number, at, total FROM goods_receipts WHERE id = ?', [payable.receiptId]),
    payments: database.selectAll(
      `SELECT pp.id, pp.at, pp.amount, pp.kind, pp.note, a.name AS accountName, u.name AS userName
       FROM payable_payments pp LEFT JOIN cash_accounts a ON a.id = pp.account_id LEFT JOIN users u ON u.id = pp.user_id
       WHERE pp.payable_id = ? ORDER BY pp.at, pp.rowid`,
      [payableId],
    ),
    mayPay: canRecordPurchasePayments(context),
    mayOpenReceipt: canSeePurchasing(context),
  };
}
