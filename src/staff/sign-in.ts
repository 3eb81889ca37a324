import { allowedLocationIds } from '../core/access.ts';
import { normalizeUsername } from '../core/account-checks.ts';
import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { updateKeepingTime } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { AppError } from '../core/errors.ts';
import { clearManagedOutlet, currentLocationIdOrNull } from '../core/location.ts';
import { verifyPinInBackground } from '../core/pin.ts';
import { notePinAnswer, requireUnlocked, seemsForgotten } from '../core/pin-attempts.ts';
import type { AppServices } from '../core/services.ts';
import { loadUserSession, type UserSession } from '../core/session.ts';
import { daysAgo, nowIso } from '../core/time.ts';
import { setSignedInSession } from './signed-in-session.ts';

export interface SignInUser {
  id: string;
  name: string;
  username: string;
  /** Whether to say what to do about a forgotten PIN. */
  hasForgottenPin: boolean;
}

/** Who may work at this device's outlet, to pick from. */
export function listSignInUsers({ database }: AppServices): SignInUser[] {
  return database
    .selectAll<Omit<SignInUser, 'hasForgottenPin'>>(
      'SELECT id, name, username FROM users WHERE active = 1 AND deleted_at IS NULL ORDER BY name COLLATE NOCASE',
    )
    .filter((user) => requireAssignedOutlet(database, user.id) === null)
    .map((user) => ({ ...user, hasForgottenPin: seemsForgotten(database, user.username) }));
}

/** Who was switched off in the last month and may look for their name here. */
export function listSwitchedOffUsers({ database }: AppServices): string[] {
  return database
    .selectAll<{ id: string; name: string }>(
      'SELECT id, name FROM users WHERE active = 0 AND deleted_at IS NULL AND updated_at > ? ORDER BY name COLLATE NOCASE',
      [daysAgo(30)],
    )
    .filter(({ id }) => requireAssignedOutlet(database, id) === null)
    .map(({ name }) => name);
}

export async function signIn(services: AppServices, typedUsername: string, pin: string): Promise<UserSession> {
  const { database, serverAccess } = services;
  const user = await requireRightPin(database, normalizeUsername(typedUsername), pin);

  // Whoever comes next works at the device's own outlet, and is judged by that one.
  clearManagedOutlet(database);
  const refusal = requireAssignedOutlet(database, user.id);
  if (refusal) throw refusal;
  runInTransaction(database, () => {
    updateKeepingTime(database, 'users', { last_login_at: nowIso() }, 'id = ?', [user.id]);
    writeAuditLog(database, user.id, 'LOGIN', 'users', { entityId: user.id });
  });
  // From now on the phone may be in anybody's hands.
  if (serverAccess.mayRenewOwnerPin()) serverAccess.saveToken(serverAccess.apiToken());
  const session = loadUserSession(database, user.id);
  setSignedInSession(services, session);
  return session;
}

/** The account that name and PIN belong to. Wrong answers count, whatever was asked for. */
export async function requireRightPin(database: AppDatabase, username: string, pin: string): Promise<{ id: string }> {
  requireUnlocked(database, username);
  const user = database.selectOne<{ id: string; pin_hash: string }>(
    'SELECT id, pin_hash FROM users WHERE username = ? AND active = 1 AND deleted_at IS NULL',
    [username],
  );
  const isRight = user !== null && (await verifyPinInBackground(pin, user.pin_hash));
  notePinAnswer(database, username, isRight);
  if (!isRight) throw new AppError('LOGIN_FAILED', 'Username atau PIN salah');
  return user;
}

/** After accounts or roles have changed: whoever works here goes on with the rights of now, or not at all. */
export function renewSession(services: AppServices): void {
  const { database, session } = services;
  if (!session) return;
  const mayStay = listSignInUsers(services).some(({ id }) => id === session.userId);
  setSignedInSession(services, mayStay ? loadUserSession(database, session.userId) : null);
}

export function signOut(services: AppServices): void {
  setSignedInSession(services, null);
}

/** The refusal for a user who isn't assigned to this device's outlet, or null; the caller decides whether to throw it. */
function requireAssignedOutlet(database: AppDatabase, userId: string): AppError | null {
  const allowed = allowedLocationIds(database, userId);
  const current = currentLocationIdOrNull(database);
  if (allowed === null || current === null || allowed.includes(current)) return null;
  const outlet = database.selectOne<{ name: string }>('SELECT name FROM locations WHERE id = ?', [current]);
  return new AppError(
    'LOCATION_NOT_ALLOWED',
    `Anda tidak ditugaskan di cabang "${outlet?.name || 'ini'}". Hubungi pemilik untuk mengatur cabang penempatan.`,
  );
}
