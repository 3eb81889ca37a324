import type { AppDatabase } from '../../core/database/database.ts';
import { isModuleOn } from '../../core/settings.ts';
import { resolveMergedCustomer } from '../merged-customers.ts';
import { normalizeCode } from './loyalty-settings.ts';

/** Whose member card it is, by its scanned or typed number. */
export function findMemberByCode(database: AppDatabase, code: string): { id: string; name: string } | null {
  const memberNo = normalizeCode(code);
  if (memberNo === '' || !isModuleOn(database, 'loyalty')) return null;
  const holder = database.selectOne<{ id: string }>(
    'SELECT id FROM customers WHERE deleted_at IS NULL AND upper(member_no) = ?',
    [memberNo],
  );
  if (!holder) return null;
  return database.selectOne('SELECT id, name FROM customers WHERE deleted_at IS NULL AND id = ?', [
    resolveMergedCustomer(database, holder.id),
  ]);
}
