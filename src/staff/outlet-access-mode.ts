import type { LocationRecord } from '../core/outlets.ts';

/** How the staff form asks for a person's outlets: all and future ones, some, or exactly one. */
export type OutletAccessMode = 'ALL' | 'SELECTED' | 'SINGLE';

export function outletAccessMode(locationIds: readonly string[] | null): OutletAccessMode {
  if (locationIds === null || locationIds.length === 0) return 'ALL';
  return locationIds.length === 1 ? 'SINGLE' : 'SELECTED';
}

/** What the signed-in user can give to somebody else. */
export interface GivableOutlets {
  outlets: readonly LocationRecord[];
  allOutlets: boolean;
}

/** Where a new staff member works unless the form says otherwise; asked again whenever the role changes. */
export function defaultAccessForRole(
  systemRole: string | null,
  { outlets, allOutlets }: GivableOutlets,
  chosenOutletId: string,
): { accessMode: OutletAccessMode; outletId: string } {
  const leadsStore = systemRole === 'OWNER' || systemRole === 'ADMIN';
  const isGivable = outlets.some(({ id }) => id === chosenOutletId);
  return {
    accessMode: leadsStore && allOutlets ? 'ALL' : 'SINGLE',
    outletId: isGivable ? chosenOutletId : (outlets[0]?.id ?? chosenOutletId),
  };
}
