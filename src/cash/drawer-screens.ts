import { formatRupiah } from '../core/formats.ts';
import { currentLocationId } from '../core/location.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { staffName } from '../staff/staff-names.ts';
import { cashRecordingMode, countCardEnabled, dayStartHour } from './cash-settings.ts';
import { currentDrawerChain } from './drawer-checkpoints.ts';
import type { DrawerSummary, ShiftSummary } from './drawer-figures.ts';
import { nextDrawerOpening } from './drawer-opening.ts';
import { currentDrawerSummary, drawerOfToday, lastCountOf, recentDailyDrawers } from './drawer-summary.ts';
import { firstCashToConfirm } from './first-cash.ts';
import { listOpenShifts, type OpenShiftInfo } from './mode-change.ts';
import { type NonCashDeposit, nonCashDepositsToday } from './non-cash-deposits.ts';
import { drawerBeforeShift, suggestedOpeningCash } from './open-shift.ts';
import { movedSinceCount } from './owners-cash.ts';
import type { CashRecordingMode } from './recording-mode.ts';
import { summarizeShift } from './shift-summary.ts';
import { cashierShiftsAt, lastClosedShift, openShiftOfUser } from './shifts.ts';
import { staffCashAdvice } from './staff-cash-advice.ts';

/** The user's open shift, or the form that opens one, or neither where the store works without shifts. */
export type ShiftPage =
  | { kind: 'OPEN_SHIFT'; shift: Row<'shifts'>; summary: ShiftSummary; countAdvice?: string }
  | { kind: 'NO_OPEN_SHIFT'; suggestedOpeningCash: number | null; countAdvice?: string }
  | { kind: 'DAILY_DRAWER' };

export function loadShiftScreen(context: RequestContext): ShiftPage {
  const { database } = context;
  const shift = openShiftOfUser(context);
  if (shift) {
    const summary = summarizeShift(database, shift);
    return { kind: 'OPEN_SHIFT', shift, summary, countAdvice: colleaguesCash(context) };
  }
  if (cashRecordingMode(database) === 'NO_SHIFT') return { kind: 'DAILY_DRAWER' };
  return {
    kind: 'NO_OPEN_SHIFT',
    suggestedOpeningCash: suggestedOpeningCash(context),
    countAdvice: countAdvice(context),
  };
}

/** What somebody should know who counts the cash for a shift that begins. After a daily drawer, its cash is suggested. */
function countAdvice(context: RequestContext): string | undefined {
  const { database } = context;
  const locationId = currentLocationId(database);
  const ofOthers = colleaguesCash(context);
  const last = drawerBeforeShift(database) ? null : lastClosedShift(database, locationId);
  if (ofOthers || !last) return ofOthers;
  const moved = movedSinceCount(database, locationId, last.closedAt);
  if (moved === 0) return `Terakhir dihitung ${formatRupiah(last.countedCash)}`;
  const left = last.countedCash + moved;
  return left < 0 ? undefined : `Seharusnya ada ${formatRupiah(left)}`;
}

/** Whose cash lies in the drawer and isn't the user's to count. */
function colleaguesCash({ database, session }: RequestContext): string | undefined {
  const others = cashierShiftsAt(database, currentLocationId(database)).filter(
    ({ user_id }) => user_id !== session.userId,
  );
  // Who worked on two phones without a connection may have two.
  const names = [...new Set(others.map(({ user_id }) => staffName(database, user_id) ?? '-'))];
  const lines = names.map((name) => `${name} masih buka shift: uang di lacinya jangan ikut dihitung.`);
  return lines.join('\n') || undefined;
}

export interface DrawerToday {
  /** Null until today's first money. */
  current: DrawerSummary | null;
  /** What should be in the drawer, also before today's first money. */
  cashInDrawer: number;
  /** What the app takes to lie in a drawer that begins anew, to be confirmed once; null when there is nothing to ask. */
  firstCashToConfirm: number | null;
}

export function loadDrawerToday(context: RequestContext): DrawerToday {
  const { database } = context;
  const locationId = currentLocationId(database);
  const chain = currentDrawerChain(database, locationId);
  const { cash } = nextDrawerOpening(database, locationId, chain);
  return {
    current: currentDrawerSummary(database, chain),
    cashInDrawer: cash,
    firstCashToConfirm: firstCashToConfirm(context),
  };
}

export interface DailyDrawerPage extends DrawerToday {
  /** The days before today, newest first. */
  recent: DrawerSummary[];
  nonCashDeposits: NonCashDeposit[];
}

export function loadDailyDrawerScreen(context: RequestContext): DailyDrawerPage {
  const { database } = context;
  return {
    ...loadDrawerToday(context),
    recent: recentDailyDrawers(database, 14),
    nonCashDeposits: nonCashDepositsToday(database),
  };
}

export interface CashModePage {
  businessName: string;
  mode: CashRecordingMode;
  dayStartHour: number;
  countCard: boolean;
  staffAdvice: string | null;
  /** Only the owner sees and closes them. */
  openShifts: OpenShiftInfo[];
  /** The drawer that a change to shifts would close; null before today's first money. */
  drawerToday: { lastCountAt: string | null } | null;
}

export function loadCashModeScreen({ database, session }: RequestContext): CashModePage {
  const business = database.selectOne<{ name: string }>('SELECT name FROM business_profile LIMIT 1');
  const drawer = drawerOfToday(database);
  return {
    businessName: business?.name ?? '',
    mode: cashRecordingMode(database),
    dayStartHour: dayStartHour(database),
    countCard: countCardEnabled(database),
    staffAdvice: staffCashAdvice(database),
    openShifts: session.systemRole === 'OWNER' ? listOpenShifts(database) : [],
    drawerToday: drawer && { lastCountAt: lastCountOf(database, drawer.id) },
  };
}
