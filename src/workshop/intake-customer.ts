import { requirePermission } from '../core/access.ts';
import { writeAuditLog } from '../core/audit.ts';
import { walkInCustomer } from '../core/config/walk-in-customer.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { findRow, insertRow, updateWhere } from '../core/database/rows.ts';
import { validationError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import { trimOrNull } from '../core/texts.ts';
import { nowIso } from '../core/time.ts';
import { createCustomer } from '../customers/customer-save.ts';
import { resolveMergedCustomer } from '../customers/merged-customers.ts';
import { findPhoneOwner } from '../customers/same-phone.ts';

interface IntakeOwner {
  /** Somebody who was chosen among the known customers. */
  customerId: string | null;
  ownerName: string | null;
  ownerPhone: string | null;
}

/** Whose order it becomes when a vehicle comes in. Without a word about that, it is its known owner's. */
export function resolveIntakeCustomer(
  context: RequestContext,
  { customerId, ownerName, ownerPhone }: IntakeOwner,
  knownOwnerId: string | null,
): string {
  const { database } = context;
  if (customerId) return customerId;
  const name = trimOrNull(ownerName);
  const phone = trimOrNull(ownerPhone);
  // Whoever has the number is known, however the name is spelt today.
  const known = phone && findPhoneOwner(database, phone);
  if (known) return known.id;
  if (name) {
    requirePermission(context, 'customers.manage');
    return createCustomer(context, { name, phone });
  }
  if (phone) throw validationError('Isi nama pemilik untuk nomor HP ini', 'ownerName');
  return findLiveOwner(database, knownOwnerId) ?? ensureWalkInCustomer(context);
}

function findLiveOwner(database: AppDatabase, ownerId: string | null): string | null {
  const owner =
    ownerId &&
    database.selectOne<{ id: string }>('SELECT id FROM customers WHERE id = ? AND deleted_at IS NULL', [
      resolveMergedCustomer(database, ownerId),
    ]);
  return owner ? owner.id : null;
}

/** The customer of everybody who gives no name; comes back where somebody has deleted it. */
function ensureWalkInCustomer({ database, session }: RequestContext): string {
  const { id, name } = walkInCustomer;
  const stored = findRow(database, 'customers', id);
  if (stored?.deleted_at === null) return id;
  const now = nowIso();
  if (stored) {
    updateWhere(database, 'customers', { deleted_at: null, merged_into: null }, 'id = ?', [id]);
  } else {
    insertRow(database, 'customers', { id, name, created_at: now, updated_at: now });
  }
  writeAuditLog(database, session.userId, 'CREATE', 'customers', {
    entityId: id,
    after: { name },
    note: `${name} (order tanpa nama)`,
  });
  return id;
}
