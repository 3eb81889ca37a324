import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { findRow, insertRow } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { AppError, invalidError } from '../core/errors.ts';
import { formatRupiah } from '../core/formats.ts';
import { stableTextId, uuidV7 } from '../core/ids.ts';
import { currentLocationId } from '../core/location.ts';
import { nextDocumentNumber } from '../core/numbers.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { isAutoDailyDrawer } from '../core/shift-kinds.ts';
import { nowIso } from '../core/time.ts';
import { hearOthers } from '../sync/catch-up.ts';
import { recordAccountTransaction } from './account-transactions.ts';
import { requireNotOwnerDevice } from './booking-shift.ts';
import { accountForPaymentMethod } from './cash-accounts.ts';
import { missingOnAccount } from './drawer-account.ts';
import { expectedCashOf } from './drawer-chain.ts';
import { cashLeftBy, shiftsThatLeftCash, takenBeside } from './left-cash.ts';
import { dateBeforeCount, findAfterOpening, movedSinceCount } from './owners-cash.ts';
import { cashierShiftsAt, openShiftOfUser } from './shifts.ts';

/**
 * Begins the signed-in user's shift with the cash that lies in the drawer, after hearing what others have taken out of it by
 * now.
 */
export async function openShift(context: RequestContext, openingCash: number): Promise<Row<'shifts'>> {
  if (openingCash < 0) throw invalidError('Modal awal tidak boleh negatif');
  const { database, session } = context;
  const hasHeardAll = await hearOthers(context.services);
  return runInTransaction(database, () => {
    requireNotOwnerDevice(database);
    if (openShiftOfUser(context)) {
      throw new AppError(
        'SHIFT_ALREADY_OPEN',
        'Anda masih memiliki shift yang terbuka. Tutup shift tersebut terlebih dahulu.',
      );
    }
    const id = uuidV7();
    const number = nextDocumentNumber(database, 'SFT');
    const now = nowIso();
    const locationId = currentLocationId(database);
    if (!database.selectOne('SELECT 1 FROM shifts WHERE location_id = ? LIMIT 1', [locationId])) {
      // Later shifts begin with money that is on the account already. Two phones may both open the first.
      recordAccountTransaction(database, {
        id: stableTextId(`first-float|${locationId}`),
        accountId: accountForPaymentMethod(database, 'CASH'),
        direction: 'IN',
        // Change that came from the bank is on it, too.
        amount: Math.max(0, missingOnAccount(database, locationId, openingCash) ?? openingCash),
        at: now,
        category: 'CASH_IN',
        refType: 'shift_open',
        refId: id,
        note: `Modal awal ${number}`,
      });
    }
    // A colleague may have begun with that cash, on a phone of which nothing was heard.
    const note = hasHeardAll ? missingCashNote(database, openingCash) : null;
    dateBeforeCount(database, locationId, null, now);
    insertRow(database, 'shifts', {
      id,
      number,
      user_id: session.userId,
      location_id: locationId,
      status: 'OPEN',
      opened_at: now,
      opening_cash: openingCash,
      note,
      created_at: now,
      updated_at: now,
    });
    findAfterOpening(database, id);
    writeAuditLog(database, session.userId, 'OPEN', 'shifts', { entityId: id, after: { number, openingCash } });
    return findRow(database, 'shifts', id) as Row<'shifts'>;
  });
}

/** What is gone since the last shift was counted is in no difference that a cashier answers for. */
function missingCashNote(database: AppDatabase, openingCash: number): string | null {
  const left = cashLeftInDrawer(database);
  // Of several who shared the drawer, one may have counted another's cash.
  if (left?.shifts !== 1) return null;
  const expected = left.counted + left.moved;
  if (expected - openingCash < 10_000) return null;
  return `Modal awal ${formatRupiah(openingCash)}, seharusnya ${formatRupiah(expected)}`;
}

interface LeftCash {
  /** How many cashiers' shifts have left it. */
  shifts: number;
  counted: number;
  /** What was brought since, less what was taken. */
  moved: number;
}

/** What the next shift should find. Null where no count tells: after a daily drawer, and while a colleague has a shift open. */
export function cashLeftInDrawer(database: AppDatabase): LeftCash | null {
  const locationId = currentLocationId(database);
  const isShared = cashierShiftsAt(database, locationId).length > 0;
  const shifts = isShared || drawerBeforeShift(database) ? [] : shiftsThatLeftCash(database, locationId);
  const [last] = shifts;
  if (!last) return null;
  const { closedAt } = last;
  const moved = movedSinceCount(database, locationId, closedAt) - takenBeside(database, locationId, shifts, closedAt);
  return { shifts: shifts.length, counted: cashLeftBy(database, shifts), moved };
}

/** The daily drawer whose cash the next shift takes over; null once a cashier's shift came after it. */
export function drawerBeforeShift(database: AppDatabase): Row<'shifts'> | null {
  const latest = database.selectOne<Row<'shifts'>>(
    'SELECT * FROM shifts WHERE location_id = ? ORDER BY opened_at DESC, id DESC LIMIT 1',
    [currentLocationId(database)],
  );
  return latest && isAutoDailyDrawer(latest) ? latest : null;
}

/** What that drawer should have left by now. */
export function suggestedOpeningCash({ database }: RequestContext): number | null {
  const drawer = drawerBeforeShift(database);
  if (!drawer) return null;
  // It closes without a count, so this is all that was moved since its opening and isn't in it.
  const moved = movedSinceCount(database, drawer.location_id, drawer.opened_at);
  const left = expectedCashOf(database, drawer) + moved;
  // Money that was never noted was taken out: nobody finds less than nothing.
  return left >= 0 ? left : null;
}
