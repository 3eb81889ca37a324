import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { nowIso } from '../core/time.ts';
import { cashBookingShift } from './booking-shift.ts';
import { timeInDrawer } from './drawer-time.ts';
import { timeAfterClosings } from './owners-cash.ts';
import { openDrawerOf } from './shifts.ts';

/**
 * When the money for a debt is paid into an account. Where that is a drawer's, the payment names no drawer: a drawer finds
 * it by its account, its time and who took it, so today's is opened first if it must. Where no drawer `findsIt`, as when the
 * owner takes it while only a cashier has a shift, it is still to be booked on one.
 */
export function timeOfDebtPayment(
  context: RequestContext,
  account: Row<'cash_accounts'>,
): { at: string; findsIt: boolean } {
  const { database } = context;
  if (account.type !== 'CASH_DRAWER') return { at: nowIso(), findsIt: true };
  const drawer = cashBookingShift(context) ?? openDrawerOf(database, account.location_id ?? '');
  return drawer
    ? { at: timeInDrawer(database, drawer.id), findsIt: true }
    : { at: timeAfterClosings(database, account.location_id ?? ''), findsIt: false };
}
