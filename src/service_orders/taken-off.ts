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
  { lines, left, approval, at }: TakenOff,
): void {
  const { database, session } = context;
  const answers = approvalsOfOrders(database, [order.id]);
  const latest = latestApprovalsByLine(answers);
  const agreed = agreedLines(answers);
  const wanted = lines.filter(({ id }) => latest.get(id)?.decision !== 'DECLINED');
  const done = wanted.filter(wasReadyWith);
  const lossOf = (line: OrderLine): number => Math.max(0, lineTotal(line) - (left.get(line.id) ?? lineTotal(line)));
  const lost = wanted.filter((line) => lossOf(line) > 0 && (done.includes(line) || agreed.has(line.id)));
  if (lost.length === 0) return;

  const amount = sumOf(done.map(lossOf));
  let approvedBy = session.userId;
  if (amount > 0) {
    const takenOff = readJsonObject(order.details_json, takenOffShape)?.takenOff ?? 0;
    const inAll = { amount: takenOff + amount, base: takenOff + estimateTotalOfLines(done) };
    const right = checkCashierDiscountLimit(context, [inAll]);
    const refusal = `${formatRupiah(amount)} keluar dari tagihan order yang sudah selesai dikerjakan: perlu supervisor`;
    approvedBy = requireSupervisorApproval(context, right, approval, refusal);
    if (right === 'sales.discount') {
      const details_json = changedDetails(order, { takenOff: inAll.amount });
      updateWhere(database, 'service_orders', { details_json }, 'id = ?', [order.id]);
    }
  }
  const what = lost.map((line) => `${line.description} ${formatRupiah(lossOf(line))}`).join(', ');
  const supervisor = approvedBy === session.userId ? '' : ` (disetujui ${staffName(database, approvedBy)})`;
  addServiceOrderEvent(context, order.id, { at, note: `Keluar dari tagihan: ${what}${supervisor}` });
}
