import { requireSupervisorApproval, type SupervisorApproval } from '../../core/approval.ts';
import { writeAuditLog } from '../../core/audit.ts';
import { insertRow } from '../../core/database/rows.ts';
import { runInTransaction } from '../../core/database/transaction.ts';
import { fail, invalidError, notFoundError } from '../../core/errors.ts';
import { uuidV7 } from '../../core/ids.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { trimOrNull } from '../../core/texts.ts';
import { nowIso } from '../../core/time.ts';
import {
  answerSummary,
  isApprovableLine,
  latestApprovalsByLine,
  serviceOrderApprovals,
} from '../../service_orders/line-approvals.ts';
import { workshopDetails } from '../../service_orders/order-details.ts';
import { requireCashierRight, requireChangeableOrder } from '../../service_orders/order-guards.ts';
import {
  addServiceOrderEvent,
  getServiceOrderRow,
  type OrderLine,
  type ServiceOrder,
  serviceOrderLines,
} from '../../service_orders/order-records.ts';

export interface LineDecision {
  lineId: string;
  decision: 'APPROVED' | 'DECLINED';
}

/** How customers answer the staff. What they answer on the order's page comes from the server alone. */
export type AnswerChannel = 'IN_STORE' | 'PHONE';

interface ChangeOfMind {
  /** Why the customer now says something else. */
  reason?: string;
  /** For what the customer had answered without anybody's help. */
  approval?: SupervisorApproval | null;
}

/** Notes what the customer wants done. Earlier decisions stay in the history, and the newest counts. */
export function recordLineDecisions(
  context: RequestContext,
  orderId: string,
  decisions: readonly LineDecision[],
  channel: AnswerChannel,
  { reason: typedReason, approval = null }: ChangeOfMind = {},
): void {
  requireCashierRight(context, 'Mencatat persetujuan pelanggan');
  if (decisions.length === 0) throw invalidError('Pilih item yang diputuskan');
  const { database, session } = context;
  runInTransaction(database, () => {
    const order = getServiceOrderRow(database, orderId);
    requireApprovableKind(order);
    requireChangeableOrder(context, order);
    const lines = serviceOrderLines(database, orderId);
    const latest = latestApprovalsByLine(serviceOrderApprovals(database, orderId));
    const reason = trimOrNull(typedReason);
    const changes = decisions.flatMap(({ lineId, decision }) => {
      const line = lines.find(({ id }) => id === lineId) ?? fail(notFoundError('Item order'));
      requireDecidable(line, order.kind);
      const earlier = latest.get(lineId);
      if (earlier && earlier.decision !== decision && (reason?.length ?? 0) < 3) {
        throw invalidError(`Tulis alasan mengubah keputusan "${line.description}"`, 'reason');
      }
      const { unit_price, qty_milli } = line;
      return earlier?.decision === decision ? [] : { lineId, decision, told: { unit_price, qty_milli } };
    });
    if (changes.some(({ lineId }) => latest.get(lineId)?.channel === 'LINK')) {
      requireSupervisorApproval(context, 'services.manage', approval);
    }
    if (changes.length === 0) return;

    const at = nowIso();
    const { estimateRev } = workshopDetails(order);
    const answered = { order_id: orderId, channel, estimate_rev: estimateRev, decided_by_user_id: session.userId };
    for (const { lineId, decision, told } of changes) {
      insertRow(database, 'service_order_approvals', {
        id: uuidV7(),
        line_id: lineId,
        decision,
        ...told,
        ...answered,
        reason: latest.has(lineId) ? reason : null,
        at,
        created_at: at,
        updated_at: at,
      });
    }
    const note = answerSummary(changes.map(({ decision }) => ({ decision, channel })));
    addServiceOrderEvent(context, orderId, { at, note });
    writeAuditLog(database, session.userId, 'APPROVAL', 'service_orders', {
      entityId: orderId,
      after: { channel, decisions, estimateRev },
      note: reason,
    });
  });
}

export function requireApprovableKind({ kind }: Pick<ServiceOrder, 'kind'>): void {
  if (kind !== 'WORKSHOP') throw invalidError('Persetujuan per item hanya untuk order bengkel');
}

function requireDecidable(line: OrderLine, kind: string): void {
  if (isApprovableLine(kind, line)) return;
  const why = line.needs_price === 1 ? 'belum diberi harga' : 'tidak perlu persetujuan (gratis / garansi)';
  throw invalidError(`"${line.description}" ${why}`);
}
