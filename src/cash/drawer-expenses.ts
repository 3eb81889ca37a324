import type { AppDatabase } from '../core/database/database.ts';
import { invalidError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { cashBookingShift } from './booking-shift.ts';
import { ensureOutletDrawerAccount } from './cash-accounts.ts';
import { recordCashMovement } from './cash-movements.ts';
import { cashRecordingMode } from './cash-settings.ts';
import { expectedCashOf } from './drawer-chain.ts';
import { cashierShiftsAt, openDrawerOf } from './shifts.ts';

interface Expense {
  /** As for any cash movement. */
  id?: string;
  accountId: string;
  amount: number;
  at: string;
  reason: string;
  /** For who looks after all of the store's money: what the drawer can't have held came from somewhere else. */
  mayExceed: boolean;
}

/**
 * Money that leaves a drawer's account leaves its drawer too, or the next count would miss it. Comes after the entry
 * in the account. Gives the id of the shift or daily drawer that paid, and null when the money lay in none.
 */
export function bookExpenseOnDrawer(context: RequestContext, expense: Expense): string | null {
  const { id, accountId, amount, at, reason, mayExceed } = expense;
  const shift = drawerBehind(context, accountId);
  if (!shift) return null;
  if (expectedCashOf(context.database, shift) < amount) {
    if (mayExceed) return null;
    throw invalidError('Nominal melebihi uang tunai di laci', 'amount');
  }
  recordCashMovement(context, { id, shiftId: shift.id, type: 'OUT', amount, at, reason });
  return shift.id;
}

interface Income {
  /** As for any cash movement. */
  id?: string;
  accountId: string;
  amount: number;
  at: string;
  reason: string;
}

/** The same for money that comes to a drawer's account: it lies in that drawer now, if there is one. */
export function bookIncomeOnDrawer(context: RequestContext, { accountId, ...income }: Income): void {
  const shift = drawerBehind(context, accountId);
  if (shift) recordCashMovement(context, { shiftId: shift.id, type: 'IN', ...income });
}

/**
 * Where the cash of an account lies now. Who has no drawer, such as the warehouse, pays from that of the cashier on
 * duty; among several nobody can tell whose it was.
 */
function drawerBehind(context: RequestContext, accountId: string): Row<'shifts'> | null {
  const { database } = context;
  const locationId = outletOfDrawer(database, accountId);
  if (locationId === null) return null;
  const own = cashBookingShift(context);
  if (own?.location_id === locationId) return own;
  if (cashRecordingMode(database) === 'NO_SHIFT') return openDrawerOf(database, locationId);
  const [shift = null, ...others] = cashierShiftsAt(database, locationId);
  return others.length === 0 ? shift : null;
}

/** The outlet whose drawer an account stands for. */
function outletOfDrawer(database: AppDatabase, accountId: string): string | null {
  const outlet = database.selectOne<{ id: string }>(
    `SELECT l.id FROM cash_accounts a JOIN locations l ON l.id = a.location_id OR a.location_id IS NULL AND l.is_default = 1
     WHERE a.id = ? AND a.type = 'CASH_DRAWER'`,
    [accountId],
  );
  return outlet && ensureOutletDrawerAccount(database, outlet.id) === accountId ? outlet.id : null;
}
