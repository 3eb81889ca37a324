import { hasPermission } from '../core/access.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { findRow } from '../core/database/rows.ts';
import { formatRupiah } from '../core/formats.ts';
import { groupBy } from '../core/group-by.ts';
import { currentLocationId } from '../core/location.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { sumOf } from '../core/sum-of.ts';
import { compareText, namesText } from '../core/texts.ts';
import { staffName } from '../staff/staff-names.ts';
import { cashRecordingMode, countCardEnabled, dayStartHour } from './cash-settings.ts';
import { expectedCashOf } from './drawer-chain.ts';
import { currentDrawerChain } from './drawer-checkpoints.ts';
import type { DrawerSummary, ShiftSummary } from './drawer-figures.ts';
import { nextDrawerOpening } from './drawer-opening.ts';
import { currentDrawerSummary, drawerOfToday, lastCountOf, recentDailyDrawers } from './drawer-summary.ts';
import { firstCashToConfirm } from './first-cash.ts';
import { cashLeftBy, shiftsThatLeftCash, takenBeside } from './left-cash.ts';
import { listOpenShifts, type OpenShiftInfo } from './mode-change.ts';
import { type NonCashDeposit, nonCashDepositsToday } from './non-cash-deposits.ts';
import { cashLeftInDrawer, suggestedOpeningCash } from './open-shift.ts';
import type { CashRecordingMode } from './recording-mode.ts';
import { summarizeShift } from './shift-summary.ts';
import { cashierShiftsAt, openShiftOfUser } from './shifts.ts';
import { staffCashAdvice } from './staff-cash-advice.ts';
import { waitingVoids } from './waiting-voids.ts';

/** The user's open shift, or the form that opens one, or neither where the store works without shifts. */
export type ShiftPage =
  | { kind: 'OPEN_SHIFT'; shift: Row<'shifts'>; summary: ShiftSummary; countAdvice?: string }
  | { kind: 'NO_OPEN_SHIFT'; suggestedOpeningCash: number | null; countAdvice?: string; colleagues?: ColleaguesCash[] }
  | { kind: 'DAILY_DRAWER' };

/** What a cashier who has a shift open answers for. */
export interface ColleaguesCash {
  name: string;
  cash: number;
  /** Of that, what the shift has begun with. */
  float: number;
}

export function loadShiftScreen(context: RequestContext): ShiftPage {
  const { database } = context;
  const shift = openShiftOfUser(context);
  if (shift) {
    const summary = summarizeShift(database, shift);
    return { kind: 'OPEN_SHIFT', shift, summary, countAdvice: adviceAtClose(context, shift) };
  }
  if (cashRecordingMode(database) === 'NO_SHIFT') return { kind: 'DAILY_DRAWER' };
  const colleagues = cashInOpenShifts(database, currentLocationId(database), context.session.userId);
  const countAdvice = adviceBefore(context, colleagues);
  return {
    kind: 'NO_OPEN_SHIFT',
    // What a daily drawer has left may be in a colleague's shift by now.
    suggestedOpeningCash: countAdvice ? null : suggestedOpeningCash(context),
    countAdvice,
    ...(colleagues.length > 0 && { colleagues }),
  };
}

/** What somebody should know who counts the cash for a shift that begins. After a daily drawer, its cash is suggested. */
function adviceBefore({ database }: RequestContext, colleagues: readonly ColleaguesCash[]): string | undefined {
  const left = cashLeftInDrawer(database);
  if (!left) return colleagues.map(stillOpen).join('\n') || undefined;
  const { counted, moved } = left;
  if (moved === 0) return `Terakhir dihitung ${formatRupiah(counted)}`;
  return counted + moved < 0 ? undefined : `Seharusnya ada ${formatRupiah(counted + moved)}`;
}

/** The same for who ends a shift, and what can't be done afterwards. */
function adviceAtClose(context: RequestContext, shift: Row<'shifts'>): string | undefined {
  const { database } = context;
  // Who may void sales needn't ask for it.
  const voids = hasPermission(context, 'sales.void') ? [] : waitingVoids(database, shift.id);
  const lines = [
    voids.length > 0 && `Pembatalan ${namesText(voids)} belum disetujui pemilik. Minta sebelum tutup shift.`,
    colleaguesCash(database, shift),
  ];
  return lines.filter(Boolean).join('\n') || undefined;
}

/** What lies in the drawer beside the cash of a shift, and isn't to be counted with it. */
const colleaguesCash = (database: AppDatabase, shift: Row<'shifts'>): string | undefined =>
  [...cashInOpenShifts(database, shift.location_id, shift.user_id).map(stillOpen), cashOfClosedShifts(database, shift)]
    .filter(Boolean)
    .join('\n') || undefined;

/** Whose cash lies in an outlet's drawer beside that of a cashier. */
function cashInOpenShifts(database: AppDatabase, locationId: string, cashierId: string): ColleaguesCash[] {
  const shifts = cashierShiftsAt(database, locationId)
    .filter(({ user_id }) => user_id !== cashierId)
    .sort((a, b) => compareText(a.opened_at, b.opened_at));
  return Array.from(
    groupBy(shifts, ({ user_id }) => user_id),
    ([userId, own]) => {
      // Who worked on two phones without a connection may have two, and has begun both with the same cash.
      const counted = own.slice(1).map((shift) => shift.opening_cash);
      const cash = sumOf(own.map((shift) => expectedCashOf(database, shift))) - sumOf(counted);
      return { name: staffName(database, userId) ?? '-', cash, float: own[0]?.opening_cash ?? 0 };
    },
  );
}

const stillOpen = ({ name, cash }: ColleaguesCash) => `${name} masih buka shift: ${notToCount(cash)}`;

/** The same of who has left during a shift. */
function cashOfClosedShifts(database: AppDatabase, own: Row<'shifts'>): string | null {
  const { location_id: locationId } = own;
  const stillThere = cashierShiftsAt(database, locationId).map(({ user_id }) => user_id);
  const shifts = shiftsThatLeftCash(database, locationId).filter(
    ({ userId }) => userId !== own.user_id && !stillThere.includes(userId),
  );
  const left = cashLeftBy(database, shifts, [own.id]);
  const cash = left - takenBeside(database, locationId, shifts);
  const names = shifts.map(({ userId }) => staffName(database, userId) ?? '-');
  return cash > 0 ? `${namesText(names)} sudah tutup shift: ${notToCount(cash)}` : null;
}

const notToCount = (cash: number) => `uangnya ${formatRupiah(Math.max(0, cash))} jangan ikut dihitung.`;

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
  openShifts: (OpenShiftInfo & { countAdvice?: string })[];
  /** The drawer that a change to shifts would close; null before today's first money. */
  drawerToday: { lastCountAt: string | null } | null;
}

export function loadCashModeScreen({ database, session }: RequestContext): CashModePage {
  const business = database.selectOne<{ name: string }>('SELECT name FROM business_profile LIMIT 1');
  const drawer = drawerOfToday(database);
  const withAdvice = (open: OpenShiftInfo) => {
    const shift = findRow(database, 'shifts', open.shiftId);
    return { ...open, countAdvice: shift ? colleaguesCash(database, shift) : undefined };
  };
  return {
    businessName: business?.name ?? '',
    mode: cashRecordingMode(database),
    dayStartHour: dayStartHour(database),
    countCard: countCardEnabled(database),
    staffAdvice: staffCashAdvice(database),
    openShifts: session.systemRole === 'OWNER' ? listOpenShifts(database).map(withAdvice) : [],
    drawerToday: drawer && { lastCountAt: lastCountOf(database, drawer.id) },
  };
}
