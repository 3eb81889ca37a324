import { runInTransaction } from '../core/database/transaction.ts';
import { invalidError } from '../core/errors.ts';
import { groupThousands } from '../core/formats.ts';
import type { RequestContext } from '../core/request-context.ts';
import { createApprovalRequest } from './approval-requests.ts';
import { isReasonGiven } from './correction-reason.ts';
import { getSale } from './stored-sale.ts';

/** Asks the owner to void a sale, and gives the request's id. The sale stays as it is until then. */
export function requestSaleVoid(context: RequestContext, saleId: string, reasonText: string): string {
  const reason = reasonText.trim();
  if (!isReasonGiven(reason) || reason.length > 300) throw invalidError('Alasan wajib diisi', 'reason');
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
