import { hasPermission } from '../core/access.ts';
import { fail, notFoundError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import { withinOutlets } from '../staff/outlet-access.ts';
import { positionLabel } from '../staff/positions.ts';
import { listUsers } from '../staff/staff-directory.ts';
import { listOutletRows, type OutletRow } from './outlet-list.ts';

export interface OutletForm {
  /** Null for a new one. */
  outlet: OutletRow | null;
  /** Who can answer for it. */
  managers: { id: string; name: string }[];
}

export function loadOutletForm(context: RequestContext, id: string | null): OutletForm {
  const outlet =
    id === null
      ? null
      : (listOutletRows(context.database).find((row) => row.id === id) ?? fail(notFoundError('Lokasi')));
  return { outlet, managers: managerChoices(context, outlet) };
}

/** Staff who work there, and whoever has answered for it so far: what the form shows is what it saves. */
function managerChoices(context: RequestContext, outlet: OutletRow | null): OutletForm['managers'] {
  const staff = hasPermission(context, 'users.manage') ? listUsers(context) : [];
  const choices = staff
    .filter(({ active, locationIds }) => active && withinOutlets(outlet && [outlet.id], locationIds))
    .map(({ id, name, systemRole, roleName }) => ({ id, name: `${name} · ${positionLabel(systemRole, roleName)}` }));
  const present = outlet?.manager_user_id ?? null;
  if (present === null || choices.some(({ id }) => id === present)) return choices;
  return [{ id: present, name: outlet?.managerName ?? '-' }, ...choices];
}
