import { hasMultipleStores } from '../core/outlets.ts';
import type { RequestContext } from '../core/request-context.ts';
import { requireBusinessProfile } from '../core/settings.ts';
import { requireOutletRow } from '../store/outlet-row.ts';
import type { MapProfile } from './map-profile.ts';
import { mayListOutlets, requireMapProfileAccess } from './map-profile-access.ts';
import { outletMapProfile } from './outlet-profile.ts';
import { type OutletNames, outletPhone } from './outlet-summary.ts';

/** An outlet as its owner finds it when they decide what the public sees of it. */
export interface ProfileEditor extends OutletNames {
  outletId: string;
  outletType: string;
  profile: MapProfile;
  address: string | null;
  phone: string | null;
  openingHoursJson: string | null;
  /** Since when it stands on the map. */
  listedAt: string | null;
  /** The signed-in user may put it there. */
  mayList: boolean;
}

export function loadProfileEditor(context: RequestContext, locationId: string): ProfileEditor {
  const { database } = context;
  requireMapProfileAccess(context, locationId);
  const outlet = requireOutletRow(database, locationId, 'Cabang');
  const business = requireBusinessProfile(context);
  const severalOutlets = hasMultipleStores(database);
  return {
    outletId: outlet.id,
    outletName: outlet.name,
    outletType: outlet.type,
    businessName: business.name,
    severalOutlets,
    profile: outletMapProfile(database, outlet, business.business_type),
    // A single outlet is where the business is.
    address: outlet.address || (severalOutlets ? null : business.address),
    phone: outletPhone(outlet, business),
    openingHoursJson: outlet.opening_hours_json ?? business.opening_hours_json,
    listedAt: outlet.public_listed_at,
    mayList: mayListOutlets(context),
  };
}
