import type { RequestContext } from '../core/request-context.ts';
import { positionLabel } from '../staff/positions.ts';

/** Somebody who can be given work. */
export interface AssignableStaff {
  id: string;
  /** "Joko · Mekanik" */
  name: string;
}

/** Mechanics first. In a small workshop the owner works too. */
export const workshopMechanics = ({ database }: RequestContext): AssignableStaff[] =>
  database
    .selectAll<{ id: string; name: string; systemRole: string | null; roleName: string }>(
      `SELECT u.id, u.name, r.system_role AS systemRole, r.name AS roleName FROM users u JOIN roles r ON r.id = u.role_id
       WHERE u.deleted_at IS NULL AND u.active = 1 ORDER BY r.system_role IS NOT 'PETUGAS', u.name COLLATE NOCASE`,
    )
    .map(({ id, name, systemRole, roleName }) => ({ id, name: `${name} · ${positionLabel(systemRole, roleName)}` }));
