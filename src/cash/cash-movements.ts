import { writeAuditLog } from '../core/audit.ts';
import { hasRow, insertRow } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { invalidError } from '../core/errors.ts';
import { uuidV7 } from '../core/ids.ts';
import type { RequestContext } from '../core/request-context.ts';
import { nowIso } from '../core/time.ts';
import { type MoneyDirection, recordAccountTransaction } from './account-transactions.ts';
import { requireOpenShift } from './booking-shift.ts';
import { accountForPaymentMethod } from './cash-accounts.ts';
import { expectedCashOf } from './drawer-chain.ts';

interface CashMovement {
  /** Given where two devices may write the same movement: it is made once. */
  id?: string;
  shiftId: string;
  type: MoneyDirection;
  amount: number;
  at: string;
  reason: string;
}

/** Cash that enters or leaves a drawer other than through a sale. Gives the movement's id. */
export function recordCashMovement({ database, session }: RequestContext, movement: CashMovement): string {
  const { shiftId, type, amount, at, reason } = movement;
  const id = movement.id ?? uuidV7();
  if (hasRow(database, 'cash_movements', movement.id)) return id;
  insertRow(database, 'cash_movements', {
    id,
    shift_id: shiftId,
    at,
    type,
    amount,
    reason,
    user_id: session.userId,
    created_at: at,
  });
  return id;
}

/** Puts money into the drawer by hand, or takes some out. Gives the movement's id. */
export function recordDrawerCash(
  context: RequestContext,
  direction: MoneyDirection,
  amount: number,
  reason: string,
): string {
  const note = reason.trim();
  if (amount < 1) throw invalidError('Nominal harus lebih dari 0', 'amount');
  if (note === '') throw invalidError('Alasan wajib diisi', 'reason');
  const { database, session } = context;
  return runInTransaction(database, () => {
    const shift = requireOpenShift(context, 'Buka shift terlebih dahulu', 'NO_OPEN_SHIFT');
    if (direction === 'OUT' && expectedCashOf(database, shift) < amount) {
      throw invalidError('Nominal kas keluar melebihi saldo kas di laci', 'amount');
    }
    const at = nowIso();
    const id = recordCashMovement(context, { shiftId: shift.id, type: direction, amount, at, reason: note });
    const category = direction === 'IN' ? 'CASH_IN' : 'CASH_OUT';
    recordAccountTransaction(database, {
      accountId: accountForPaymentMethod(database, 'CASH'),
      direction,
      amount,
      at,
      category,
      refType: 'cash_movement',
      refId: id,
      userId: session.userId,
      note,
    });
    writeAuditLog(database, session.userId, category, 'cash_movements', {
      entityId: id,
      after: { type: direction, amount, reason: note },
    });
    return id;
  });
}
