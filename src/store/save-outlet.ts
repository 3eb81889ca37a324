/*
 * Validates what was typed for an outlet, then inserts or updates its row in one transaction and
 * records it in the audit log. Both ways share the checks on the code, the manager and the owner's
 * right to a price override. Some checks depend on the stored row, so an update reads that first
 * and compares with it. A check that throws rolls back whatever was written before it.
 */
import { allowedLocationIds } from '../core/access.ts';
import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { insertRow, updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { AppError, invalidError, notFoundError } from '../core/errors.ts';
import { uuidV7 } from '../core/ids.ts';
import { documentPrefixes } from '../core/numbers.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { requireBusinessProfile } from '../core/settings.ts';
import { nowIso } from '../core/time.ts';
import { currentOutletAccess, withinOutlets } from '../staff/outlet-access.ts';
import { moveBusinessWith } from './business-profile.ts';
import { type OutletInput, outletColumns, validateOutletInput } from './outlet-input.ts';
import { requireOutletRow } from './outlet-row.ts';
import { requireNoOpenOrders } from './outlet-states.ts';

/** Adds an outlet or a warehouse, or changes what is said of one, and gives its id. */
export function saveOutlet(context: RequestContext, id: string | null, typed: OutletInput): string {
  // Happens before the transaction opens. What follows works with the validated values, not with
  // `typed`.
  const outlet = validateOutletInput(typed);
  return runInTransaction(context.database, () =>
    id === null ? createOutlet(context, outlet) : updateOutlet(context, id, outlet),
  );
}

function createOutlet(context: RequestContext, outlet: OutletInput): string {
  const { database, session } = context;
  // Null and `false` both pass, since a new outlet has no override to take away.
  if (outlet.priceOverride) requireOwnerForPriceOverride(context);
  ensureBranchCodeFree(context, outlet.code, null);
  const id = uuidV7();
  const now = nowIso();
  insertRow(database, 'locations', { id, ...outletColumns(outlet), created_at: now, updated_at: now });
  // The outlet's id is new, so a manager limited to certain outlets fails here. The row above is
  // then rolled back.
  checkOutletManager(database, outlet.managerUserId, id);
  writeAuditLog(database, session.userId, 'CREATE', 'locations', { entityId: id, after: auditedOutlet(outlet) });
  return id;
}

function updateOutlet(context: RequestContext, id: string, outlet: OutletInput): string {
  const { database, session } = context;
  const stored = requireOutletRow(database, id);
  const { name, type, code, address, phone } = stored;
  // Null means that the form said nothing of it. With 1 stored, `true` passes for anybody and
  // `false` takes the owner.
  if (outlet.priceOverride !== null && outlet.priceOverride !== (stored.price_override === 1)) {
    requireOwnerForPriceOverride(context);
  }
  ensureBranchCodeFree(context, outlet.code, stored);
  checkOutletManager(database, outlet.managerUserId, id);
  // Only the step from store to another type is guarded. This has to come before the update, while
  // a refusal costs nothing.
  if (type === 'STORE' && outlet.type !== 'STORE') requireNoOpenOrders(database, id);
  updateWhere(database, 'locations', outletColumns(outlet), 'id = ?', [id]);
  // Gets the row as it was before the update, next to the new address, so that the two can be
  // compared.
  moveBusinessWith(database, stored, outlet.address);
  writeAuditLog(database, session.userId, 'UPDATE', 'locations', {
    entityId: id,
    before: { name, type, code, address, phone },
    after: auditedOutlet(outlet),
  });
  return id;
}

/**
 * Leaves `priceOverride` out when it is null, so the log doesn't show a value that nobody gave.
 */
const auditedOutlet = ({ priceOverride, ...outlet }: OutletInput) => ({
  ...outlet,
  ...(priceOverride !== null && { priceOverride }),
});

/**
 * The code heads the outlet's document numbers. Numbers of outlets without a code begin with the prefix of their kind,
 * so a code like that would count into numbers that are taken.
 */
function ensureBranchCodeFree(context: RequestContext, code: string, stored: Row<'locations'> | null): void {
  // `code` has to come in capitals, as it is compared with `upper(code)`. IS NOT also works with
  // null: for a new outlet it holds for every id, where `<>` would match no row and find no
  // duplicate.
  const other = context.database.selectOne<{ name: string }>(
    'SELECT name FROM locations WHERE upper(code) = ? AND deleted_at IS NULL AND id IS NOT ? LIMIT 1',
    [code, stored?.id ?? null],
  );
  if (other) throw codeTaken(`Kode ${code} sudah dipakai lokasi "${other.name}"`);
  const invoicePrefix = requireBusinessProfile(context).invoice_prefix.toUpperCase();
  // An outlet stored with "wo" may keep WO, as capitals make them equal. A new outlet, or one
  // without a code, always counts as new here.
  const isNew = code !== stored?.code?.toUpperCase();
  if (isNew && ['INV', invoicePrefix, ...documentPrefixes].includes(code)) {
    throw codeTaken(`Kode ${code} sudah dipakai untuk nomor dokumen. Pilih kode lain.`);
  }
}

const codeTaken = (message: string) => new AppError('CODE_TAKEN', message, undefined, 'code');

function checkOutletManager(database: AppDatabase, userId: string | null, outletId: string): void {
  // An outlet may do without a manager.
  if (userId === null) return;
  const user = database.selectOne<{ active: number; deleted_at: string | null }>(
    'SELECT active, deleted_at FROM users WHERE id = ?',
    [userId],
  );
  if (!user || user.deleted_at !== null) throw notFoundError('Pengguna');
  if (user.active !== 1) throw invalidError('Penanggung jawab harus pengguna yang aktif', 'managerUserId');
  // Runs on every save that names a manager, changed or not, so one who has lost access must be
  // replaced before the outlet can be saved.
  if (!withinOutlets([outletId], allowedLocationIds(database, userId))) {
    throw invalidError('Penanggung jawab harus punya akses ke cabang ini', 'managerUserId');
  }
}

function requireOwnerForPriceOverride(context: RequestContext): void {
  if (currentOutletAccess(context).systemRole !== 'OWNER') {
    throw new AppError('FORBIDDEN', 'Hanya Pemilik yang bisa mengizinkan harga khusus cabang');
  }
}
