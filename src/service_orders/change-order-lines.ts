import * as v from 'valibot';
import type { SupervisorApproval } from '../core/approval.ts';
import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { insertRow, updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { invalidError } from '../core/errors.ts';
import { groupThousands } from '../core/formats.ts';
import { uuidV7 } from '../core/ids.ts';
import { readJson } from '../core/json.ts';
import { currentLocationId } from '../core/location.ts';
import { isInEstimate } from '../core/order-statuses.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { RowChange } from '../core/schema/contract.ts';
import { nowIso } from '../core/time.ts';
import { estimateTotalOfLines, lineTotal } from './bill/line-totals.ts';
import { serviceOrderPaymentState } from './bill/read-payment-state.ts';
import { recallReadyWork, wasReadyWith } from './done-work.ts';
import { allAnswers, isApprovableLine, latestApprovalsByLine, withdrawApprovals } from './line-approvals.ts';
import { requireNotInTransfer, requireOpenOrder } from './order-guards.ts';
import {
  changedOrderLine,
  type LineTerms,
  normalizeOrderLines,
  type OrderLineEntry,
  type OrderLineInput,
} from './order-line-input.ts';
import {
  addServiceOrderEvent,
  getServiceOrderRow,
  type OrderLine,
  requireLine,
  type ServiceOrder,
  serviceOrderLines,
} from './order-records.ts';
import { requireNoItems } from './other-trades/item-orders.ts';
import { settleTripFees } from './other-trades/trip-fees.ts';
import { isShared, leaveToBoth, mechanicOf } from './take-on-work.ts';
import { answerForTakenOff } from './taken-off.ts';
import { changedDetails, workshopDetails } from './workshop-details.ts';

interface NewLine {
  /** Given where two devices may add the same line: it is there once. */
  id?: string;
}

/**
 * What one person changes on an order. Nobody sends the whole list of lines: what a colleague has added meanwhile would
 * go with it.
 */
export interface OrderLineChanges {
  add?: readonly (OrderLineInput & NewLine)[];
  /** Only what is named changes. */
  change?: readonly ({ id: string } & Partial<OrderLineInput>)[];
  remove?: readonly string[];
}

interface ChangeTerms extends Pick<LineTerms, 'trusted'> {
  /** The customer stays with what they had agreed to before, which takes nothing off the bill. */
  asAgreed?: boolean;
}

/** Gives the ids of the new lines, in their order. */
export function changeOrderLines(
  context: RequestContext,
  orderId: string,
  { add = [], change = [], remove = [] }: OrderLineChanges,
  approval: SupervisorApproval | null = null,
  { trusted = false, asAgreed = false }: ChangeTerms = {},
): string[] {
  const { database } = context;
  return runInTransaction(database, () => {
    const order = getServiceOrderRow(database, orderId);
    requireNotInTransfer(context, order);
    requireNoItems(database, orderId);
    requireOpenOrder(order);
    const now = nowIso();
    recallReadyWork(database, order);
    const before = serviceOrderLines(database, orderId);
    const answers = allAnswers(database, [orderId]);
    const decided = latestApprovalsByLine(answers);
    const terms = { locationId: order.location_id ?? currentLocationId(database), express: isExpress(order), trusted };
    const mechanicId = mechanicOf(database, order);
    const wanted = add.map((line) => ({ ...line, staffUserId: line.staffUserId ?? mechanicId }));
    const added = normalizeOrderLines(context, wanted, terms).map((line, index) => ({ ...line, id: add[index]?.id }));
    const left = new Map<string, number>();
    let isChanged = added.length > 0;
    for (const { id, ...to } of change) {
      const line = requireLine(before, id);
      const difference = differenceOf(line, changedOrderLine(context, line, to, terms));
      if (difference === null) continue;
      if (changesBill(difference)) {
        if (decided.get(id)?.decision === 'DECLINED') {
          throw invalidError(
            `"${line.description}" sudah diputuskan pelanggan — harga & jumlahnya tidak bisa diubah. Tambahkan sebagai item baru.`,
          );
        }
        withdrawApprovals(database, id, now);
        left.set(id, lineTotal({ ...line, ...difference }));
      }
      updateWhere(database, 'service_order_lines', difference, 'id = ?', [id]);
      isChanged = true;
    }
    for (const line of before.filter(({ id }) => remove.includes(id))) {
      if (!trusted && answers.some(({ line_id }) => line_id === line.id)) {
        throw invalidError(`"${line.description}" sudah diputuskan pelanggan dan tidak bisa dihapus.`);
      }
      withdrawApprovals(database, line.id, now);
      database.execute('DELETE FROM service_order_lines WHERE id = ?', [line.id]);
      left.set(line.id, 0);
      isChanged = true;
    }
    // What a caller puts in the place of finished work is on its bill, too.
    const isInstead = trusted && !asAgreed && before.some(wasReadyWith);
    const instead = isInstead ? estimateTotalOfLines(added) : null;
    answerForTakenOff(context, order, { lines: before, left, instead, approval, at: now });
    const fresh = isInstead ? added.map((line) => ({ ...line, done_milli: 0 })) : added;
    const ids = insertOrderLines(database, orderId, fresh, now, batchAfter(before, decided));
    if (isChanged) {
      noteChangedLines(context, getServiceOrderRow(database, orderId), before, { add, change, remove }, now);
    }
    return ids;
  });
}

/** Writes lines that `normalizeOrderLines` has checked, and gives their ids. */
export function insertOrderLines(
  database: AppDatabase,
  orderId: string,
  lines: readonly (OrderLineEntry & NewLine & { done_milli?: number })[],
  now: string,
  batchNo = 0,
): string[] {
  return lines.map(({ id = uuidV7(), ...line }) => {
    const stamps = { created_at: now, updated_at: now };
    insertRow(database, 'service_order_lines', { id, order_id: orderId, batch_no: batchNo, ...line, ...stamps });
    return id;
  });
}

/** What the customer has decided about is closed; whatever comes later is asked for anew, as one more batch. */
function batchAfter(lines: readonly OrderLine[], decided: ReadonlyMap<string, unknown>): number {
  const last = Math.max(0, ...lines.map(({ batch_no }) => batch_no));
  return lines.some(({ id, batch_no }) => batch_no === last && decided.has(id)) ? last + 1 : last;
}

/** The columns that differ, or null. The others are left to whoever changes them on another device. */
function differenceOf(line: OrderLine, entry: OrderLineEntry): Partial<OrderLineEntry> | null {
  const columns = Object.keys(entry) as (keyof OrderLineEntry)[];
  const different = columns.filter((column) => entry[column] !== line[column]);
  return different.length === 0 ? null : Object.fromEntries(different.map((column) => [column, entry[column]]));
}

const changesBill = (difference: Partial<OrderLineEntry>): boolean =>
  'variant_id' in difference || 'qty_milli' in difference || 'unit_price' in difference;

const isExpress = ({ details_json }: ServiceOrder): boolean =>
  readJson(details_json, v.object({ express: v.literal(true) })) !== null;

/** Brings the order in step with its lines. */
function noteChangedLines(
  context: RequestContext,
  order: ServiceOrder,
  before: readonly OrderLine[],
  changes: OrderLineChanges,
  now: string,
): void {
  const { database, session } = context;
  const lines = serviceOrderLines(database, order.id);
  const { estimateRev } = workshopDetails(order);
  const after: RowChange<'service_orders'> = {};
  if (estimateOf(order.kind, before) !== estimateOf(order.kind, lines)) {
    after.details_json = changedDetails(order, { estimateRev: estimateRev + 1 });
  }
  const total = estimateTotalOfLines(lines);
  if (isInEstimate(order.status) && total !== order.estimate_total) {
    after.estimate_total = total;
  }
  // An order goes along with its work, when all of that is given to somebody else, and is nobody's once two share it.
  const handedOver = changes.change?.find(({ staffUserId }) => staffUserId !== undefined);
  if (handedOver && isShared(database, order)) {
    leaveToBoth(database, order);
  } else if (handedOver && !lines.some(({ staff_user_id }) => staff_user_id === order.assignee_user_id)) {
    after.assignee_user_id = handedOver.staffUserId;
  }
  if (Object.keys(after).length > 0) {
    updateWhere(database, 'service_orders', after, 'id = ?', [order.id]);
  }
  addServiceOrderEvent(context, order.id, { at: now, note: 'Data order diperbarui' });
  writeAuditLog(database, session.userId, 'UPDATE', 'service_orders', {
    entityId: order.id,
    before: {
      lines: before.filter(({ id }) => changes.remove?.includes(id) || changes.change?.some((to) => to.id === id)),
    },
    after: { ...after, lines: changes },
  });
  settleTripFees(context, order.id, now);
  if (order.paid_full_at !== null) noteDifferenceAfterPayment(context, order.id, now);
}

/** What customers are asked to agree to. Who does the work is the workshop's own business. */
const estimateOf = (kind: string, lines: readonly OrderLine[]): string =>
  JSON.stringify(
    lines
      .filter((line) => isApprovableLine(kind, line))
      .map(({ id, variant_id, qty_milli, unit_price }) => [id, variant_id, qty_milli, unit_price]),
  );

/** The customer believes that everything is paid: whoever hands the order over must see that it no longer is. */
function noteDifferenceAfterPayment(context: RequestContext, orderId: string, now: string): void {
  const order = getServiceOrderRow(context.database, orderId);
  const { dueAmount, overpaidAmount } = serviceOrderPaymentState(context, order);
  if (dueAmount === 0 && overpaidAmount === 0) return;
  const what = order.kind === 'CARWASH' ? 'Layanan' : 'Berat / layanan';
  const difference =
    dueAmount > 0 ? `kurang bayar Rp ${groupThousands(dueAmount)}` : `lebih bayar Rp ${groupThousands(overpaidAmount)}`;
  addServiceOrderEvent(context, orderId, {
    at: now,
    note: `${what} berubah setelah lunas: ${difference} (diselesaikan saat diambil)`,
  });
}
