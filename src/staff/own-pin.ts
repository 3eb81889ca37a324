/*
 * Replaces the PIN of the signed-in user once the present one has been proven. The checks and the
 * slow hashing come first; the new hash and its log entry are then written together or not at all.
 */
import { validatePinFormat } from '../core/account-checks.ts';
import { writeAuditLog } from '../core/audit.ts';
import { findRow, updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { fail, notFoundError } from '../core/errors.ts';
import { hashPinInBackground } from '../core/pin.ts';
import type { RequestContext } from '../core/request-context.ts';
import { requireRightPin } from './sign-in.ts';

/** Gives the signed-in user another PIN. Whoever finds the phone unlocked doesn't know the present one. */
export async function changeOwnPin(
  { database, session: { userId } }: RequestContext,
  currentPin: string,
  newPin: string,
): Promise<void> {
  validatePinFormat(newPin);
  const { username } = findRow(database, 'users', userId) ?? fail(notFoundError('Pengguna'));
  // Has to pass before anything is written: a wrong or locked PIN rejects here and leaves the old
  // hash in place.
  await requireRightPin(database, username, currentPin);
  // Hashed ahead of the transaction, whose callback is synchronous and can't await.
  const pinHash = await hashPinInBackground(newPin);
  runInTransaction(database, () => {
    updateWhere(database, 'users', { pin_hash: pinHash }, 'id = ?', [userId]);
    writeAuditLog(database, userId, 'CHANGE_PIN', 'users', { entityId: userId });
  });
}
