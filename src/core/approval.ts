import { sessionHasPermission } from './access.ts';
import { normalizeUsername } from './account-checks.ts';
import type { Permission } from './config/roles.ts';
import { findRow } from './database/rows.ts';
import { AppError } from './errors.ts';
import { readTexts } from './json.ts';
import { verifyPin } from './pin.ts';
import { notePinAnswer, requireUnlocked } from './pin-attempts.ts';
import type { Row } from './schema/contract.ts';
import type { AppServices } from './services.ts';

/** What a supervisor types on the spot to allow one action. It travels with that call and is never kept. */
export interface SupervisorApproval {
  username: string;
  pin: string;
}

/**
 * The id of the person who answers for the action: the signed-in user when the right is there, otherwise the
 * supervisor who approves. That one may also approve where nobody is signed in.
 */
export function requireSupervisorApproval(
  { database, session }: Pick<AppServices, 'database' | 'session'>,
  permission: Permission,
  approval: SupervisorApproval | null,
  refusal = 'Tindakan ini memerlukan otorisasi supervisor',
): string {
  if (session && sessionHasPermission(session, permission)) return session.userId;
  if (!approval) throw new AppError('APPROVAL_REQUIRED', refusal);
  const username = normalizeUsername(approval.username);
  requireUnlocked(database, username);
  const supervisor = database.selectOne<Row<'users'>>(
    'SELECT * FROM users WHERE username = ? AND active = 1 AND deleted_at IS NULL',
    [username],
  );
  const isRight = supervisor !== null && verifyPin(approval.pin, supervisor.pin_hash);
  notePinAnswer(database, username, isRight);
  if (!isRight) {
    throw new AppError('APPROVAL_INVALID', 'Username atau PIN supervisor salah', undefined, 'approval.pin');
  }
  const role = findRow(database, 'roles', supervisor.role_id);
  if (role?.system_role !== 'OWNER' && !readTexts(role?.permissions_json).includes(permission)) {
    throw new AppError('FORBIDDEN', 'Supervisor tersebut tidak memiliki hak untuk menyetujui tindakan ini');
  }
  return supervisor.id;
}
