import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { formatDayMonthTime, localDateOf } from '../core/dates.ts';
import { AppError, invalidError } from '../core/errors.ts';
import { formatRupiah } from '../core/formats.ts';
import { currentLocationId } from '../core/location.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { isCashierShiftSql } from '../core/shift-kinds.ts';
import { namesText } from '../core/texts.ts';
import { nowIso } from '../core/time.ts';
import { timeOfDayLabel } from './business-day.ts';
import { cashRecordingMode, writeCashDeviceSettings, writeCashSettings } from './cash-settings.ts';
import { closeDailyDrawers } from './daily-drawer.ts';
import { expectedCashOf } from './drawer-chain.ts';
import { autoCashSwitches } from './other-trades/auto-cash.ts';
import { type CashRecordingMode, isCashRecordingMode, onlyOwnerChangesCash } from './recording-mode.ts';
import { openDrawerOf } from './shifts.ts';

/** A cashier's shift that has not been closed yet. */
export interface OpenShiftInfo {
  shiftId: string;
  userName: string;
  openedAt: string;
  expectedCash: number;
}

/** The cashiers' open shifts of all outlets, oldest first. */
export const listOpenShifts = (database: AppDatabase): OpenShiftInfo[] =>
  database
    .selectAll<Row<'shifts'> & { userName: string | null }>(
      `SELECT s.*, u.name AS userName FROM shifts s LEFT JOIN users u ON u.id = s.user_id
       WHERE s.status = 'OPEN' AND ${isCashierShiftSql} ORDER BY s.opened_at, s.id`,
    )
    .map((shift) => ({
      shiftId: shift.id,
      userName: shift.userName ?? '-',
      openedAt: shift.opened_at,
      expectedCash: expectedCashOf(database, shift),
    }));

/** Whether the store can change to a mode, and what the owner should know before. */
export type CashModeSwitchCheck =
  | { result: 'FORBIDDEN'; message: string }
  | { result: 'SAME' }
  | { result: 'BLOCKED'; message: string; blockers: OpenShiftInfo[] }
  | {
      result: 'OK';
      /** The daily drawer that the change will close. */
      closeDayId: string | null;
      /** What a cashier can begin the first shift with. */
      suggestedOpening: number | null;
    };

export function checkCashModeSwitch(
  { database, session }: RequestContext,
  target: CashRecordingMode,
): CashModeSwitchCheck {
  if (session.systemRole !== 'OWNER') return { result: 'FORBIDDEN', message: onlyOwnerChangesCash };
  if (cashRecordingMode(database) === target) return { result: 'SAME' };
  if (target === 'NO_SHIFT') {
    const blockers = listOpenShifts(database);
    return blockers.length > 0
      ? { result: 'BLOCKED', message: blockedMessage(blockers), blockers }
      : { result: 'OK', closeDayId: null, suggestedOpening: null };
  }
  const drawer = openDrawerOf(database, currentLocationId(database));
  return {
    result: 'OK',
    closeDayId: drawer?.id ?? null,
    suggestedOpening: drawer ? expectedCashOf(database, drawer) : 0,
  };
}

/** Changes how the whole store keeps its drawers. */
export function changeCashMode(context: RequestContext, target: CashRecordingMode): CashModeSwitchCheck {
  if (!isCashRecordingMode(target)) throw invalidError('Cara mencatat uang tidak dikenal');
  const check = checkCashModeSwitch(context, target);
  if (check.result === 'SAME') return check;
  if (check.result === 'FORBIDDEN') throw new AppError('FORBIDDEN', check.message);
  if (check.result === 'BLOCKED') throw new AppError('CASH_MODE_BLOCKED', check.message);
  const { database, session } = context;
  const before = cashRecordingMode(database);
  runInTransaction(database, () => {
    const setAutoCash = autoCashSwitches[database.contract.app];
    if (setAutoCash) setAutoCash(context, target === 'NO_SHIFT');
    else {
      if (target === 'SHIFT') closeDailyDrawers(context, null);
      const now = nowIso();
      writeCashSettings(database, { mode: target, changedAt: now, changedBy: session.userId });
      // Who changed it here need not be told here.
      writeCashDeviceSettings(database, { seenChange: now });
    }
    writeAuditLog(database, session.userId, 'CASH_MODE_CHANGE', 'settings', {
      entityId: 'cash',
      before: { mode: before },
      after: { mode: target, reason: 'manual' },
    });
  });
  return check;
}

function blockedMessage(blockers: readonly OpenShiftInfo[]): string {
  const shifts = blockers.map(
    ({ userName, openedAt, expectedCash }) =>
      `${userName} sejak ${sinceText(openedAt)}, uang seharusnya ${formatRupiah(expectedCash)}`,
  );
  const names = [...new Set(blockers.map(({ userName }) => userName))];
  return `Belum bisa ganti ke Tanpa shift. Masih ada shift terbuka: ${shifts.join('; ')}. Minta ${namesText(names)} menutup shift, atau tutup di sini sambil menghitung uangnya.`;
}

/** "08:05" for today, "3 Mar 21:10" for an earlier day. */
const sinceText = (openedAt: string): string =>
  localDateOf(openedAt) === localDateOf(nowIso()) ? timeOfDayLabel(openedAt) : formatDayMonthTime(openedAt);
