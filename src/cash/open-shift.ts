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
import { missingAtOpening, type OpenedShift, shiftsThatLeftCash } from './left-cash.ts';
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
    dateBeforeCount(database, locationId, null, now);
    const opened = { location_id: locationId, opened_at: now, opening_cash: openingCash };
    insertRow(database, 'shifts', {
      id,
      number,
      user_id: session.userId,
      status: 'OPEN',
      ...opened,
      // A colleague may have begun with that cash, on a phone of which nothing was heard.
      note: hasHeardAll ? missingCashNote(database, opened) : null,
      created_at: now,
      updated_at: now,
    });
    findAfterOpening(database, id);
    writeAuditLog(database, session.userId, 'OPEN', 'shifts', { entityId: id, after: { number, openingCash } });
    return findRow(database, 'shifts', id) as Row<'shifts'>;
  });
}

/** What is gone since the last shift was counted is in no difference that a cashier answers for. */
function missingCashNote(database: AppDatabase, opened: OpenedShift): string | null {
  const { location_id: locationId, opened_at: openedAt, opening_cash: openingCash } = opened;
  // Of several who share the drawer, one may count another's cash.
  const isShared =
    cashierShiftsAt(database, locationId).length > 0 || shiftsThatLeftCash(database, locationId, openedAt).length > 1;
  const missing = isShared ? null : missingAtOpening(database, opened);
  if (missing === null || missing < 10_000) return null;
  return `Modal awal ${formatRupiah(openingCash)}, seharusnya ${formatRupiah(openingCash + missing)}`;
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
