import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { cashBookingShift } from './booking-shift.ts';
import { openDrawerOf } from './shifts.ts';

/**
 * Money for a debt names no drawer: a drawer finds it by its account, its time and who took it. So this comes before that
 * time, and opens today's drawer if it must. False where no drawer will find the money, as when the owner takes it while
 * only a cashier has a shift.
 */
export function drawerFindsDebtPayment(context: RequestContext, account: Row<'cash_accounts'>): boolean {
  if (account.type !== 'CASH_DRAWER') return true;
  return (cashBookingShift(context) ?? openDrawerOf(context.database, account.location_id ?? '')) !== null;
}
