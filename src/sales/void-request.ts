import { hasPermission, requirePermission } from '../core/access.ts';
import { hasTable } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { invalidError } from '../core/errors.ts';
import { groupThousands } from '../core/formats.ts';
import type { RequestContext } from '../core/request-context.ts';
import { createApprovalRequest, hasPendingApprovalRequest } from './approval-requests.ts';
import { isReasonGiven } from './correction-reason.ts';
import { getSale } from './stored-sale.ts';

/** Asks the owner to void a sale, and gives the request's id. The sale stays as it is until then. */
export function requestSaleVoid(context: RequestContext, saleId: string, reasonText: string): string {
  requirePermission(context, 'sales.checkout');
  const reason = reasonText.trim();
  if (!isReasonGiven(reason) || reason.length > 300) throw invalidError('Alasan wajib diisi');
  const { database } = context;
  return runInTransaction(database, () => {
    const { status, number, grand_total: amount } = getSale(database, saleId);
    if (status !== 'COMPLETED') throw invalidError('Transaksi ini sudah dibatalkan');
    return createApprovalRequest(context, {
      kind: 'VOID',
      refType: 'sale',
      refId: saleId,
      amount,
      summary: `Void ${number} Rp ${groupThousands(amount)}: ${reason}`,
      payload: { id: saleId, reason },
    });
  });
}

/** What the dialog that voids a sale shows before anybody decides. */
export interface VoidDialogData {
  number: string;
  grandTotal: number;
  hasCustomer: boolean;
  /** Without it a supervisor must approve. */
  mayVoid: boolean;
  mayRequest: boolean;
  isRequested: boolean;
}

export function loadVoidDialog(context: RequestContext, saleId: string): VoidDialogData {
  const { database } = context;
  const sale = getSale(database, saleId);
  const mayVoid = hasPermission(context, 'sales.void');
  const canAsk = !mayVoid && hasTable(database, 'approval_requests');
  const isRequested = canAsk && hasPendingApprovalRequest(database, 'sale', saleId);
  return {
    number: sale.number,
    grandTotal: sale.grand_total,
    hasCustomer: sale.customer_id !== null,
    mayVoid,
    mayRequest: canAsk && !isRequested,
    isRequested,
  };
}
