import { hasPermission } from '../core/access.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { invalidError } from '../core/errors.ts';
import { currentLocationId } from '../core/location.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { staffName } from '../staff/staff-names.ts';
import { cashBookingShift } from './booking-shift.ts';
import { accountForPaymentMethod, ensureOutletDrawerAccount } from './cash-accounts.ts';
import { recordCashMovement } from './cash-movements.ts';
import { cashRecordingMode } from './cash-settings.ts';
import { expectedCashOf } from './drawer-chain.ts';
import { currentDrawerChain } from './drawer-checkpoints.ts';
import { nextDrawerOpening } from './drawer-opening.ts';
import { cashierShiftsAt, openDrawerOf, openShiftOfUser } from './shifts.ts';

interface AccountCash {
  /** As for any cash movement. */
  id?: string;
  accountId: string;
  /** Whose drawer it is, for who was asked; else the likeliest. */
  drawerId?: string | null;
  amount: number;
  at: string;
  reason: string;
}

/**
 * Money that leaves a drawer's account leaves its drawer too, or the next count would miss it. Comes after the entry
 * in the account. Gives the id of the shift or daily drawer that paid, and null when the money lay in none.
 *
 * Who looks after all of the store's money knows what is there: then it is the books that are wrong, until somebody
 * counts.
 */
export function bookExpenseOnDrawer(context: RequestContext, expense: AccountCash): string | null {
  const { database } = context;
  const { accountId, drawerId, ...booking } = expense;
  const locationId = outletOfDrawer(database, accountId);
  if (locationId === null) return null;
  const shift = drawerInUse(context, locationId, drawerId);
  const cash = shift ? expectedCashOf(database, shift) : 0;
  if (cash < booking.amount && !hasPermission(context, 'finance.manage')) {
    throw invalidError('Nominal melebihi uang tunai di laci', 'amount');
  }
  if (!shift) return null;
  recordCashMovement(context, { shiftId: shift.id, type: 'OUT', ...booking });
  return shift.id;
}

/** The same for money that comes to a drawer's account: it lies in that drawer now, if there is one. */
export function bookIncomeOnDrawer(context: RequestContext, { accountId, drawerId, ...booking }: AccountCash): void {
  const locationId = outletOfDrawer(context.database, accountId);
  const shift = locationId && drawerInUse(context, locationId, drawerId);
  if (shift) recordCashMovement(context, { shiftId: shift.id, type: 'IN', ...booking });
}

/** A drawer in which the cash of an account may lie. */
export interface DrawerInUse {
  /** Null for the outlet's own, which nobody needs to name. */
  id: string | null;
  /** The cashier who answers for it. */
  name: string | null;
  cash: number;
}

/**
 * The drawers behind an account, by default the one that takes cash here; the likeliest first. There are several only for
 * who has none while several cashiers are on duty: they have to say whose it is.
 */
export function loadDrawersInUse(context: RequestContext, accountId: string | null): DrawerInUse[] {
  const { database } = context;
  const locationId = outletOfDrawer(database, accountId ?? accountForPaymentMethod(database, 'CASH'));
  if (locationId === null) return [];
  const cashiers = cashierDrawers(context, locationId).map(({ shift, cash }) => ({
    id: shift.id,
    name: staffName(database, shift.user_id),
    cash,
  }));
  if (cashiers.length > 0 || cashRecordingMode(database) === 'SHIFT') return cashiers;
  const { cash } = nextDrawerOpening(database, locationId, currentDrawerChain(database, locationId));
  return [{ id: null, name: null, cash }];
}

/** Where an outlet's cash is taken from and put now. */
function drawerInUse(context: RequestContext, locationId: string, drawerId?: string | null): Row<'shifts'> | null {
  const { database } = context;
  const cashiers = cashierDrawers(context, locationId);
  const cashier = cashiers.find(({ shift }) => shift.id === drawerId) ?? cashiers[0];
  if (cashier) return cashier.shift;
  if (cashRecordingMode(database) === 'SHIFT') return null;
  const today = locationId === currentLocationId(database) ? cashBookingShift(context) : null;
  return today ?? openDrawerOf(database, locationId);
}

/** The user's own, or else those of the cashiers on duty. Most money is likely to be taken where most is. */
function cashierDrawers(context: RequestContext, locationId: string): { shift: Row<'shifts'>; cash: number }[] {
  const { database } = context;
  const own = openShiftOfUser(context);
  const isOwn = own?.location_id === locationId;
  if (!isOwn && cashRecordingMode(database) === 'NO_SHIFT') return [];
  return (isOwn ? [own] : cashierShiftsAt(database, locationId))
    .map((shift) => ({ shift, cash: expectedCashOf(database, shift) }))
    .sort((a, b) => b.cash - a.cash);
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
