/*
 * Checks that the signed-in user has the system role OWNER and that the typed PIN fits that user's
 * own hash. It returns nothing and throws on the first check that fails, so callers run it ahead
 * of their writes.
 */
import { AppError, validationError } from '../core/errors.ts';
import { verifyPin } from '../core/pin.ts';
import { notePinAnswer, requireUnlocked } from '../core/pin-attempts.ts';
import type { RequestContext } from '../core/request-context.ts';

/** An outlet is put away by its owner alone, and not by whoever finds the owner's phone unlocked. */
export function verifyOwnerPin({ database, session }: RequestContext, pin: string): void {
  if (pin === '') throw validationError('Isi PIN Pemilik', 'pin');
  const user = database.selectOne<{ username: string; pin_hash: string; system_role: string | null }>(
    'SELECT u.username, u.pin_hash, r.system_role FROM users u JOIN roles r ON r.id = u.role_id WHERE u.id = ?',
    [session.userId],
  );
  // A user whose row or role isn't found gives no row at all, and is refused here like any other
  // who is not the owner.
  if (user?.system_role !== 'OWNER') throw new AppError('FORBIDDEN', 'Hanya Pemilik yang bisa mengarsipkan cabang');
  requireUnlocked(database, user.username);
  const isRight = verifyPin(pin, user.pin_hash);
  notePinAnswer(database, user.username, isRight);
  if (!isRight) throw new AppError('PIN_INVALID', 'PIN Pemilik salah', undefined, 'pin');
}
