import * as v from 'valibot';
import { requireSupervisorApproval, type SupervisorApproval } from '../core/approval.ts';
import { updateWhere } from '../core/database/rows.ts';
import { formatRupiah } from '../core/formats.ts';
import { readJsonObject, wholeNumber } from '../core/json.ts';
import type { RequestContext } from '../core/request-context.ts';
import { sumOf } from '../core/sum-of.ts';
import { checkCashierDiscountLimit } from '../pos/discount-limit.ts';
import { staffName } from '../staff/staff-names.ts';
import { lineTotal } from './bill/line-totals.ts';
import { isOnItsWay, wasReadyWith } from './done-work.ts';
import { agreedLines, allAnswers, latestApprovalsByLine } from './line-approvals.ts';
import { addServiceOrderEvent, type OrderLine, type ServiceOrder } from './order-records.ts';
import { changedDetails } from './workshop-details.ts';

/** What has left the bill by then without a supervisor's word: many small steps are a large one. */
const takenOffShape = v.object({ takenOff: v.fallback(wholeNumber, 0) });

interface TakenOff {
  /** The lines as they were. */
  lines: readonly OrderLine[];
  /** What those that changed come to now, by their ids. */
  left: ReadonlyMap<string, number>;
  /** What came in the place of others: they haven't left the bill for nothing, and all of it is weighed together. */
  instead?: number | null;
  approval: SupervisorApproval | null;
  at: string;
}

/**
 * The history names what was agreed to or done and isn't billed any more. Once the order was ready, that is a discount by
 * another name, and takes whoever may give one of that size. What nobody had agreed to, such as 10 bottles in place of 2,
 * takes nothing off when it is put right, and hides nothing; neither does a part that never came. Where nobody was asked, all
 * counts with which the order was ready.
 */
export function answerForTakenOff(
  context: RequestContext,
  order: ServiceOrder,
  { lines, left, instead = null, approval, at }: TakenOff,
): void {
  const { database, session } = context;
  const answers = allAnswers(database, [order.id]);
  const latest = latestApprovalsByLine(answers);
  const agreed = agreedLines(answers);
  const wanted = lines.filter(({ id }) => latest.get(id)?.decision !== 'DECLINED');
  const neverCame = (line: OrderLine) => agreed.has(line.id) && isOnItsWay(line) && !line.done_milli;
  const done = wanted.filter((line) => wasReadyWith(line) && !neverCame(line));
  const agreedPart = (line: OrderLine, total: number): number => {
    const { unit_price = null, qty_milli = null } = agreed.get(line.id) ?? {};
    if (instead !== null || unit_price === null || qty_milli === null) return total;
    return Math.min(total, lineTotal({ unit_price, qty_milli }));
  };
  const worthOf = (line: OrderLine): number => agreedPart(line, lineTotal(line));
  const lossOf = (line: OrderLine): number => worthOf(line) - agreedPart(line, left.get(line.id) ?? lineTotal(line));
  const lost = wanted.filter((line) => lossOf(line) > 0 && (done.includes(line) || agreed.has(line.id)));

  const amount = sumOf(done.map(lossOf)) - (instead ?? 0);
  const before = readJsonObject(order.details_json, takenOffShape)?.takenOff ?? 0;
  // A price that was mistyped and put right has taken nothing off.
  let takenOff = Math.max(0, before + amount);
  let approvedBy = session.userId;
  if (amount > 0) {
    const right = checkCashierDiscountLimit(context, [{ amount: takenOff, base: before + sumOf(done.map(worthOf)) }]);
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
