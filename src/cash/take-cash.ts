import type { RequestContext } from '../core/request-context.ts';
import { canBookCashNow, requireNotOwnerDevice } from './booking-shift.ts';
import { cashRecordingMode } from './cash-settings.ts';

/** Whether the signed-in user can take or pay out cash; false while a shift must be opened first. */
export function canTakeCash(context: RequestContext): boolean {
  if (canBookCashNow(context)) return true;
  if (cashRecordingMode(context.database) === 'NO_SHIFT') requireNotOwnerDevice(context.database);
  return false;
}
