import * as v from 'valibot';
import { requireSupervisorApproval, type SupervisorApproval } from '../core/approval.ts';
import { updateWhere } from '../core/database/rows.ts';
import { formatRupiah } from '../core/formats.ts';
import { readJsonObject, wholeNumber } from '../core/json.ts';
import type { RequestContext } from '../core/request-context.ts';
import { sumOf } from '../core/sum-of.ts';
import { checkCashierDiscountLimit } from '../pos/discount-limit.ts';
import { staffName } from '../staff/staff-names.ts';
import { estimateTotalOfLines, lineTotal } from './bill/line-totals.ts';
import { wasReadyWith } from './done-work.ts';
import { agreedLines, approvalsOfOrders, latestApprovalsByLine } from './line-approvals.ts';
import { addServiceOrderEvent, type OrderLine, type ServiceOrder } from './order-records.ts';
import { changedDetails } from './workshop-details.ts';

/** What has left the bill by then without a supervisor's word: many small steps are a large one. */
const takenOffShape = v.object({ takenOff: v.fallback(wholeNumber, 0) });

interface TakenOff {
  /** The lines as they were. */
  lines: readonly OrderLine[];
  /** What those that changed come to now, by their ids. */
  left: ReadonlyMap<string, number>;
  /** What came in the place of others: they haven't left the bill for nothing. */
  instead?: number;
  approval: SupervisorApproval | null;
  at: string;
}

/**
 * The history names what was agreed to or done and isn't billed any more. Once the order was ready, that is a discount by
 * another name, and takes whoever may give one of that size.
 */
export function answerForTakenOff(
  context: RequestContext,
  order: ServiceOrder,
  { lines, left, instead = 0, approval, at }: TakenOff,
): void {
  const { database, session } = context;
  const answers = approvalsOfOrders(database, [order.id]);
  const latest = latestApprovalsByLine(answers);
  const agreed = agreedLines(answers);
  const wanted = lines.filter(({ id }) => latest.get(id)?.decision !== 'DECLINED');
  const done = wanted.filter(wasReadyWith);
  const lossOf = (line: OrderLine): number => lineTotal(line) - (left.get(line.id) ?? lineTotal(line));
  const lost = wanted.filter((line) => lossOf(line) > 0 && (done.includes(line) || agreed.has(line.id)));

  const amount = sumOf(done.map(lossOf)) - instead;
  const before = readJsonObject(order.details_json, takenOffShape)?.takenOff ?? 0;
  // A price that was mistyped and put right has taken nothing off.
  let takenOff = Math.max(0, before + amount);
  let approvedBy = session.userId;
  if (amount > 0) {
    const right = checkCashierDiscountLimit(context, [{ amount: takenOff, base: before + estimateTotalOfLines(done) }]);
    const refusal = `${formatRupiah(amount)} keluar dari tagihan order yang sudah selesai dikerjakan: perlu supervisor`;
    approvedBy = requireSupervisorApproval(context, right, approval, refusal);
    if (right !== 'sales.discount') takenOff = before;
  }
  if (takenOff !== before) {
    const details_json = changedDetails(order, { takenOff });
    updateWhere(database, 'service_orders', { details_json }, 'id = ?', [order.id]);
  }
  if (lost.length === 0) return;
  const what = lost.map((line) => `${line.description} ${formatRupiah(lossOf(line))}`).join(', ');
  const supervisor = approvedBy === session.userId ? '' : ` (disetujui ${staffName(database, approvedBy)})`;
  addServiceOrderEvent(context, order.id, { at, note: `Keluar dari tagihan: ${what}${supervisor}` });
}
