import { requireSupervisorApproval, type SupervisorApproval } from '../../core/approval.ts';
import { writeAuditLog } from '../../core/audit.ts';
import { insertRow } from '../../core/database/rows.ts';
import { runInTransaction } from '../../core/database/transaction.ts';
import { AppError, fail, invalidError, notFoundError } from '../../core/errors.ts';
import { uuidV7 } from '../../core/ids.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { trimOrNull } from '../../core/texts.ts';
import { nowIso } from '../../core/time.ts';
import { lineTotal } from '../../service_orders/bill/line-totals.ts';
import { changeOrderLines } from '../../service_orders/change-order-lines.ts';
import { changeServiceOrderStatus, type StatusChangeOutcome } from '../../service_orders/change-status.ts';
import { noteWorkDone, recallReadyWork, undoneWhenReady } from '../../service_orders/done-work.ts';
import { agreedBeforeRefusal, type FormerPrice } from '../../service_orders/former-prices.ts';
import {
  agreedLines,
  allAnswers,
  answerSummary,
  isApprovableLine,
  latestApprovalsByLine,
  withdrawApprovals,
} from '../../service_orders/line-approvals.ts';
import { doneUnasked, yesToDone } from '../../service_orders/lines-to-ask.ts';
import { requireCashierRight, requireChangeableOrder } from '../../service_orders/order-guards.ts';
import {
  addServiceOrderEvent,
  getServiceOrderRow,
  type OrderLine,
  type ServiceOrder,
  serviceOrderLines,
} from '../../service_orders/order-records.ts';
import { answerForTakenOff } from '../../service_orders/taken-off.ts';
import { workshopDetails } from '../../service_orders/workshop-details.ts';

export interface LineDecision {
  lineId: string;
  decision: 'APPROVED' | 'DECLINED';
  /** What the customer agrees to pay: what it costs now, or what they had agreed to before they refused that. */
  total?: number | undefined;
}

/** How customers answer the staff. What they answer on the order's page comes from the server alone. */
export type AnswerChannel = 'IN_STORE' | 'PHONE';

interface AnswerDetails {
  /** Why the customer now says something else. */
  reason?: string;
  /** For what the customer had answered without anybody's help. */
  approval?: SupervisorApproval | null;
  /** What the customer agrees to while the vehicle stands ready needn't be done any more. */
  isDone?: boolean;
}

/**
 * Notes what the customer wants done. Earlier decisions stay in the history, and the newest counts. Gives what has become of
 * an order that stood ready and goes back to work.
 */
export function recordLineDecisions(
  context: RequestContext,
  orderId: string,
  decisions: readonly LineDecision[],
  channel: AnswerChannel,
  { reason: typedReason, approval = null, isDone = false }: AnswerDetails = {},
): StatusChangeOutcome | null {
  requireCashierRight(context, 'Mencatat persetujuan pelanggan');
  if (decisions.length === 0) throw invalidError('Pilih item yang diputuskan');
  requireKnown(channel, decisions);
  const { database, session } = context;
  return runInTransaction(database, () => {
    const order = getServiceOrderRow(database, orderId);
    requireApprovableKind(order);
    requireChangeableOrder(context, order);
    recallReadyWork(database, order);
    const lines = serviceOrderLines(database, orderId);
    const answers = allAnswers(database, [orderId]);
    const latest = latestApprovalsByLine(answers);
    const agreed = agreedLines(answers);
    const agreedByLink = agreedLines(answers.filter((answer) => answer.channel === 'LINK'));
    const reason = trimOrNull(typedReason);
    const former = agreedBeforeRefusal(order, lines, answers);
    const changes = decisions.flatMap(({ lineId, decision, total }) => {
      const line = lines.find(({ id }) => id === lineId) ?? fail(notFoundError('Item order'));
      requireDecidable(line, order.kind);
      const isOtherPrice = total !== undefined && total !== lineTotal(line);
      if (latest.get(lineId)?.decision === decision && !isOtherPrice) return [];
      const price = isOtherPrice ? requireFormerPrice(line, former.get(lineId), total) : null;
      const isChangeOfMind = decision === 'DECLINED' ? agreed.has(lineId) : latest.has(lineId);
      if (isChangeOfMind && (reason?.length ?? 0) < 3) {
        throw invalidError(`Tulis alasan mengubah keputusan "${line.description}"`, 'reason');
      }
      return { line: { ...line, ...price }, isOtherPrice, decision, reason: isChangeOfMind ? reason : null };
    });
    const declined = changes.filter(({ decision }) => decision === 'DECLINED').map(({ line }) => line.id);
    const isCustomersOwn =
      changes.some(({ line }) => latest.get(line.id)?.channel === 'LINK') ||
      declined.some((id) => agreedByLink.has(id));
    if (isCustomersOwn) requireSupervisorApproval(context, 'services.manage', approval);
    if (changes.length === 0) return null;

    const at = nowIso();
    answerForTakenOff(context, order, { lines, left: new Map(declined.map((id) => [id, 0])), approval, at });
    for (const { line, isOtherPrice } of changes) if (isOtherPrice) goBackToPrice(context, line, approval, at);
    const { estimateRev } = workshopDetails(getServiceOrderRow(database, orderId));
    const done = doneUnasked(order, lines, answers).map((line) => ({ line, answer: yesToDone(line, at) }));
    const said = changes.map(({ line, decision, reason }) => ({ line, answer: { decision, channel, reason } }));
    for (const { line, answer } of [...done, ...said]) {
      insertRow(database, 'service_order_approvals', {
        id: uuidV7(),
        order_id: orderId,
        line_id: line.id,
        unit_price: line.unit_price,
        qty_milli: line.qty_milli,
        estimate_rev: estimateRev,
        decided_by_user_id: session.userId,
        at,
        created_at: at,
        updated_at: at,
        ...answer,
      });
    }
    const note = answerSummary(changes.map(({ decision }) => ({ decision, channel })));
    addServiceOrderEvent(context, orderId, { at, note });
    writeAuditLog(database, session.userId, 'APPROVAL', 'service_orders', {
      entityId: orderId,
      after: { channel, decisions, estimateRev },
      note: reason,
    });
    const yes = changes.filter(({ decision }) => decision === 'APPROVED').map(({ line }) => line);
    return doAgreedWork(context, order, yes, isDone);
  });
}

/** What the customer was just told has to be what they had agreed to. */
function requireFormerPrice({ description }: OrderLine, price: FormerPrice | undefined, total: number): FormerPrice {
  if (price && lineTotal(price) === total) return price;
  throw new AppError('ESTIMATE_CHANGED', `Harga "${description}" baru saja berubah. Periksa lagi, lalu lanjutkan.`);
}

/** Only with a new yes: by another price alone, a refusal could be wiped out. */
function goBackToPrice(
  context: RequestContext,
  { id, order_id, unit_price, qty_milli }: OrderLine,
  approval: SupervisorApproval | null,
  at: string,
): void {
  withdrawApprovals(context.database, id, at);
  const change = [{ id, unitPrice: unit_price, qtyMilli: qty_milli }];
  changeOrderLines(context, order_id, { change }, approval, { trusted: true, asAgreed: true });
}

/** The types say so too, but what is stored here is sent to all devices. */
function requireKnown(channel: string, decisions: readonly LineDecision[]): void {
  if (channel === 'LINK') throw invalidError('Persetujuan lewat tautan dicatat oleh server');
  if (!['IN_STORE', 'PHONE'].includes(channel)) throw invalidError('Cara persetujuan tidak valid');
  if (decisions.some(({ decision }) => !['APPROVED', 'DECLINED'].includes(decision))) {
    throw invalidError('Keputusan tidak valid');
  }
}

/** What customers agree to when everything else is done has to be done before they come for the vehicle. */
function doAgreedWork(
  context: RequestContext,
  order: ServiceOrder,
  agreed: readonly OrderLine[],
  isDone: boolean,
): StatusChangeOutcome | null {
  const work = undoneWhenReady(order, agreed);
  if (work.length === 0) return null;
  if (!isDone) {
    const names = work.map(({ description }) => description).join(', ');
    return changeServiceOrderStatus(context, order.id, 'IN_PROGRESS', `Disetujui setelah selesai: ${names}`);
  }
  noteWorkDone(
    context,
    order.id,
    work.map(({ id }) => id),
  );
  return null;
}

export function requireApprovableKind({ kind }: Pick<ServiceOrder, 'kind'>): void {
  if (kind !== 'WORKSHOP') throw invalidError('Persetujuan per item hanya untuk order bengkel');
}

function requireDecidable(line: OrderLine, kind: string): void {
  if (isApprovableLine(kind, line)) return;
  const why = line.needs_price === 1 ? 'belum diberi harga' : 'tidak perlu persetujuan (gratis / garansi)';
  throw invalidError(`"${line.description}" ${why}`);
}
