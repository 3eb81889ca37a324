/*
 * Changes two states of an outlet's row, `active` and `archived_at`, and writes an audit entry
 * with each change. Checks, update and audit entry share one transaction, so they stand or fall
 * together. The states form a path: an outlet has to be inactive before it can be archived, and
 * has to be restored before it can be opened again. Closing is held back by open work, and by
 * leftover stock or cash until `force` is given; archiving and restoring ask for the owner's PIN
 * instead. The check for open orders is exported because a store that becomes a warehouse has to
 * pass it too.
 */
import { balanceSql } from '../core/account-balance.ts';
import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { AppError, invalidError, validationError } from '../core/errors.ts';
import { formatRupiah } from '../core/formats.ts';
import { currentLocationId } from '../core/location.ts';
import { isNotClosedSql } from '../core/order-statuses.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { isCashierShiftSql } from '../core/shift-kinds.ts';
import { nowIso } from '../core/time.ts';
import { requireOutletRow } from './outlet-row.ts';
import { verifyOwnerPin } from './owner-pin.ts';

/** Closes an outlet or opens it again. One with stock or cash is closed only by who says so twice (`force`). */
export function setOutletActive(context: RequestContext, id: string, active: boolean, force = false): void {
  const { database, session } = context;
  runInTransaction(database, () => {
    const outlet = requireOutletRow(database, id);
    const wasActive = outlet.active === 1;
    // Asking for the state that it already has changes nothing: no checks, no update and no audit
    // entry.
    if (wasActive === active) return;
    // `force` is handed on but answers just the question about leftovers. The device's own outlet,
    // the default one, open shifts, orders and transfers still refuse.
    if (!active) requireClosable(database, outlet, force);
    else if (outlet.archived_at !== null) {
      throw invalidError(`Cabang "${outlet.name}" diarsipkan. Pulihkan dari arsip dulu.`);
    }
    updateWhere(database, 'locations', { active }, 'id = ?', [id]);
    writeAuditLog(database, session.userId, active ? 'ACTIVATE' : 'DEACTIVATE', 'locations', {
      entityId: id,
      before: { active: wasActive },
      after: { active },
      note: force ? 'Dinonaktifkan dengan stok atau uang tersisa' : null,
    });
  });
}

function requireClosable(database: AppDatabase, { id, name, is_default }: Row<'locations'>, force: boolean): void {
  if (id === currentLocationId(database)) {
    throw invalidError('Lokasi kerja perangkat ini tidak bisa dinonaktifkan. Pindahkan lokasi perangkat dulu.');
  }
  if (is_default === 1) throw invalidError('Lokasi default tidak bisa dinonaktifkan');
  // Each fragment has to hold exactly one placeholder, as the id is the one value bound. COUNT
  // gives a row even when nothing matches, so the result is 0 then.
  const count = (rows: string) =>
    database.selectOne<{ n: number }>(`SELECT COUNT(*) AS n FROM ${rows}`, [id])?.n as number;
  // The drawer of a day stays open until the next money comes, which a closed outlet never sees.
  if (count(`shifts WHERE location_id = ? AND status = 'OPEN' AND ${isCashierShiftSql}`) > 0) {
    throw invalidError('Masih ada shift terbuka di lokasi ini');
  }
  requireNoOpenOrders(database, id);
  // The outlet blocks as sender and as receiver alike. Putting the placeholder before IN tests
  // both columns with one bound value.
  const transfers = count(
    "stock_transfers WHERE status IN ('DRAFT', 'SENT') AND ? IN (from_location_id, to_location_id)",
  );
  if (transfers > 0) {
    throw invalidError(
      `Masih ada ${transfers} transfer stok (draf/dikirim) untuk lokasi ini. Selesaikan atau batalkan dulu.`,
    );
  }
  // Counts goods, not quantities: three goods with 5, 2 and -1 on hand give 3. Stock below zero
  // counts as left over as well.
  const goods = count('stock_levels WHERE location_id = ? AND on_hand_milli <> 0');
  // An outlet without a cash drawer has no rows to add up. `total()` gives 0 then, where `sum()`
  // would give NULL.
  const { cash } = database.selectOne(
    `SELECT total(${balanceSql}) AS cash FROM cash_accounts a
     WHERE a.location_id = ? AND a.type = 'CASH_DRAWER' AND a.deleted_at IS NULL`,
    [id],
  ) as { cash: number };
  // What is not left over yields `false` and is filtered out, so an empty list means that nothing
  // needs confirming.
  const left = [goods > 0 && `stok ${goods} barang`, cash > 0 && `uang tunai ${formatRupiah(cash)}`].filter(Boolean);
  // The code CONFIRM_REQUIRED sets this apart from the refusals above: the same call with `force`
  // passes here.
  if (left.length > 0 && !force) {
    const advice = goods > 0 ? 'Transfer stok dulu' : 'Ambil uangnya dulu';
    throw new AppError(
      'CONFIRM_REQUIRED',
      `Lokasi "${name}" masih memiliki ${left.join(' dan ')}. ${advice}, atau konfirmasi untuk tetap menonaktifkan.`,
    );
  }
}

/** For an outlet that will be no shop any more: nobody could work on its vehicles there, nor hand them over. */
export function requireNoOpenOrders(database: AppDatabase, outletId: string): void {
  // An order counts when it is at the outlet, and also when a transfer that is still SENT is
  // bringing it there. `?1` stands in two places but is bound once.
  const { orders } = database.selectOne(
    `SELECT count(*) AS orders FROM service_orders o WHERE ${isNotClosedSql} AND (location_id = ?1
       OR EXISTS (SELECT 1 FROM service_order_transfers t WHERE t.order_id = o.id AND t.to_location_id = ?1
         AND t.status = 'SENT' AND t.deleted_at IS NULL))`,
    [outletId],
  ) as { orders: number };
  if (orders > 0) {
    throw invalidError(
      `Masih ada ${orders} order yang belum diambil di cabang ini. Di HP cabang ini, serahkan, batalkan, atau pindahkan dulu (menu order → Pindah ke cabang lain).`,
    );
  }
}

/** Puts away an outlet that is closed for good; whatever happened there stays on record. */
export function archiveOutlet(context: RequestContext, id: string, typedName: string, pin: string): void {
  if (typedName === '') throw validationError('Ketik nama cabang', 'typedName');
  runInTransaction(context.database, () => {
    verifyOwnerPin(context, pin);
    const outlet = requireOutletRow(context.database, id);
    // Archiving twice is no error. The first `archived_at` stays, and no second audit entry is
    // written.
    if (outlet.archived_at !== null) return;
    if (outlet.is_default === 1) throw invalidError('Cabang utama tidak bisa diarsipkan');
    if (outlet.active === 1) throw invalidError('Nonaktifkan cabang dulu sebelum diarsipkan');
    // Case and outer spaces don't matter: " cimahi " is taken for "Cimahi". Spaces within the name
    // do.
    const isMeant = typedName.trim().toLowerCase() === outlet.name.trim().toLowerCase();
    if (!isMeant) throw invalidError('Nama cabang yang diketik tidak sama', 'typedName');
    writeArchivedAt(context, outlet, nowIso());
  });
}

/** Takes an outlet out of the archive. It stays closed until somebody opens it. */
export function restoreOutlet(context: RequestContext, id: string, pin: string): void {
  runInTransaction(context.database, () => {
    verifyOwnerPin(context, pin);
    const outlet = requireOutletRow(context.database, id);
    // Clears `archived_at` and leaves `active` alone, which is 0 for an outlet archived here. One
    // that isn't archived is left as it is.
    if (outlet.archived_at !== null) writeArchivedAt(context, outlet, null);
  });
}

function writeArchivedAt(
  { database, session }: RequestContext,
  outlet: Row<'locations'>,
  archivedAt: string | null,
): void {
  // `outlet` was read before this update and isn't changed by it, so the audit entry below can
  // still take the old value from it.
  updateWhere(database, 'locations', { archived_at: archivedAt }, 'id = ?', [outlet.id]);
  writeAuditLog(database, session.userId, archivedAt === null ? 'RESTORE' : 'ARCHIVE', 'locations', {
    entityId: outlet.id,
    before: { archivedAt: outlet.archived_at },
    after: { archivedAt },
  });
}
