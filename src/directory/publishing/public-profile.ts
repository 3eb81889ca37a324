/*
 * Builds what the public directory is told of the business and its outlets. `buildPublicProfile`
 * reads the rows and the time of the latest price change, then hands them to `publicProfileOf`,
 * which queries nothing itself and gets prices through a callback. Outlets and columns keep a
 * fixed order, so that unchanged data gives the same result when compared.
 */
import * as v from 'valibot';
import type { AppDatabase } from '../../core/database/database.ts';
import { appIdentity } from '../../core/identity.ts';
import { readJson } from '../../core/json.ts';
import type { Row } from '../../core/schema/contract.ts';
import type { PublicOutlet, PublicPrice, PublicProfileRequest } from '../../core/server-api/directory.ts';
import { outletPhone } from '../outlet-summary.ts';
import { publicPricesOf } from './public-prices.ts';

type Outlet = Row<'locations'>;

/** All that the public directory is told of an outlet. The order counts: a profile that reads alike isn't sent again. */
const publicColumns = [
  'public_listed',
  'public_group',
  'public_types_json',
  'public_extra_types_json',
  'public_category_suggestion',
  'public_name',
  'public_description',
  'public_hide_exact',
  'service_modes_json',
  'class_formats_json',
  'service_radius_m',
  'service_areas_json',
  'country_code',
  'region_id',
  'region_code',
  'region_name',
  'city_id',
  'city_code',
  'city_name',
  'area_id',
  'area_code',
  'area_name',
  'subarea_id',
  'subarea_code',
  'subarea_name',
  'postal_code',
  'address_landmark',
  'location_source',
  'location_accuracy_m',
  'whatsapp',
  'social_json',
  'amenities_json',
  'temp_closed_until',
  'temp_closed_note',
  'public_listed_at',
  'public_listed_by',
  'timezone',
  'name',
  'type',
  'address',
  'phone',
  'opening_hours_json',
  'latitude_e6',
  'longitude_e6',
  'public_consent_version',
] as const satisfies readonly (keyof Outlet)[];

/** What the directory gets to know of the store; null before there is one. */
export function buildPublicProfile(database: AppDatabase): PublicProfileRequest | null {
  const business = database.selectOne<Row<'business_profile'>>('SELECT * FROM business_profile LIMIT 1');
  if (!business) return null;
  const outlets = database.selectAll<Outlet>('SELECT * FROM locations WHERE deleted_at IS NULL ORDER BY id');
  // One stamp for all public items is enough, since it goes into the `updatedAt` of each outlet.
  const prices = database.selectOne<{ changedAt: string | null }>(
    'SELECT max(updated_at) AS changedAt FROM items WHERE public_price = 1 AND deleted_at IS NULL',
  );
  return publicProfileOf(business, outlets, prices?.changedAt ?? '', (id) => publicPricesOf(database, id));
}

export function publicProfileOf(
  business: Row<'business_profile'>,
  outlets: readonly Outlet[],
  pricesChangedAt: string,
  pricesOf: (locationId: string) => PublicPrice[],
): PublicProfileRequest {
  const openingHours = readJson(business.opening_hours_json, v.unknown());
  // Warehouses and inactive outlets don't count: one active store beside one warehouse gives
  // false.
  const severalOutlets = outlets.filter(({ type, active }) => type === 'STORE' && active === 1).length > 1;
  return {
    app: appIdentity.app,
    appVersion: appIdentity.version,
    business: {
      name: business.name,
      ...(business.business_type && { businessType: business.business_type }),
      ...(business.timezone && { timezone: business.timezone }),
      ...(openingHours !== null && { openingHours }),
      paymentMethods: [],
      severalOutlets,
    },
    outlets: outlets.map((outlet): PublicOutlet => {
      const locationId = outlet.id;
      // The latest of the three, sorted as text, which needs stamps of the same ISO form. With the
      // outlet changed on 2026-03-01, the prices on 03-02 and the business on 03-04, this is
      // 03-04.
      const updatedAt = [outlet.updated_at, business.updated_at, pricesChangedAt].sort().at(-1) as string;
      // An outlet that can't be listed still gets an entry, without profile or prices, so that the
      // receiver learns that it is off.
      if (!isOutletListable(outlet)) return { locationId, updatedAt, listed: false };
      const shown = { ...outlet, phone: outletPhone(outlet, business) };
      // Copies the named columns and no others: a column added to the table isn't published until
      // it is added to the list too.
      const profile = Object.fromEntries(publicColumns.map((column) => [column, shown[column]]));
      return { locationId, updatedAt, listed: true, profile, prices: pricesOf(locationId) };
    }),
  };
}

const isOutletListable = (outlet: Outlet): boolean =>
  outlet.public_listed === 1 && outlet.type !== 'WAREHOUSE' && outlet.active === 1 && outlet.archived_at === null;
