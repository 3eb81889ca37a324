import { writeAuditLog } from '../core/audit.ts';
import { hasRow, insertRow } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { invalidError } from '../core/errors.ts';
import { uuidV7 } from '../core/ids.ts';
import type { RequestContext } from '../core/request-context.ts';
import { isAutoDailyDrawer } from '../core/shift-kinds.ts';
import { type MoneyDirection, recordAccountTransaction } from './account-transactions.ts';
import { requireOpenShift } from './booking-shift.ts';
import { accountForPaymentMethod } from './cash-accounts.ts';
import { expectedCashOf } from './drawer-chain.ts';
import { timeInDrawer } from './drawer-time.ts';

export interface CashMovement {
  /** Given where two devices may write the same movement: it is made once. */
  id?: string;
  shiftId: string;
  type: MoneyDirection;
  amount: number;
  /** For money that had moved before somebody noted it; else it moves now. */
  at?: string;
  reason: string;
}

/** Cash that enters or leaves a drawer other than through a sale. Gives the movement's id. */
export function recordCashMovement({ database, session }: RequestContext, movement: CashMovement): string {
  const { shiftId, type, amount, reason } = movement;
  const id = movement.id ?? uuidV7();
  if (hasRow(database, 'cash_movements', movement.id)) return id;
  const now = timeInDrawer(database, shiftId);
  insertRow(database, 'cash_movements', {
    id,
    shift_id: shiftId,
    at: movement.at ?? now,
    type,
    amount,
    reason,
    user_id: session.userId,
    created_at: now,
  });
  return id;
}

interface DrawerCash extends Omit<CashMovement, 'at'> {
  accountId: string;
  category: string;
  refType: 'cash_movement' | 'cash_count';
  note: string;
}

/** Cash that comes to a drawer, or leaves it, without a document that says so: in the drawer and its account alike. */
export function bookDrawerCash(
  context: RequestContext,
  { accountId, category, refType, note, ...cash }: DrawerCash,
): string {
  const at = timeInDrawer(context.database, cash.shiftId);
  const id = recordCashMovement(context, { ...cash, at });
  recordAccountTransaction(context.database, {
    id,
    accountId,
    direction: cash.type,
    amount: cash.amount,
    at,
    category,
    refType,
    refId: id,
    userId: context.session.userId,
    note,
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
      // Who has the money in hand knows better than the books. A shift is counted only when it ends.
      const wayOn = isAutoDailyDrawer(shift)
        ? '. Hitung uang laci dulu, termasuk yang sudah diambil, lalu catat lagi.'
        : '';
      throw invalidError(`Nominal kas keluar melebihi saldo kas di laci${wayOn}`, 'amount');
    }
    const category = direction === 'IN' ? 'CASH_IN' : 'CASH_OUT';
    const accountId = accountForPaymentMethod(database, 'CASH');
    const cash = { shiftId: shift.id, type: direction, amount, reason: note };
    const id = bookDrawerCash(context, { ...cash, accountId, category, refType: 'cash_movement', note });
    writeAuditLog(database, session.userId, category, 'cash_movements', {
      entityId: id,
      after: { type: direction, amount, reason: note },
    });
    return id;
  });
}
