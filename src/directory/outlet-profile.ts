/*
 * Decides whether an outlet's profile is read from its row or put together from what the store has
 * set up. A guess is built in layers: the blank profile for the kind of business, then the types
 * by the trade's own setting, then the ways of serving and the point that the row already has.
 * Nothing is written here, so the guess follows the settings until a profile is saved.
 */
import type { AppDatabase } from '../core/database/database.ts';
import type { Row } from '../core/schema/contract.ts';
import { tripServiceSettings } from '../service_orders/other-trades/trip-fees.ts';
import { type MapProfile, mapProfileFromRow } from './map-profile.ts';
import { newMapProfile } from './new-profile.ts';
import { categoryPreset } from './other-trades/category-presets.ts';

/** How an outlet stands on the map, or would stand there by what the store has told of itself. */
export const outletMapProfile = (
  database: AppDatabase,
  outlet: Row<'locations'>,
  businessType: string | null,
): MapProfile =>
  hasSavedMapProfile(outlet) ? mapProfileFromRow(outlet) : defaultMapProfile(database, outlet, businessType);

/**
 * One filled column is enough, and the guess is then dropped as a whole, not field by field. The
 * coordinates don't count, as an outlet can have a point before it has a profile.
 */
const hasSavedMapProfile = (outlet: Row<'locations'>): boolean =>
  outlet.public_listed === 1 ||
  [outlet.public_group, outlet.public_types_json, outlet.country_code, outlet.service_modes_json].some(
    (value) => value !== null,
  );

function defaultMapProfile(database: AppDatabase, outlet: Row<'locations'>, businessType: string | null): MapProfile {
  const { latitude_e6: latitudeE6, longitude_e6: longitudeE6 } = outlet;
  // The order matters, as later fields win. A preset of null spreads to nothing and leaves the
  // first guess as it is.
  return {
    ...newMapProfile(businessType),
    ...categoryPreset(database, businessType),
    serviceModes: usualServiceModes(database, businessType),
    // Who buys for others works from home.
    hideExact: businessType === 'JASTIP',
    latitudeE6,
    longitudeE6,
    // Staff may have sent the point before there was a profile.
    locationSource: latitudeE6 === null ? null : (outlet.location_source ?? 'MANUAL'),
    locationAccuracyM: outlet.location_accuracy_m,
  };
}

function usualServiceModes(database: AppDatabase, businessType: string | null): string[] {
  if (businessType === 'JASTIP') return ['ONLINE', 'DELIVERY'];
  if (businessType === 'CATERING') return ['DELIVERY', 'PICKUP'];
  if (businessType !== 'LAUNDRY') return ['IN_STORE'];
  const { mode } = tripServiceSettings(database);
  // PICKUP gives IN_STORE and PICKUP, BOTH adds the two ways, and NONE leaves IN_STORE alone.
  return ['IN_STORE', ...['PICKUP', 'DELIVERY'].filter((way) => mode === way || mode === 'BOTH')];
}
