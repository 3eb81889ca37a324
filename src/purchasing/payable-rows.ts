import type { SqlValue } from '../core/database/database.ts';
import { type Debt, withDaysOverdue } from '../core/debts.ts';
import { AppError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import { seesWholeStore } from './purchasing-access.ts';

/** What the store owes a supplier for one delivery. */
export interface PayableRow extends Debt {
  id: string;
  supplierId: string;
  supplierName: string;
  receiptId: string | null;
  receiptNumber: string | null;
  supplierInvoiceNo: string | null;
}

/** The payables "p" with their suppliers "su" and receipts "g"; `rest` is what follows WHERE. */
export function selectPayables(context: RequestContext, rest: string, params: readonly SqlValue[]): PayableRow[] {
  if (!seesWholeStore(context)) {
    throw new AppError(
      'LOCATION_NOT_ALLOWED',
      'Data ini mencakup semua cabang — hanya untuk pengguna dengan akses semua cabang.',
    );
  }
  return context.database
    .selectAll<Omit<PayableRow, 'daysOverdue'>>(
      `SELECT p.id, p.number, p.at, p.amount, p.paid_amount AS paidAmount, p.status, p.due_date AS dueDate,
         p.supplier_id AS supplierId, su.name AS supplierName, p.receipt_id AS receiptId, g.number AS receiptNumber,
         g.supplier_invoice_no AS supplierInvoiceNo
       FROM payables p JOIN suppliers su ON su.id = p.supplier_id LEFT JOIN goods_receipts g ON g.id = p.receipt_id
       WHERE ${rest}`,
      params,
    )
    .map(withDaysOverdue);
}
