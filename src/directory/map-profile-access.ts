import { AppError } from '../core/errors.ts';
import { hasMultipleStores } from '../core/outlets.ts';
import type { RequestContext } from '../core/request-context.ts';
import { currentOutletAccess, withinOutlets } from '../staff/outlet-access.ts';

/** Why the signed-in user may not change how an outlet stands on the public map; null for who may. */
export function mapProfileDenial(context: RequestContext, locationId: string): string | null {
  const { systemRole, permissions, locationIds } = currentOutletAccess(context);
  if (!withinOutlets([locationId], locationIds)) return outsideAccess;
  const isAllowed =
    systemRole === 'OWNER' ||
    systemRole === 'MANAGER' ||
    permissions.includes('branches.manage') ||
    (permissions.includes('settings.manage') && !hasMultipleStores(context.database));
  return isAllowed ? null : 'Hanya Pemilik, Admin, atau Manajer cabang ini yang dapat mengubah profil peta';
}

export const outsideAccess = 'Cabang ini di luar akses Anda';

export function requireMapProfileAccess(context: RequestContext, locationId: string): void {
  const denial = mapProfileDenial(context, locationId);
  if (denial) throw new AppError('FORBIDDEN', denial);
}

/** Whoever may change a profile may also take an outlet off the map; to put it there is its owner's decision. */
export const mayListOutlets = (context: RequestContext): boolean => currentOutletAccess(context).systemRole === 'OWNER';
