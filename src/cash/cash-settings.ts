import * as v from 'valibot';
import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import type { DayKey } from '../core/dates.ts';
import { AppError, invalidError } from '../core/errors.ts';
import { openObject, orNull, orUndefined } from '../core/json.ts';
import type { RequestContext } from '../core/request-context.ts';
import { readSetting, writeSetting } from '../core/settings.ts';
import { isCashierShiftSql } from '../core/shift-kinds.ts';
import { hasStore } from '../core/sync-settings.ts';
import { nowIso } from '../core/time.ts';
import { businessDateOf } from './business-day.ts';
import { type CashRecordingMode, onlyOwnerChangesCash } from './recording-mode.ts';

/** The drawer changes days at midnight or in the morning. */
const dayStart = v.pipe(v.number(), v.integer(), v.minValue(0), v.maxValue(12));

/** How the whole store keeps its drawers; shared by all devices. */
const cashShape = openObject({
  mode: orNull(v.picklist(['SHIFT', 'NO_SHIFT'])),
  dayStartHour: v.fallback(dayStart, 4),
  countCard: v.fallback(v.boolean(), true),
  staffOfferAt: orNull(v.string()),
  changedAt: orNull(v.string()),
  changedBy: orNull(v.string()),
});

type CashSettings = v.InferOutput<typeof cashShape>;

export const cashSettings = (database: AppDatabase): CashSettings => readSetting(database, 'cash', cashShape);

export function writeCashSettings(database: AppDatabase, patch: Partial<CashSettings>): void {
  writeSetting(database, 'cash', { ...cashSettings(database), ...patch });
}

/** A store that never chose works as its records show. */
export function cashRecordingMode(database: AppDatabase): CashRecordingMode {
  const { mode } = cashSettings(database);
  if (mode) return mode;
  return database.selectOne(`SELECT 1 FROM shifts WHERE ${isCashierShiftSql} LIMIT 1`) ? 'SHIFT' : 'NO_SHIFT';
}

/**
 * Writes down how a store works that never chose, before its first shift or drawer would change the answer. A store
 * that is still being downloaded may have chosen on another device.
 */
export function persistDefaultCashMode(
  database: AppDatabase,
  userId: string | null = null,
  mode = cashRecordingMode(database),
): void {
  if (cashSettings(database).mode || !hasStore(database)) return;
  runInTransaction(database, () => {
    writeCashSettings(database, { mode, changedAt: nowIso() });
    writeAuditLog(database, userId, 'CASH_MODE_DEFAULT', 'settings', { entityId: 'cash', after: { mode } });
  });
}

/** The hour at which the drawer changes days. */
export const dayStartHour = (database: AppDatabase): number => cashSettings(database).dayStartHour;

export const currentBusinessDate = (database: AppDatabase): DayKey => businessDateOf(nowIso(), dayStartHour(database));

/** Whether the home screen asks at closing time to count the drawer. */
export const countCardEnabled = (database: AppDatabase): boolean => cashSettings(database).countCard;

/** Changes what is given and leaves the rest. */
export function saveCashDisplaySettings(
  { database, session }: RequestContext,
  { dayStartHour = null, countCard = null }: { dayStartHour?: number | null; countCard?: boolean | null },
): void {
  if (session.systemRole !== 'OWNER') throw new AppError('FORBIDDEN', onlyOwnerChangesCash);
  if (dayStartHour !== null && !v.is(dayStart, dayStartHour)) {
    throw invalidError('Jam ganti hari 00:00 sampai 12:00');
  }
  runInTransaction(database, () => {
    writeCashSettings(database, {
      ...(dayStartHour !== null && { dayStartHour }),
      ...(countCard !== null && { countCard }),
    });
    writeAuditLog(database, session.userId, 'UPDATE', 'settings', {
      entityId: 'cash',
      after: { dayStartHour, countCard },
    });
  });
}

/** What the cash screens of this device remember; other devices never see it. */
const cashDeviceShape = v.object({
  /** The last change of the recording mode that this device has told its users of. */
  seenChange: orUndefined(v.string()),
  /** True once somebody has answered what lay in the first drawer. */
  firstAsked: orUndefined(v.boolean()),
  /** The last cashier's shift after which somebody has answered that again. */
  firstAskedAfter: orUndefined(v.string()),
  /** The business day on which the reminder to count was put aside. */
  skippedDay: orUndefined(v.string()),
});

type CashDeviceSettings = v.InferOutput<typeof cashDeviceShape>;

export const readCashDeviceSettings = (database: AppDatabase): CashDeviceSettings =>
  readSetting(database, 'cash_device', cashDeviceShape);

export function writeCashDeviceSettings(database: AppDatabase, values: CashDeviceSettings): void {
  writeSetting(database, 'cash_device', { ...readCashDeviceSettings(database), ...values });
}
