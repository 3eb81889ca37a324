import { statusesSql, unfinishedStatuses } from '../core/order-statuses.ts';
import type { RequestContext } from '../core/request-context.ts';
import { isDeclinedSql } from '../service_orders/line-approvals.ts';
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

/** "B 1234 XYZ (WO-1)" of each order on which somebody still has work to do. */
export const unfinishedWorkOf = ({ database }: RequestContext, userId: string): string[] =>
  database
    .selectAll<{ name: string }>(
      `SELECT trim(coalesce(o.details_json ->> '$.plate', '') || ' (' || o.number || ')') AS name FROM service_orders o
       WHERE o.status IN ${statusesSql(unfinishedStatuses)} AND (o.assignee_user_id = ?1 OR EXISTS (
         SELECT 1 FROM service_order_lines l WHERE l.order_id = o.id AND l.staff_user_id = ?1 AND NOT ${isDeclinedSql}))
       ORDER BY o.received_at`,
      [userId],
    )
    .map(({ name }) => name);
