import type { AppDatabase } from '../core/database/database.ts';
import { currentLocationIdOrNull } from '../core/location.ts';
import { hasMultipleStores, listLocations, openStores } from '../core/outlets.ts';
import type { RequestContext } from '../core/request-context.ts';
import { findOutletRow } from '../store/outlet-row.ts';
import { publicMapStatusText } from '../store/outlet-text.ts';
import { mapProfileDenial } from './map-profile-access.ts';

/** How an outlet stands on the public map, in a line. */
export interface MapStatus {
  outletId: string;
  outletName: string;
  severalOutlets: boolean;
  isListed: boolean;
  text: string;
}

/**
 * For who may change it; null for anybody else. Without an id it is about the outlet that stands for the whole business
 * on this device.
 */
export function loadMapStatus(context: RequestContext, locationId: string | null): MapStatus | null {
  const { database } = context;
  const outlet = findOutletRow(database, locationId ?? ownStoreId(database) ?? '');
  if (!outlet || mapProfileDenial(context, outlet.id) !== null) return null;
  return {
    outletId: outlet.id,
    outletName: outlet.name,
    severalOutlets: hasMultipleStores(database),
    isListed: outlet.public_listed === 1,
    text: publicMapStatusText(outlet),
  };
}

/** The outlets whose public page the user may change. */
export const listMapOutlets = (context: RequestContext): string[] =>
  listLocations(context.database, { storesOnly: true })
    .map(({ id }) => id)
    .filter((id) => mapProfileDenial(context, id) === null);

/** The only open outlet, or of several the one in which the device works. */
function ownStoreId(database: AppDatabase): string | undefined {
  const stores = openStores(database);
  const current = currentLocationIdOrNull(database);
  return (stores.length === 1 ? stores[0] : stores.find(({ id }) => id === current))?.id;
}
