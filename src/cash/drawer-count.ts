import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { findRow, updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { AppError, invalidError } from '../core/errors.ts';
import { followingEntryId } from '../core/ids.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { isAutoDailyDrawer } from '../core/shift-kinds.ts';
import { writeSilently } from '../core/sync-settings.ts';
import { nowIso } from '../core/time.ts';
import { hearOthers } from '../sync/catch-up.ts';
import { syncAfterCurrent } from '../sync/sync-run.ts';
import { recordAccountTransaction } from './account-transactions.ts';
import { requireNotOwnerDevice } from './booking-shift.ts';
import { accountForPaymentMethod, ensureOutletDrawerAccount } from './cash-accounts.ts';
import { cashMovedInShift } from './cash-moved.ts';
import { bookDrawerCash } from './cash-movements.ts';
import { cashRecordingMode } from './cash-settings.ts';
import { type DrawerCountResult, differenceEntry, drawerCountResult, requireCountedCash } from './count-result.ts';
import { knownCash } from './counted-cash.ts';
import { ensureDailyDrawer } from './daily-drawer.ts';
import { missingOnAccount } from './drawer-account.ts';
import { dateCountedDebts, expectedCashOf } from './drawer-chain.ts';
import { countDifferenceReason } from './drawer-summary.ts';
import { drawerCountSums, shiftCloseEntryId } from './late-cash.ts';
import { dateBeforeCount } from './owners-cash.ts';
import { openShiftOfUser } from './shifts.ts';

// Other phones may have put cash into the drawer a moment ago: each count hears them first, or somebody would have to answer
// for that money.

/** Ends the signed-in user's shift with the cash that was counted. */
export async function closeOwnShift(
  context: RequestContext,
  countedCash: number,
  note: string,
): Promise<Row<'shifts'>> {
  requireCountedCash(countedCash);
  const { database } = context;
  return endShift(context, () => {
    const shift = openShiftOfUser(context);
    if (!shift) throw new AppError('NO_OPEN_SHIFT', 'Tidak ada shift yang terbuka');
    const accountId = accountForPaymentMethod(database, 'CASH');
    return closeShiftWithCount(context, shift, accountId, 'CLOSE', countedCash, [note]);
  });
}

/** Lets the owner end the shift of a cashier who forgot to. */
export async function closeShiftByOwner(
  context: RequestContext,
  shiftId: string,
  countedCash: number,
  note: string,
): Promise<Row<'shifts'>> {
  const { database, session } = context;
  if (session.systemRole !== 'OWNER') {
    throw new AppError('FORBIDDEN', 'Hanya Pemilik yang bisa menutup shift orang lain');
  }
  requireCountedCash(countedCash);
  return endShift(context, () => {
    const shift = database.selectOne<Row<'shifts'>>("SELECT * FROM shifts WHERE id = ? AND status = 'OPEN'", [shiftId]);
    if (!shift) throw new AppError('NO_OPEN_SHIFT', 'Shift ini sudah ditutup');
    if (isAutoDailyDrawer(shift)) throw invalidError('Laci harian ditutup sendiri. Pakai Hitung uang laci.');
    const accountId = ensureOutletDrawerAccount(database, shift.location_id);
    const notes = [`Ditutup oleh Pemilik ${session.name}`, note];
    return closeShiftWithCount(context, shift, accountId, 'SHIFT_CLOSE_BY_OWNER', countedCash, notes);
  });
}

/** Also tells the others at once: an owner who stands beside is asked whether what they note now was missing. */
async function endShift({ database, services }: RequestContext, close: () => Row<'shifts'>): Promise<Row<'shifts'>> {
  await hearOthers(services);
  const closed = runInTransaction(database, close);
  // What can't be sent now goes with the next run.
  syncAfterCurrent(services).catch(() => undefined);
  return closed;
}

function closeShiftWithCount(
  { database, session }: RequestContext,
  shift: Row<'shifts'>,
  accountId: string,
  action: 'CLOSE' | 'SHIFT_CLOSE_BY_OWNER',
  countedCash: number,
  notes: string[],
): Row<'shifts'> {
  const now = nowIso();
  dateBeforeCount(database, shift.location_id, shift.id, now);
  const expectedCash = expectedCashOf(database, shift);
  dateCountedDebts(database, shift, now);
  const diff = countedCash - expectedCash;
  const lines = [shift.note ?? '', ...notes.map((line) => line.trim())].filter((line) => line !== '');
  const closed = {
    status: 'CLOSED',
    closed_at: now,
    expected_cash: expectedCash,
    counted_cash: countedCash,
    cash_diff: diff,
    known_cash: cashMovedInShift(database, { ...shift, closed_at: now }),
    note: lines.length > 0 ? lines.join('\n') : null,
  };
  // By a clock that is behind, the shift may have held the money of earlier counts.
  const counts = drawerCountSums.find(database, new Map([['shifts', [shift.id]]]), 'before');
  updateWhere(database, 'shifts', closed, 'id = ?', [shift.id]);
  writeSilently(database, () => drawerCountSums.recount(database, counts));
  recordAccountTransaction(database, {
    id: shiftCloseEntryId(shift.id),
    ...differenceEntry(diff),
    accountId,
    at: now,
    refType: 'shift_close',
    refId: shift.id,
    locationId: shift.location_id,
    userId: session.userId,
    note: `Selisih kas ${shift.number} (${shortOrOver(diff)})`,
  });
  writeAuditLog(database, session.userId, action, 'shifts', {
    entityId: shift.id,
    before: { status: 'OPEN' },
    after: closed,
  });
  return findRow(database, 'shifts', shift.id) as Row<'shifts'>;
}

export interface DailyDrawerCountResult extends DrawerCountResult {
  drawerId: string;
}

/**
 * Counts the outlet's daily drawer. The difference is booked at once, so that the drawer goes on with the counted cash;
 * it stays open until another day begins.
 */
export async function countDailyDrawer(
  context: RequestContext,
  countedCash: number,
  note: string,
): Promise<DailyDrawerCountResult> {
  const { database, session } = context;
  if (cashRecordingMode(database) !== 'NO_SHIFT') {
    throw invalidError('Hitung uang laci hanya untuk cara Tanpa shift');
  }
  requireCountedCash(countedCash);
  await hearOthers(context.services);
  return runInTransaction(database, () => {
    requireNotOwnerDevice(database);
    const drawer = ensureDailyDrawer(context);
    const at = nowIso();
    const expected = expectedCashOf(database, drawer);
    const known = knownCash(database, drawer, expected, at);
    const result = drawerCountResult(expected, countedCash, session.name);
    const remark = note.trim();
    if (result.diff !== 0) bookCountDifference(context, drawer, result.diff, remark);
    correctAccount(database, drawer, countedCash);
    writeAuditLog(database, session.userId, 'CASH_COUNT', 'shifts', {
      entityId: drawer.id,
      at,
      after: { expected, counted: countedCash, diff: result.diff, known },
      note: remark || null,
    });
    return { ...result, drawerId: drawer.id };
  });
}

function bookCountDifference(context: RequestContext, drawer: Row<'shifts'>, diff: number, remark: string): void {
  const { database } = context;
  const { direction: type, category, amount } = differenceEntry(diff);
  const reason = [`${countDifferenceReason} (${shortOrOver(diff)})`, remark].filter((part) => part !== '').join(' · ');
  bookDrawerCash(context, {
    ...{ shiftId: drawer.id, type, amount, reason, category },
    accountId: ensureOutletDrawerAccount(database, drawer.location_id),
    refType: 'cash_count',
    note: `${reason} ${drawer.number}`,
  });
}

/** The account holds just what was counted. */
function correctAccount(database: AppDatabase, drawer: Row<'shifts'>, countedCash: number): void {
  const missing = missingOnAccount(database, drawer.location_id, countedCash);
  if (missing === null) return;
  const cause = { refType: 'cash_correction', refId: drawer.id };
  const before = database.selectAll<{ id: string }>(
    'SELECT id FROM account_transactions WHERE ref_type = ? AND ref_id = ?',
    [cause.refType, cause.refId],
  );
  recordAccountTransaction(database, {
    id: followingEntryId(`cash-correction|${drawer.id}`, before),
    ...differenceEntry(missing),
    ...cause,
    accountId: ensureOutletDrawerAccount(database, drawer.location_id),
    at: nowIso(),
    note: `Saldo disamakan dengan hitungan laci ${drawer.number}`,
  });
}

const shortOrOver = (diff: number): string => (diff < 0 ? 'kurang' : 'lebih');
