import { hasPermission } from '../core/access.ts';
import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { invalidError } from '../core/errors.ts';
import { followingEntryId } from '../core/ids.ts';
import { currentLocationId } from '../core/location.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { followsShift, isAutoDailyDrawerSql } from '../core/shift-kinds.ts';
import { nowIso } from '../core/time.ts';
import { recordAccountTransaction } from './account-transactions.ts';
import { canBookCashNow } from './booking-shift.ts';
import { accountForPaymentMethod } from './cash-accounts.ts';
import { recordCashMovement } from './cash-movements.ts';
import { cashRecordingMode, readCashDeviceSettings, writeCashDeviceSettings } from './cash-settings.ts';
import { ensureDailyDrawer } from './daily-drawer.ts';
import { missingOnAccount } from './drawer-account.ts';
import { drawerCash, expectedCashOf, firstCashReason } from './drawer-chain.ts';
import { currentDrawerChain } from './drawer-checkpoints.ts';
import { nextDrawerOpening } from './drawer-opening.ts';
import { drawerOfToday, lastCountOf } from './drawer-summary.ts';
import { lastClosedShift } from './shifts.ts';

/**
 * What lies in an outlet's first daily drawer is asked once: nobody knows what was there before the app was used. After
 * cashiers' shifts it is asked again, since somebody may have taken money home. Gives the amount that the app begins
 * with unless it is told another; null when there is nothing to ask.
 */
export function firstCashToConfirm(context: RequestContext): number | null {
  const { database } = context;
  if (cashRecordingMode(database) !== 'NO_SHIFT' || !hasPermission(context, 'shift.manage')) return null;
  if (!canBookCashNow(context)) return null;
  const locationId = currentLocationId(database);
  const drawer = drawerOfToday(database);
  const isOpenToAnswers = drawer
    ? isFirstDrawer(database, drawer) && lastCountOf(database, drawer.id) === null
    : isNextDrawerFirst(database, locationId);
  if (!isOpenToAnswers) return null;

  const shift = lastClosedShift(database, locationId);
  const cash = shift?.countedCash ?? 0;
  const { firstAsked, firstAskedAfter } = readCashDeviceSettings(database);
  const isAnswered = shift ? firstAskedAfter === shift.id : firstAsked === true;
  const isAnsweredElsewhere = drawer !== null && drawerCash(database, drawer).openingCash !== cash;
  return isAnswered || isAnsweredElsewhere ? null : cash;
}

/** Without an amount the question is put aside. Either way it isn't asked again. */
export function answerFirstCashQuestion(context: RequestContext, amount: number | null): void {
  const { database } = context;
  runInTransaction(database, () => {
    if (amount !== null && amount !== firstCashToConfirm(context)) setDailyDrawerOpeningCash(context, amount);
    const shift = lastClosedShift(database, currentLocationId(database));
    writeCashDeviceSettings(database, { firstAsked: true, firstAskedAfter: shift?.id });
  });
}

/** Says what lay in a first daily drawer; all later ones begin with what the one before left. */
function setDailyDrawerOpeningCash(context: RequestContext, amount: number): void {
  if (amount < 0) throw invalidError('Uang awal tidak boleh negatif');
  const { database, session } = context;
  runInTransaction(database, () => {
    const drawer = ensureDailyDrawer(context);
    if (!isFirstDrawer(database, drawer)) throw invalidError('Uang awal laci hanya bisa diisi di laci pertama');
    // The count has booked that money already.
    if (lastCountOf(database, drawer.id)) {
      throw invalidError('Uang laci sudah dihitung. Bila isinya berbeda, pakai Hitung uang laci.');
    }
    const { openingCash } = drawerCash(database, drawer);
    if (amount === openingCash) return;
    bookFirstCash(context, drawer, amount - openingCash);
    writeAuditLog(database, session.userId, 'UPDATE', 'shifts', {
      entityId: drawer.id,
      before: { openingCash },
      after: { openingCash: amount },
    });
  });
}

/** Not written into the drawer's own row: a phone that hasn't heard of it opens the same drawer by itself. */
function bookFirstCash(context: RequestContext, drawer: Row<'shifts'>, difference: number): void {
  const { database } = context;
  const told = database.selectAll<{ id: string }>('SELECT id FROM cash_movements WHERE shift_id = ? AND reason = ?', [
    drawer.id,
    firstCashReason,
  ]);
  const id = followingEntryId(`first-cash|${drawer.id}`, told);
  const at = nowIso();
  const type = difference > 0 ? 'IN' : 'OUT';
  recordCashMovement(context, {
    ...{ id, shiftId: drawer.id, type, at, reason: firstCashReason },
    amount: Math.abs(difference),
  });
  // Most of it may lie on the account already, from the time before.
  const missing = missingOnAccount(database, drawer.location_id, expectedCashOf(database, drawer)) ?? difference;
  recordAccountTransaction(database, {
    ...{ id, at, refType: 'cash_movement', refId: id, note: firstCashReason },
    accountId: accountForPaymentMethod(database, 'CASH'),
    direction: missing > 0 ? 'IN' : 'OUT',
    category: missing > 0 ? 'CASH_IN' : 'CASH_OUT',
    amount: Math.abs(missing),
  });
}

const isFirstDrawer = (database: AppDatabase, drawer: Row<'shifts'>): boolean =>
  followsShift(drawer) ||
  database.selectOne(`SELECT 1 FROM shifts WHERE location_id = ? AND id <> ? AND ${isAutoDailyDrawerSql} LIMIT 1`, [
    drawer.location_id,
    drawer.id,
  ]) === null;

function isNextDrawerFirst(database: AppDatabase, locationId: string): boolean {
  const chain = currentDrawerChain(database, locationId);
  return chain.size === 0 || nextDrawerOpening(database, locationId, chain).shift !== null;
}
