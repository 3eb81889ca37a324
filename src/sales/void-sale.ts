import { takeVoidedCash } from '../cash/drawer-expenses.ts';
import { timeInDrawer } from '../cash/drawer-time.ts';
import { requireSupervisorApproval, type SupervisorApproval } from '../core/approval.ts';
import { writeAuditLog } from '../core/audit.ts';
import { updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { requireOwnOutletDocument } from '../core/document-outlet.ts';
import { AppError, invalidError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { decideApprovalRequests } from './approval-requests.ts';
import { isReasonGiven } from './correction-reason.ts';
import { giveBackSale } from './give-back-sale.ts';
import { type MoneyOut, moneyOfVoid } from './money-of-void.ts';
import { getSale } from './stored-sale.ts';
import { debtPaid, findVoidObstacle } from './void-obstacle.ts';

/** Cancels a whole sale as if it had never been made. Tells which money went back. */
export function voidSale(
  context: RequestContext,
  saleId: string,
  reasonText: string,
  approval: SupervisorApproval | null = null,
): MoneyOut[] {
  if (!isReasonGiven(reasonText)) throw invalidError('Alasan void wajib diisi', 'reason');
  const { database } = context;
  const reason = reasonText.trim();
  return runInTransaction(database, () => {
    const sale = getSale(database, saleId);
    const approvedBy = approveVoid(context, sale, approval);
    const money = moneyOfVoid(database, saleId);
    cancelSale(context, sale, { reason, approvedBy });
    takeVoidedCash(database, sale);
    return money;
  });
}

/** The same without a question, for a sale that can't have been. */
export function cancelSale(
  context: RequestContext,
  sale: Row<'sales'>,
  { reason, approvedBy }: { reason: string; approvedBy: string },
): void {
  const { database, session } = context;
  const at = timeInDrawer(database, sale.shift_id);
  const cancelled = { status: 'CANCELLED', note: `Void: ${reason}` };
  updateWhere(database, 'receivables', cancelled, 'sale_id = ?', [sale.id]);
  const voided = { status: 'VOIDED', voided_at: at, voided_by: approvedBy, void_reason: reason };
  updateWhere(database, 'sales', voided, 'id = ?', [sale.id]);
  decideApprovalRequests(context, { refType: 'sale', refId: sale.id }, 'APPROVED', approvedBy);
  giveBackSale(context, { ...sale, void_reason: reason }, at);
  writeAuditLog(database, session.userId, 'VOID', 'sales', {
    entityId: sale.id,
    before: { status: sale.status },
    after: { status: 'VOIDED', approvedBy },
    note: reason,
  });
}

/** Who answers for the void, when nothing speaks against it. */
function approveVoid(context: RequestContext, sale: Row<'sales'>, approval: SupervisorApproval | null): string {
  requireOwnOutletDocument(context, sale.location_id);
  if (sale.status !== 'COMPLETED') throw invalidError('Transaksi sudah di-void');
  const obstacle = findVoidObstacle(context.database, sale);
  // Only who may void hears of payments that came in since.
  if (obstacle && obstacle !== debtPaid) throw new AppError(obstacle.code, obstacle.refusal);
  const approvedBy = requireSupervisorApproval(context, 'sales.void', approval);
  if (obstacle) throw new AppError(obstacle.code, obstacle.refusal);
  return approvedBy;
}
