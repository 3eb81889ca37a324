import { writeAuditLog } from '../core/audit.ts';
import { hasRow, insertRow, updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { invalidError } from '../core/errors.ts';
import { stableTextId, uuidV7 } from '../core/ids.ts';
import type { RequestContext } from '../core/request-context.ts';
import { nowIso } from '../core/time.ts';
import { recallReadyWork } from '../service_orders/done-work.ts';
import { allAnswers } from '../service_orders/line-approvals.ts';
import { addServiceOrderEvent, requireLine, serviceOrderLines } from '../service_orders/order-records.ts';
import { isShared, leaveToBoth } from '../service_orders/take-on-work.ts';
import { staffNames } from '../staff/staff-names.ts';
import { requireUserExists } from '../staff/user-exists.ts';
import { requireWorkshopOrder } from './workshop-order.ts';

/** Gives half of a line to a second mechanic, so that both earn their commission. The customer's word holds for both. */
export function splitLine(
  context: RequestContext,
  orderId: string,
  lineId: string,
  secondMechanicId: string | null,
): void {
  const { database, session } = context;
  runInTransaction(database, () => {
    const order = requireWorkshopOrder(context, orderId);
    if (order.sale_id !== null || order.prepaid_sale_id !== null) {
      throw invalidError('Order yang sudah dibayar tidak bisa diubah mekaniknya');
    }
    recallReadyWork(database, order);
    const line = requireLine(serviceOrderLines(database, orderId), lineId);
    const half = Math.floor(line.qty_milli / 2);
    if (half < 1) throw invalidError('Baris ini tidak bisa dibagi lagi');
    requireUserExists(database, secondMechanicId);

    const now = nowIso();
    const stamps = { created_at: now, updated_at: now };
    // Two phones may split the same line: it still is one piece of work, in two halves. Customers see one (`wholeWork`).
    const newLineId = stableTextId(`line-half|${lineId}|${line.updated_at}`);
    if (hasRow(database, 'service_order_lines', newLineId)) {
      // The other half came first, and this one is on its way.
      throw invalidError('Baris ini sudah dibagi di HP lain. Tunggu sinkronisasi selesai.');
    }
    const left = line.qty_milli - half;
    // Of finished work, each half is finished.
    const done = line.done_milli && Math.min(line.done_milli, line.qty_milli);
    const doneOfFirst = done && Math.min(done, left);
    const firstHalf = { qty_milli: left, done_milli: doneOfFirst };
    updateWhere(database, 'service_order_lines', firstHalf, 'id = ?', [lineId]);
    const secondHalf = {
      id: newLineId,
      qty_milli: half,
      done_milli: done && done - Number(doneOfFirst),
      staff_user_id: secondMechanicId,
      no_mechanic: secondMechanicId === null ? 1 : 0,
      ...stamps,
    };
    insertRow(database, 'service_order_lines', { ...line, ...secondHalf });
    if (isShared(database, order)) leaveToBoth(database, order);
    for (const answer of allAnswers(database, [orderId]).filter(({ line_id }) => line_id === lineId)) {
      const copy = { id: uuidV7(), line_id: newLineId, reason: 'Dibagi dua mekanik', ...stamps };
      insertRow(database, 'service_order_approvals', { ...answer, ...copy });
    }

    const names = staffNames(database);
    const nameOf = (id: string | null) => (id === null ? 'belum ditentukan' : (names.get(id) ?? '-'));
    const mechanics = `${nameOf(line.staff_user_id)} & ${nameOf(secondMechanicId)}`;
    addServiceOrderEvent(context, orderId, {
      at: now,
      note: `Dibagi dua mekanik: ${line.description} (${mechanics})`,
    });
    writeAuditLog(database, session.userId, 'SPLIT_LINE', 'service_orders', {
      entityId: orderId,
      after: { lineId, newLineId, staffUserId: secondMechanicId },
    });
  });
}
