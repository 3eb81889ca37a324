import { isGivenBackSql, isToCheck } from '../cash/money-given-back.ts';
import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { findRow, updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { fail, notFoundError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { nowIso } from '../core/time.ts';
import { requireOwnOutletSale } from './document-outlet.ts';

export type PaymentToCheck = Pick<Row<'payments'>, 'id' | 'method' | 'amount'>;

export const paymentsToCheck = (database: AppDatabase, saleId: string): PaymentToCheck[] =>
  database.selectAll(
    `SELECT p.id, p.method, p.amount FROM payments p JOIN sales s ON s.id = p.sale_id
     WHERE p.sale_id = ? AND ${isToCheck} AND NOT ${isGivenBackSql} ORDER BY p.at, p.rowid`,
    [saleId],
  );

/** Somebody has found the money of a payment in the account. */
export function markPaymentReceived(context: RequestContext, paymentId: string): void {
  const { database, session } = context;
  runInTransaction(database, () => {
    const payment = findRow(database, 'payments', paymentId) ?? fail(notFoundError('Pembayaran'));
    const { sale_id: saleId, method, amount, verification_status: before } = payment;
    requireOwnOutletSale(context, saleId);
    const verified = { verification_status: 'VERIFIED', verified_by: session.userId, verified_at: nowIso() };
    updateWhere(database, 'payments', verified, 'id = ?', [paymentId]);
    writeAuditLog(database, session.userId, 'PAYMENT_VERIFY', 'sales', {
      entityId: saleId,
      before: { paymentId, status: before },
      after: { paymentId, status: 'VERIFIED', method, amount },
      note: 'Uang sudah diterima',
    });
  });
}
