import type { LocationRecord } from '../core/outlets.ts';
import { namesText } from '../core/texts.ts';

/** How the staff form asks for a person's outlets: all and future ones, some, or exactly one. */
export type OutletAccessMode = 'ALL' | 'SELECTED' | 'SINGLE';

export function outletAccessMode(locationIds: readonly string[] | null): OutletAccessMode {
  if (locationIds === null || locationIds.length === 0) return 'ALL';
  return locationIds.length === 1 ? 'SINGLE' : 'SELECTED';
}

/** What somebody has chosen in the staff form. */
export interface OutletAccess {
  accessMode: OutletAccessMode;
  /** What is ticked when some outlets are chosen. */
  locationIds: readonly string[];
  /** What is chosen when it is a single outlet. */
  outletId: string;
}

/** The outlets that the form stands for; null means every outlet, also future ones. */
export function outletIdsFromForm({ accessMode, locationIds, outletId }: OutletAccess): readonly string[] | null {
  if (accessMode === 'ALL') return null;
  return accessMode === 'SELECTED' ? locationIds : [outletId];
}

/** The same for people: "Pusat dan Timur" */
export function outletsText(access: OutletAccess, outlets: readonly LocationRecord[]): string {
  const ids = outletIdsFromForm(access);
  return ids ? namesText(outlets.filter(({ id }) => ids.includes(id)).map(({ name }) => name)) : 'semua cabang';
}

/** What the signed-in user can give to somebody else. */
export interface GivableOutlets {
  outlets: readonly LocationRecord[];
  allOutlets: boolean;
}

/** Where a new staff member works unless the form says otherwise; asked again whenever the role changes. */
export function defaultAccessForRole(
  systemRole: string | null,
  givable: GivableOutlets,
  chosenOutletId: string,
): Pick<OutletAccess, 'accessMode' | 'outletId'> {
  const leadsStore = systemRole === 'OWNER' || systemRole === 'ADMIN';
  return {
    accessMode: leadsStore && givable.allOutlets ? 'ALL' : 'SINGLE',
    outletId: offeredOutletId(givable, chosenOutletId),
  };
}

/** What the choice of a single outlet shows: one that was closed since gives way to the first that is open. */
export const offeredOutletId = ({ outlets }: GivableOutlets, wantedId: string): string =>
  outlets.some(({ id }) => id === wantedId) ? wantedId : (outlets[0]?.id ?? wantedId);
