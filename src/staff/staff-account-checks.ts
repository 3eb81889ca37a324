import type { AppDatabase } from '../core/database/database.ts';
import { invalidError, validationError } from '../core/errors.ts';
import { toInternationalPhone } from '../core/phone.ts';

export function requireStaffName(text: string): string {
  const name = text.trim();
  if (name === '') throw validationError('Nama wajib diisi', 'name');
  return name;
}

/** Staff are known by their numbers outside this app: two who work here can't share one. */
export function ensureStaffPhoneUnique(database: AppDatabase, phone: string | null, exceptId: string | null): void {
  const number = toInternationalPhone(phone);
  if (number === null) return;
  const other = database
    .selectAll<{ id: string; name: string; phone: string }>(
      'SELECT id, name, phone FROM users WHERE deleted_at IS NULL AND active = 1 AND phone IS NOT NULL ORDER BY created_at, id',
    )
    .find((user) => user.id !== exceptId && toInternationalPhone(user.phone) === number);
  if (other) throw invalidError(`No. HP sudah dipakai staf "${other.name}"`, 'phone');
}

/** Nobody could give rights back in a store without owners. */
export function ensureActiveOwnerRemains(database: AppDatabase, userId: string, roleId: string, active: boolean): void {
  const owner = database.selectOne<{ id: string }>("SELECT id FROM roles WHERE system_role = 'OWNER' LIMIT 1");
  if (owner === null || (active && roleId === owner.id)) return;
  const other = database.selectOne(
    'SELECT id FROM users WHERE role_id = ? AND active = 1 AND id <> ? AND deleted_at IS NULL',
    [owner.id, userId],
  );
  if (other === null) throw invalidError('Harus ada minimal satu Pemilik yang aktif');
}

/** The list as accounts store it. Outlets that were deleted since may stay in it. */
export function validateOutletIds(database: AppDatabase, ids: readonly string[] | null): string | null {
  if (ids === null) return null;
  const known = new Set(database.selectAll<{ id: string }>('SELECT id FROM locations').map(({ id }) => id));
  const chosen = [...new Set(ids)];
  if (!chosen.every((id) => known.has(id))) throw invalidError('Cabang tidak ditemukan');
  return JSON.stringify(chosen);
}
