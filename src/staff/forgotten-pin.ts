import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { fail, notFoundError } from '../core/errors.ts';
import { notePinAnswer } from '../core/pin-attempts.ts';

export interface Owner {
  id: string;
  name: string;
  username: string;
}

/** Who owns the store and can sign in. */
export const listOwners = (database: AppDatabase): Owner[] =>
  database.selectAll(
    `SELECT u.id, u.name, u.username FROM users u JOIN roles r ON r.id = u.role_id
     WHERE r.system_role = 'OWNER' AND u.active = 1 AND u.deleted_at IS NULL ORDER BY u.name COLLATE NOCASE`,
  );

/** Lets an owner in again whose PIN nobody knows any more. Whether somebody may do that is the caller's rule. */
export function replaceOwnerPin(database: AppDatabase, ownerId: string, pinHash: string, note: string): void {
  runInTransaction(database, () => {
    const owner = listOwners(database).find(({ id }) => id === ownerId) ?? fail(notFoundError('Pemilik'));
    updateWhere(database, 'users', { pin_hash: pinHash }, 'id = ?', [ownerId]);
    notePinAnswer(database, owner.username, true);
    writeAuditLog(database, null, 'UPDATE_RESET_PIN', 'users', {
      entityId: ownerId,
      note,
    });
  });
}
