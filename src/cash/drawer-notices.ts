import { hasPermission } from '../core/access.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { formatDayMonthTime, localDateOf, weekdayNames, weekdayOf } from '../core/dates.ts';
import { currentLocationId } from '../core/location.ts';
import type { RequestContext } from '../core/request-context.ts';
import { nowIso } from '../core/time.ts';
import { staffName } from '../staff/staff-names.ts';
import { type OpeningDayKey, openingDays, parseOpeningHours, usualOpeningDay } from '../store/opening-hours.ts';
import { canBookCashNow } from './booking-shift.ts';
import { businessDateOf, minutesIntoBusinessDay, timeOfDayLabel } from './business-day.ts';
import {
  cashRecordingMode,
  cashSettings,
  countCardEnabled,
  currentBusinessDate,
  dayStartHour,
  readCashDeviceSettings,
  writeCashDeviceSettings,
} from './cash-settings.ts';
import { drawerOfToday, lastCountOf } from './drawer-summary.ts';
import { type CashRecordingMode, cashModeLabels } from './recording-mode.ts';
import { openShiftOfUser } from './shifts.ts';

/** What the home screen must know of the drawer. Adds no money up, so it can be read at every change. */
export interface DrawerNotices {
  mode: CashRecordingMode;
  /** Says who changed the mode, until somebody at this device has read it. */
  modeChange: string | null;
  /** Whether the shop should have closed by now and nobody has counted the drawer since. */
  isCountDue: boolean;
  /** Whether the user works with the outlet's daily drawer. */
  usesDailyDrawer: boolean;
}

export function loadDrawerNotices(context: RequestContext): DrawerNotices {
  const { database } = context;
  const mode = cashRecordingMode(database);
  const takesCash = mode === 'NO_SHIFT' && canBookCashNow(context);
  const keepsDrawer = hasPermission(context, 'shift.manage');
  return {
    mode,
    modeChange: cashModeChangeNotice(database),
    isCountDue: takesCash && keepsDrawer && countCardEnabled(database) && isUncountedAfterClosing(database),
    usesDailyDrawer:
      takesCash && !openShiftOfUser(context) && (keepsDrawer || hasPermission(context, 'sales.checkout')),
  };
}

function cashModeChangeNotice(database: AppDatabase): string | null {
  const { mode, changedAt, changedBy } = cashSettings(database);
  if (!mode || !changedAt || !changedBy || readCashDeviceSettings(database).seenChange === changedAt) return null;
  const weekday = weekdayNames[weekdayOf(localDateOf(changedAt))];
  return `${staffName(database, changedBy) ?? 'Pemilik'} mengganti cara mencatat uang laci menjadi ${cashModeLabels[mode]} (${weekday} ${formatDayMonthTime(changedAt)}).`;
}

export function markCashModeChangeSeen({ database }: RequestContext): void {
  const { changedAt } = cashSettings(database);
  if (changedAt) writeCashDeviceSettings(database, { seenChange: changedAt });
}

function isUncountedAfterClosing(database: AppDatabase): boolean {
  const drawer = drawerOfToday(database);
  const today = currentBusinessDate(database);
  if (!drawer || readCashDeviceSettings(database).skippedDay === today) return false;
  const startHour = dayStartHour(database);
  // Who closes as the drawer changes days does so at the end of the day, not before its first sale.
  const closing = minutesIntoBusinessDay(todayClosingTime(database), startHour) || 24 * 60;
  const isAfterClosing = (at: string) =>
    businessDateOf(at, startHour) === today && minutesIntoBusinessDay(timeOfDayLabel(at), startHour) >= closing;
  const countedAt = lastCountOf(database, drawer.id);
  return isAfterClosing(nowIso()) && !(countedAt && isAfterClosing(countedAt));
}

/** By the outlet's own hours, or else the store's. The usual time on a day off, and where nobody ever said. */
function todayClosingTime(database: AppDatabase): string {
  const stored = database.selectOne<{ hours: string | null }>(
    `SELECT coalesce((SELECT opening_hours_json FROM locations WHERE id = ?), opening_hours_json) AS hours
     FROM business_profile LIMIT 1`,
    [currentLocationId(database)],
  );
  const weekday = openingDays[weekdayOf(currentBusinessDate(database))] as OpeningDayKey;
  const day = parseOpeningHours(stored?.hours ?? null)?.[weekday];
  return day && !day.closed ? day.close : usualOpeningDay.close;
}

/** The reminder to count comes back the next business day. */
export function skipCloseStoreReminderToday({ database }: RequestContext): void {
  writeCashDeviceSettings(database, { skippedDay: currentBusinessDate(database) });
}
