import { hasPermission } from '../core/access.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { findRow, hasRow } from '../core/database/rows.ts';
import { invalidError } from '../core/errors.ts';
import { formatRupiah } from '../core/formats.ts';
import { voidEntryId } from '../core/ids.ts';
import { currentLocationId } from '../core/location.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { isAutoDailyDrawer } from '../core/shift-kinds.ts';
import { sumOf } from '../core/sum-of.ts';
import { isRecent, millisecondsAfter } from '../core/time.ts';
import { staffName } from '../staff/staff-names.ts';
import { cashBookingShift } from './booking-shift.ts';
import { accountBalance, accountForPaymentMethod, ensureOutletDrawerAccount } from './cash-accounts.ts';
import { type CashMovement, recordCashMovement } from './cash-movements.ts';
import { cashRecordingMode } from './cash-settings.ts';
import { drawerCountedSince, expectedByToday, shiftsCountedSince } from './counted-cash.ts';
import { expectedCashOf } from './drawer-chain.ts';
import { currentDrawerChain } from './drawer-checkpoints.ts';
import { nextDrawerOpening } from './drawer-opening.ts';
import { timeInDrawer } from './drawer-time.ts';
import { correctCounts, shiftDifference } from './late-cash.ts';
import { missingAtOpening, shiftsThatLeftCash } from './left-cash.ts';
import { bookOwnersCash, drawerNoteOf, timeAfterClosings } from './owners-cash.ts';
import { cashierShiftsAt, openDrawerOf, openShiftOfUser } from './shifts.ts';

interface AccountCash {
  /** The entry in the account: the movement in the drawer has the same id. */
  id?: string;
  /** That entry, when the movement has an id of its own. */
  entryId?: string;
  accountId: string;
  /**
   * Whose drawer it is. Null while nobody has said so, which is refused where several are open; missing where nobody can be
   * asked: then it is the likeliest.
   */
  drawerId?: string | null;
  amount: number;
  reason: string;
}

/** In place of a drawer: what somebody took before the shifts of now were opened, and notes only today. */
const takenBefore = 'taken-before-shift';

/**
 * Money that leaves a drawer's account leaves its drawer too, or the next count would miss it. Comes after the entry
 * in the account. Gives the id of the shift or daily drawer that paid, and null when the money lay in none.
 *
 * Who looks after all of the store's money knows what is there: then it is the books that are wrong, until somebody
 * counts.
 */
export function bookExpenseOnDrawer(
  context: RequestContext,
  expense: AccountCash & { at: string },
  otherWay = '',
): string | null {
  const { database } = context;
  const { accountId, drawerId, at: paidAt, ...booking } = expense;
  const locationId = outletOfDrawer(database, accountId);
  if (locationId === null) return null;
  // Forms tell the minute. What is paid in this one is paid after each count, also where this phone's clock is behind.
  const at = isRecent(paidAt, 60_000) ? undefined : paidAt;
  const found = at === undefined ? null : countedDrawer(context, locationId, at, expense);
  const wasTaken = drawerId === takenBefore;
  // What was taken between two shifts is easily dated into the first: that one has missed nothing.
  const counted = wasTaken && found && !isMostOf(found.missing, booking.amount) ? null : found;
  const left = wasTaken && !counted ? cashOutsideShifts(context, locationId) : null;
  if (left !== null) {
    // Few cashiers count the cash for their shift to the last coin.
    if (10 * left >= -booking.amount) return null;
    throw invalidError(`Di luar laci kasir hanya tercatat ${formatRupiah(left + booking.amount)}`, 'amount');
  }
  const shift = counted?.drawer ?? drawerInUse(context, locationId, drawerId);
  const isEarlier = !counted && at !== undefined && shift !== null && at < shift.opened_at;
  if (isEarlier && wasGoneBefore(context, shift, booking.amount, at)) return null;
  const cash = counted?.cash ?? (shift ? expectedCashOf(database, shift) : 0);
  if (cash < booking.amount && !hasPermission(context, 'finance.manage')) {
    throw invalidError(`Nominal melebihi uang tunai di laci${otherWay}`, 'amount');
  }
  if (!counted) return moveCash(context, { locationId, shift, type: 'OUT', at, ...booking });
  const id = recordCashMovement(context, { shiftId: counted.drawer.id, type: 'OUT', ...booking, at: counted.at });
  correctCounts(database, new Map([['cash_movements', [id]]]));
  return counted.drawer.id;
}

/** The same for money that comes to a drawer's account: it lies in that drawer now, if there is one. */
export function bookIncomeOnDrawer(
  context: RequestContext,
  { accountId, drawerId, ...booking }: AccountCash & { at?: string },
): void {
  const locationId = outletOfDrawer(context.database, accountId);
  if (locationId === null) return;
  moveCash(context, { locationId, shift: drawerInUse(context, locationId, drawerId), type: 'IN', ...booking });
}

interface MovedCash extends Omit<CashMovement, 'shiftId'> {
  locationId: string;
  /** Where it lies, as far as this phone knows. */
  shift: Row<'shifts'> | null;
  entryId?: string;
}

/** Gives the shift or daily drawer on which the cash is booked. Other phones may know better where somebody else's was. */
function moveCash(context: RequestContext, { locationId, shift, entryId, ...movement }: MovedCash): string | null {
  const { database, session } = context;
  const { id, at, reason } = movement;
  const noted = entryId ?? id;
  const isOwn = shift?.user_id === session.userId;
  if (!isOwn && cashRecordingMode(database) === 'SHIFT' && hasRow(database, 'account_transactions', noted)) {
    const shiftId = shift?.id ?? null;
    // A drawer that wasn't open yet has paid for it since.
    const moved = at && shift && at < shift.opened_at ? shift.opened_at : (at ?? timeInDrawer(database, shiftId));
    const time = timeAfterClosings(database, locationId, moved);
    return bookOwnersCash(database, noted as string, { locationId, at: time, shiftId, reason });
  }
  if (!shift) return null;
  recordCashMovement(context, { shiftId: shift.id, ...movement });
  return shift.id;
}

interface PaidOut extends Pick<Row<'expenses'>, 'id' | 'number' | 'shift_id' | 'account_id' | 'amount'> {
  /** Of an expense, the entry that brings its money back to the account. */
  entryId?: string;
}

/**
 * Money that was paid out comes back into the drawer that paid; once that is closed, to its cashier, or into the one that
 * is in use now. What had only explained a count brings none: that count is as it was.
 */
export function returnToDrawer(context: RequestContext, paidOut: PaidOut): void {
  const { database } = context;
  const { id, account_id: accountId, amount, number, entryId } = paidOut;
  const income = { id: voidEntryId(id, 'drawer'), entryId, amount, reason: `Batal ${number}` };
  const paid = findRow(database, 'cash_movements', id);
  const note = drawerNoteOf(findRow(database, 'account_transactions', id));
  const shift = findRow(database, 'shifts', note ? (paid?.shift_id ?? null) : paidOut.shift_id);
  const hasExplained = shift !== null && paid !== null && hasExplainedCount(database, shift, paid);
  // Before anybody has heard of it, nobody has counted without it: both are in the same shift, whichever that is.
  const isSecret = note !== null && shift?.status !== 'CLOSED' && !wasSent(database, id);
  if (note && entryId && (hasExplained || isSecret || !shift)) {
    const at = shift || isSecret ? note.at : timeAfterClosings(database, note.locationId);
    bookOwnersCash(database, entryId, { ...note, at, reason: income.reason });
    return;
  }
  if (!shift) return;
  if (hasExplained) {
    recordCashMovement(context, { ...income, shiftId: shift.id, type: 'IN', at: paid.at });
    correctCounts(database, new Map([['cash_movements', [income.id]]]));
    return;
  }
  const ofCashier = isAutoDailyDrawer(shift)
    ? undefined
    : cashierShiftsAt(database, shift.location_id).find(({ user_id }) => user_id === shift.user_id);
  const drawer = shift.status === 'OPEN' ? shift : ofCashier;
  if (drawer) moveCash(context, { locationId: drawer.location_id, shift: drawer, type: 'IN', ...income });
  else bookIncomeOnDrawer(context, { accountId, ...income });
}

/**
 * A voided sale takes its cash out of its own shift. Other phones may know that this one was closed by then: it leaves the
 * next.
 */
export function takeVoidedCash(database: AppDatabase, { id, shift_id: shiftId }: Row<'sales'>): void {
  const shift = findRow(database, 'shifts', shiftId);
  if (!shift || isAutoDailyDrawer(shift)) return;
  const { id: drawerId, location_id: locationId } = shift;
  const returned = database.selectAll<Row<'account_transactions'>>(
    "SELECT * FROM account_transactions WHERE ref_type = 'sale_void' AND ref_id = ? AND direction = 'OUT'",
    [id],
  );
  for (const { id: entryId, account_id: accountId, at, note } of returned) {
    if (outletOfDrawer(database, accountId) !== locationId) continue;
    bookOwnersCash(database, entryId, { locationId, at, shiftId: drawerId, reason: note ?? '' });
  }
}

const wasSent = (database: AppDatabase, entryId: string): boolean =>
  database.selectOne("SELECT 1 FROM sync_outbox WHERE table_name = 'account_transactions' AND row_id = ?", [
    entryId,
  ]) === null;

/** The drawer had been counted without that money before anybody noted where it was. */
function hasExplainedCount(database: AppDatabase, shift: Row<'shifts'>, paid: Row<'cash_movements'>): boolean {
  const countedAt = isAutoDailyDrawer(shift)
    ? drawerCountedSince(database, shift.location_id, paid.at)?.at
    : shift.closed_at;
  return countedAt != null && countedAt >= paid.at && countedAt < paid.created_at;
}

/** A count of a drawer that money had left by then, as far as is said. */
interface CountedDrawer {
  drawer: Row<'shifts'>;
  /** As much lay there as was expected, or more where the count has found that. */
  cash: number;
  /** When the money left it. */
  at: string;
  countedAt: string;
  /** By all that is known today. */
  missing: number;
}

/** Few counts are right to the last coin: half of an amount tells that it is meant. */
export const isMostOf = (part: number, amount: number): boolean => 2 * part >= amount;

/** Of several counts the one that has missed an amount: its loss comes closest. */
export const closestLoss = <Count extends { missing: number }>(counts: readonly Count[], amount: number) =>
  counts
    .filter(({ missing }) => isMostOf(missing, amount))
    .sort((a, b) => Math.abs(a.missing - amount) - Math.abs(b.missing - amount))[0];

/**
 * The drawer that somebody has counted since the money left it: of several the one that has missed it. What a count has missed
 * then is explained, and nothing leaves the drawer of today.
 */
export function countedDrawer(
  context: RequestContext,
  locationId: string,
  at: string,
  { drawerId, amount }: Pick<AccountCash, 'drawerId' | 'amount'>,
): CountedDrawer | null {
  const { database, session } = context;
  const opened = openedDrawer(context, locationId, drawerId);
  const wasOpen = opened !== null && opened.opened_at <= at;
  // Of the only drawer that is open nobody had to say that it was this one.
  if (wasOpen && (drawerId === opened.id || opened.user_id === session.userId)) return null;
  const shifts = shiftsCountedSince(database, locationId, at, opened?.user_id ?? session.userId).map((drawer) => ({
    drawer,
    cash: Math.max(drawer.expected_cash ?? 0, drawer.counted_cash ?? 0),
    at,
    countedAt: drawer.closed_at as string,
    missing: -(shiftDifference(database, drawer.id) ?? 0),
  }));
  // A cashier pays from no drawer but their own.
  const missed = hasPermission(context, 'finance.manage') ? closestLoss(shifts, amount) : undefined;
  if (wasOpen) return missed && 10 * Math.abs(missed.missing - amount) <= amount ? missed : null;
  const shift = missed ?? shifts[0];
  if (shift) return shift;
  const count = drawerCountedSince(database, locationId, at);
  const drawer = count && findRow(database, 'shifts', count.drawerId);
  if (!drawer) return null;
  // It looks no further back than to where the cash of its drawers begins, and must find that money.
  const { since } = count.known;
  return {
    drawer,
    cash: Math.max(count.expected, count.counted),
    at: at > since ? at : millisecondsAfter(since, 1),
    countedAt: count.at,
    missing: expectedByToday(database, count) - count.counted,
  };
}

/** A drawer in which the cash of an account may lie. */
export interface DrawerInUse {
  /** Null for the outlet's own, which nobody needs to name. */
  id: string | null;
  /** The cashier who answers for it. */
  name: string | null;
  cash: number;
  /** It is none: that cash has left before. Only for money that goes out. */
  wasTaken?: true;
}

/**
 * The drawers behind an account, by default the one that takes cash here; the likeliest first. There are several only for
 * who has none while several cashiers are on duty: they have to say whose it is. Last comes what was taken before.
 */
export function loadDrawersInUse(context: RequestContext, accountId: string | null): DrawerInUse[] {
  const { database } = context;
  const locationId = outletOfDrawer(database, accountId ?? accountForPaymentMethod(database, 'CASH'));
  if (locationId === null) return [];
  const cashiers = cashierDrawers(context, locationId).map(({ shift, cash }) => ({
    id: shift.id,
    name: staffName(database, shift.user_id),
    cash,
  }));
  if (cashiers.length > 0) {
    const cash = cashOutsideShifts(context, locationId) ?? 0;
    const taken = { id: takenBefore, name: 'Sudah diambil sebelum shift ini', cash, wasTaken: true as const };
    return cash > 0 ? [...cashiers, taken] : cashiers;
  }
  if (cashRecordingMode(database) === 'SHIFT') return [];
  const { cash } = nextDrawerOpening(database, locationId, currentDrawerChain(database, locationId));
  return [{ id: null, name: null, cash }];
}

/**
 * What is on a drawer's account and in no open shift: it was taken in between. Null for who doesn't look after all of the
 * store's money, and where there are no shifts.
 */
function cashOutsideShifts(context: RequestContext, locationId: string): number | null {
  const { database } = context;
  if (cashRecordingMode(database) !== 'SHIFT' || !hasPermission(context, 'finance.manage')) return null;
  const inShifts = sumOf(cashierShiftsAt(database, locationId).map((shift) => expectedCashOf(database, shift)));
  return accountBalance(database, ensureOutletDrawerAccount(database, locationId)) - inShifts;
}

/** Nobody pays for what was taken before they came, if as much was missing when they did. */
function wasGoneBefore(context: RequestContext, shift: Row<'shifts'>, amount: number, at: string): boolean {
  const { database } = context;
  const { location_id: locationId, opened_at: openedAt } = shift;
  const outside = cashOutsideShifts(context, locationId);
  if (outside === null) return false;
  const missing = missingAtOpening(database, shift) ?? outside;
  // The account says less where somebody once brought change and told nobody. But it alone knows of older expenses, and of what a
  // colleague has begun with.
  const isOlder = at < (shiftsThatLeftCash(database, locationId, openedAt).at(-1)?.openedAt ?? '');
  const isShared = cashierShiftsAt(database, locationId).length > 1;
  return isMostOf((isOlder || isShared ? Math.min(outside, missing) : missing) + amount, amount);
}

/** Where an outlet's cash is taken from and put now. */
function drawerInUse(context: RequestContext, locationId: string, drawerId?: string | null): Row<'shifts'> | null {
  const { database } = context;
  const cashier = cashierDrawer(context, locationId, drawerId);
  if (cashier && cashier.id !== drawerId && findRow(database, 'shifts', drawerId ?? null)?.status === 'CLOSED') {
    throw invalidError('Laci yang dipilih sudah ditutup kasirnya. Pilih lagi laci siapa.', 'drawerId');
  }
  if (cashier) return cashier;
  if (cashRecordingMode(database) === 'SHIFT') return null;
  const today = locationId === currentLocationId(database) ? cashBookingShift(context) : null;
  return today ?? openDrawerOf(database, locationId);
}

/** The cashier's drawer that was chosen, or the only one. Of several, whoever is asked has to say which. */
function cashierDrawer(
  context: RequestContext,
  locationId: string,
  drawerId: string | null | undefined,
): Row<'shifts'> | null {
  const cashiers = cashierDrawers(context, locationId);
  // Another account may have been chosen since: a drawer of that one's outlet says nothing here.
  const isUnsaid = drawerId !== undefined && findRow(context.database, 'shifts', drawerId)?.location_id !== locationId;
  if (isUnsaid && cashiers.length > 1) throw invalidError('Pilih dulu laci siapa', 'drawerId');
  return (cashiers.find(({ shift }) => shift.id === drawerId) ?? cashiers[0])?.shift ?? null;
}

/** The cashier's drawer that pays for what isn't said to be taken before. */
export const openedDrawer = (
  context: RequestContext,
  locationId: string,
  drawerId: string | null | undefined,
): Row<'shifts'> | null => (drawerId === takenBefore ? null : cashierDrawer(context, locationId, drawerId));

/** Of calls that hear the others first: the cashiers' drawers as this phone knew them, the likeliest first. */
const shownDrawers = new WeakMap<RequestContext, readonly string[]>();

/** Where nobody is asked, it stays the likeliest, also when another holds more by the time of the booking. */
export function keepShownDrawers(context: RequestContext): void {
  const outlets = context.database.selectAll<{ id: string }>('SELECT id FROM locations');
  const drawers = outlets.flatMap(({ id }) => cashierDrawers(context, id));
  shownDrawers.set(
    context,
    drawers.map(({ shift }) => shift.id),
  );
}

/** The user's own, or else those of the cashiers on duty. Most money is likely to be taken where most is. */
function cashierDrawers(context: RequestContext, locationId: string): { shift: Row<'shifts'>; cash: number }[] {
  const { database } = context;
  const own = openShiftOfUser(context);
  const isOwn = own?.location_id === locationId;
  if (!isOwn && cashRecordingMode(database) === 'NO_SHIFT') return [];
  const shown = shownDrawers.get(context) ?? [];
  const placeOf = ({ id }: Row<'shifts'>) => (shown.includes(id) ? shown.indexOf(id) : shown.length);
  return (isOwn ? [own] : cashierShiftsAt(database, locationId))
    .map((shift) => ({ shift, cash: expectedCashOf(database, shift) }))
    .sort((a, b) => placeOf(a.shift) - placeOf(b.shift) || b.cash - a.cash);
}

/** The outlet whose drawer an account stands for. */
export function outletOfDrawer(database: AppDatabase, accountId: string): string | null {
  const outlet = database.selectOne<{ id: string }>(
    `SELECT l.id FROM cash_accounts a JOIN locations l ON l.id = a.location_id OR a.location_id IS NULL AND l.is_default = 1
     WHERE a.id = ? AND a.type = 'CASH_DRAWER'`,
    [accountId],
  );
  return outlet && ensureOutletDrawerAccount(database, outlet.id) === accountId ? outlet.id : null;
}
