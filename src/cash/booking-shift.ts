import type { AppDatabase } from '../core/database/database.ts';
import { AppError } from '../core/errors.ts';
import { currentLocationId } from '../core/location.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { loadSyncSettings, syncEnabled } from '../core/sync-settings.ts';
import { cashRecordingMode } from './cash-settings.ts';
import { closeDailyDrawers, ensureDailyDrawer } from './daily-drawer.ts';
import { openDrawerOf, openShiftOfUser } from './shifts.ts';

/**
 * The shift or daily drawer on which the money of this moment is booked; opens today's drawer when it must. A
 * cashier's own shift always goes first. Callers that need another refusal say it in their own words.
 */
export function requireOpenShift(
  context: RequestContext,
  message = 'Buka shift terlebih dahulu sebelum melakukan transaksi',
  code = 'SHIFT_REQUIRED',
): Row<'shifts'> {
  const { database } = context;
  const shift = openShiftOfUser(context);
  if (cashRecordingMode(database) === 'SHIFT') {
    if (!shift) throw new AppError(code, message);
    // The mode may have been changed on another device while this one still had its daily drawer open.
    closeDailyDrawers(context, currentLocationId(database));
    return shift;
  }
  if (shift) return shift;
  requireNotOwnerDevice(database);
  return ensureDailyDrawer(context);
}

/** The drawer that is in use now, for screens and for bookings without cash. Opens nothing. */
export function currentCashShift(context: RequestContext): Row<'shifts'> | null {
  const shift = openShiftOfUser(context);
  if (shift || cashRecordingMode(context.database) === 'SHIFT') return shift;
  return openDrawerOf(context.database, currentLocationId(context.database));
}

/** Whether money can be taken without anybody opening a shift first. */
export function canBookCashNow(context: RequestContext): boolean {
  if (openShiftOfUser(context)) return true;
  return cashRecordingMode(context.database) === 'NO_SHIFT' && !isOwnerDevice(context.database);
}

/** Asked before cash changes hands: false while the user must open a shift first. Where no shift helps, it says why. */
export function canTakeCash(context: RequestContext): boolean {
  if (canBookCashNow(context)) return true;
  if (cashRecordingMode(context.database) === 'NO_SHIFT') requireNotOwnerDevice(context.database);
  return false;
}

/** Where cash that leaves or enters the drawer is booked, or null when nobody has one to book on. */
export const cashBookingShift = (context: RequestContext): Row<'shifts'> | null =>
  canBookCashNow(context) ? requireOpenShift(context) : null;

/** An owner's device that only watches the store must not open drawers of its own. */
export function requireNotOwnerDevice(database: AppDatabase): void {
  if (isOwnerDevice(database)) {
    throw new AppError(
      'OWNER_DEVICE',
      'Perangkat ini diatur sebagai perangkat owner (pemantauan). Transaksi kasir dilakukan di perangkat kasir.',
    );
  }
}

function isOwnerDevice(database: AppDatabase): boolean {
  const sync = loadSyncSettings(database);
  return syncEnabled(sync) && sync.role === 'OWNER';
}
