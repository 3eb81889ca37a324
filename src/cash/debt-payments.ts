import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { nowIso } from '../core/time.ts';
import { cashBookingShift } from './booking-shift.ts';
import { timeInDrawer } from './drawer-time.ts';
import { openDrawerOf } from './shifts.ts';

/**
 * When the money for a debt is paid into an account. Where that is a drawer's, the payment names no drawer: a drawer finds
 * it by its account, its time and who took it, so today's is opened first if it must. Null where no drawer will find the
 * money, as when the owner takes it while only a cashier has a shift.
 */
export function timeOfDebtPayment(context: RequestContext, account: Row<'cash_accounts'>): string | null {
  const { database } = context;
  if (account.type !== 'CASH_DRAWER') return nowIso();
  const drawer = cashBookingShift(context) ?? openDrawerOf(database, account.location_id ?? '');
  return drawer && timeInDrawer(database, drawer.id);
}
