/*
 * Writes users and outlets straight into a test store's tables and switches who is signed in. An
 * id given by adding a user is what the switch takes, and work done through the store afterwards
 * runs under that session.
 */
import type { SystemRole } from '../core/config/roles.ts';
import { insertRow } from '../core/database/rows.ts';
import { uuidV7 } from '../core/ids.ts';
import type { RowChange } from '../core/schema/contract.ts';
import { loadUserSession } from '../core/session.ts';
import { nowIso } from '../core/time.ts';
import { type TestStore, testPinHash } from './test-store.ts';

export function roleIdOf({ database }: TestStore, role: SystemRole): string {
  const row = database.selectOne<{ id: string }>('SELECT id FROM roles WHERE system_role = ?', [role]);
  return (row as { id: string }).id;
}

/** Adds somebody who signs in with the name in small letters and the test PIN, and gives the id. */
export function addStaff(store: TestStore, name: string, role: SystemRole, change: RowChange<'users'> = {}): string {
  const id = uuidV7();
  const now = nowIso();
  // The change is spread last, so a role_id in it wins over the role, which is still looked up.
  insertRow(store.database, 'users', {
    id,
    name,
    username: name.toLowerCase(),
    pin_hash: testPinHash,
    role_id: roleIdOf(store, role),
    created_at: now,
    updated_at: now,
    ...change,
  });
  return id;
}

/** Puts somebody else behind the counter, without a PIN. */
export function workAs({ services, database }: TestStore, userId: string): void {
  // The store's context is worked out anew at each read, so it follows this session; the previous
  // one isn't put back.
  services.session = loadUserSession(database, userId);
}

export function addOutlet({ database }: TestStore, name: string, change: RowChange<'locations'> = {}): string {
  const id = uuidV7();
  const now = nowIso();
  // One timestamp serves both columns unless the change replaces either.
  insertRow(database, 'locations', { id, name, created_at: now, updated_at: now, ...change });
  return id;
}
