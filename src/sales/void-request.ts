import * as v from 'valibot';
import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { hasTable } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { invalidError } from '../core/errors.ts';
import { groupThousands } from '../core/formats.ts';
import { readJson } from '../core/json.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { createApprovalRequest, decideApprovalRequests } from './approval-requests.ts';
import { isReasonGiven } from './correction-reason.ts';
import { requireOwnOutletSale } from './document-outlet.ts';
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

/** The owner leaves the sale as it is, and whoever asked reads so on its page. */
export function declineSaleVoid(context: RequestContext, saleId: string): void {
  const { database, session } = context;
  runInTransaction(database, () => {
    requireOwnOutletSale(context, saleId);
    decideApprovalRequests(context, { refType: 'sale', refId: saleId }, 'REJECTED', session.userId);
    writeAuditLog(database, session.userId, 'REJECT', 'approval_requests', { after: { kind: 'VOID', refId: saleId } });
  });
}

/** That somebody asked to void a sale, and what the owner said to it. */
export interface VoidRequest {
  requestedBy: string | null;
  reason: string;
  isDeclined: boolean;
}

/**
 * What still matters of the requests for a sale. One that was voided or returned has its answer, also when the request
 * comes from another phone only afterwards.
 */
export function findVoidRequest(
  database: AppDatabase,
  { id, status, refunded_total: refundedTotal }: Row<'sales'>,
): VoidRequest | null {
  if (status !== 'COMPLETED' || refundedTotal > 0 || !hasTable(database, 'approval_requests')) return null;
  const request = database.selectOne<Omit<VoidRequest, 'reason'> & { payload: string | null }>(
    `SELECT u.name AS requestedBy, r.status = 'REJECTED' AS isDeclined, r.payload_json AS payload
     FROM approval_requests r LEFT JOIN users u ON u.id = r.requested_by
     WHERE r.status IN ('PENDING', 'REJECTED') AND r.ref_type = 'sale' AND r.ref_id = ?
     ORDER BY r.status, r.created_at DESC LIMIT 1`,
    [id],
  );
  if (!request) return null;
  const { payload, ...found } = request;
  return { ...found, reason: readJson(payload, v.object({ reason: v.string() }))?.reason ?? '' };
}
