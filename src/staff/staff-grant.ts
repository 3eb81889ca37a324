import { AppError } from '../core/errors.ts';
import { exceedsRights, type UserRoleInfo, withinOutlets } from './outlet-access.ts';
import type { RoleRecord } from './roles.ts';

/** What an account lets its owner do, and where. */
export interface StaffGrant {
  role: RoleRecord;
  /** Null means every outlet, also future ones. */
  locationIds: readonly string[] | null;
}

/**
 * Nobody gives somebody else more rights or outlets than they hold themselves, or changes the account of who has more.
 * Only owners touch owners. A new account has no grant yet.
 */
export function checkStaffGrant(editor: UserRoleInfo, wanted: StaffGrant, present: StaffGrant | null): void {
  if (editor.systemRole === 'OWNER') return;
  const refuse = (message: string) => {
    throw new AppError('FORBIDDEN', message);
  };
  if (present) {
    if (present.role.systemRole === 'OWNER') refuse('Akun Pemilik hanya bisa diubah oleh Pemilik');
    if (exceedsRights(present.role.permissions, editor)) {
      refuse('Anda tidak bisa mengubah akun yang haknya lebih tinggi dari Anda');
    }
    if (!withinOutlets(present.locationIds, editor.locationIds)) {
      refuse('Akun ini bekerja di cabang di luar akses Anda');
    }
  }
  if (wanted.role.systemRole === 'OWNER') refuse('Hanya Pemilik yang bisa memberi peran Pemilik');
  if (exceedsRights(wanted.role.permissions, editor)) refuse('Peran itu punya hak yang tidak Anda miliki');
  if (!withinOutlets(wanted.locationIds, editor.locationIds)) {
    refuse('Anda hanya bisa memberi akses ke cabang yang menjadi tanggung jawab Anda');
  }
}
