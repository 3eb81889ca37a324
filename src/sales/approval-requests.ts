import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { hasTable, insertRow, updateWhere } from '../core/database/rows.ts';
import { AppError } from '../core/errors.ts';
import { uuidV7 } from '../core/ids.ts';
import type { RequestContext } from '../core/request-context.ts';
import { firstLetters } from '../core/texts.ts';
import { nowIso } from '../core/time.ts';

interface ApprovalRequest {
  kind: string;
  /** The document that waits for the decision. */
  refType: string;
  refId: string;
  amount: number;
  summary: string;
  /** What whoever approves needs to carry the action out. */
  payload: Record<string, unknown>;
}

/** Asks the owner to decide on what the signed-in user may not do. Belongs into the caller's transaction. */
export function createApprovalRequest({ database, session }: RequestContext, request: ApprovalRequest): string {
  const { kind, refType, refId, amount, summary, payload } = request;
  if (hasPendingApprovalRequest(database, refType, refId)) {
    throw new AppError('REQUEST_PENDING', 'Permintaan pembatalan untuk dokumen ini masih menunggu persetujuan');
  }
  const id = uuidV7();
  const now = nowIso();
  insertRow(database, 'approval_requests', {
    id,
    kind,
    ref_type: refType,
    ref_id: refId,
    amount,
    summary: firstLetters(summary, 500),
    requested_by: session.userId,
    level: '0',
    status: 'PENDING',
    note: JSON.stringify({ requestNote: null, decisions: [] }),
    created_at: now,
    updated_at: now,
    payload_json: JSON.stringify(payload),
  });
  writeAuditLog(database, session.userId, 'CREATE', 'approval_requests', { entityId: id, after: { kind, refId } });
  return id;
}

/** Notes the decision on a document with everybody who asked for it: two phones may have done so. */
export function decideApprovalRequests(
  { database }: RequestContext,
  { refType, refId }: Pick<ApprovalRequest, 'refType' | 'refId'>,
  status: 'APPROVED' | 'REJECTED',
  decidedBy: string,
): void {
  if (!hasTable(database, 'approval_requests')) return;
  updateWhere(
    database,
    'approval_requests',
    { status, decided_by: decidedBy, decided_at: nowIso() },
    "status = 'PENDING' AND ref_type = ? AND ref_id = ?",
    [refType, refId],
  );
}

const hasPendingApprovalRequest = (database: AppDatabase, refType: string, refId: string): boolean =>
  database.selectOne("SELECT 1 FROM approval_requests WHERE status = 'PENDING' AND ref_type = ? AND ref_id = ?", [
    refType,
    refId,
  ]) !== null;
