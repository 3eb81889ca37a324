/*
 * Translates between the flat columns of a locations row and the nested profile of an outlet.
 * Reading is lenient: empty texts become null, broken lists become empty and numbers become whole
 * or null, so that a row damaged elsewhere still gives a profile. Writing tidies: it trims texts,
 * gives emptiness a single stored form and works out some values anew. Both directions must agree
 * on what counts as empty, or a saved profile would read back differently. Nothing here touches
 * the database; callers bring the row and store the columns.
 */
import * as v from 'valibot';
import { isIndonesia } from '../core/formats.ts';
import { filledText, orUndefined, readJson, readTexts } from '../core/json.ts';
import { normaliseWhatsapp } from '../core/phone.ts';
import type { Row } from '../core/schema/contract.ts';
import { trimOrNull } from '../core/texts.ts';
import { type RegionLevel, timezoneForRegionCode } from './regions/region-code.ts';

/** A province, city, district or village. Its code is empty where only the id is known. */
export interface RegionRef {
  id: string | null;
  code: string;
  name: string;
}

/**
 * An empty account reads as undefined instead of failing the whole object, so a blank instagram
 * doesn't cost the outlet its website.
 */
const socialAccount = orUndefined(filledText);
/**
 * Keys that aren't named here, such as "telegram", are dropped on reading, and socialToJson writes
 * just these three.
 */
const socialShape = v.object({ instagram: socialAccount, tiktok: socialAccount, website: socialAccount });

/** What the public sees of an outlet, as other programs and the activity log know it. */
export interface MapProfile {
  listed: boolean;
  group: string | null;
  types: string[];
  extraTypes: string[];
  categorySuggestion: string | null;
  name: string | null;
  description: string | null;
  hideExact: boolean;
  serviceModes: string[];
  classFormats: string[];
  serviceRadiusM: number | null;
  serviceAreas: string[];
  countryCode: string | null;
  region: RegionRef | null;
  city: RegionRef | null;
  area: RegionRef | null;
  subarea: RegionRef | null;
  postalCode: string | null;
  landmark: string | null;
  /**
   * Millionths of a degree as a whole number: -6.914744 is -6914744.
   */
  latitudeE6: number | null;
  longitudeE6: number | null;
  locationSource: string | null;
  /**
   * In whole metres. It belongs to a point that the device gave; a place typed over it has null.
   */
  locationAccuracyM: number | null;
  /**
   * Stored in international form where it can be read as a number: "0812-3456-7890" becomes
   * "+6281234567890". Otherwise it is kept as typed, only trimmed.
   */
  whatsapp: string | null;
  social: v.InferOutput<typeof socialShape> | null;
  amenities: string[];
  tempClosedUntil: string | null;
  tempClosedNote: string | null;
  /**
   * For Indonesia a value set here is passed over on writing, since the region's code decides.
   */
  timezone: string | null;
}

/**
 * Flags are compared with exactly 1, so that null or an odd value such as 2 reads as off.
 */
export const mapProfileFromRow = (row: Row<'locations'>): MapProfile => ({
  listed: row.public_listed === 1,
  group: row.public_group || null,
  types: readTexts(row.public_types_json),
  extraTypes: readTexts(row.public_extra_types_json),
  categorySuggestion: row.public_category_suggestion || null,
  name: row.public_name || null,
  description: row.public_description || null,
  hideExact: row.public_hide_exact === 1,
  serviceModes: readTexts(row.service_modes_json),
  classFormats: readTexts(row.class_formats_json),
  serviceRadiusM: wholeOf(row.service_radius_m),
  serviceAreas: readTexts(row.service_areas_json),
  countryCode: row.country_code || null,
  region: regionOf(row, 'region'),
  city: regionOf(row, 'city'),
  area: regionOf(row, 'area'),
  subarea: regionOf(row, 'subarea'),
  postalCode: row.postal_code || null,
  landmark: row.address_landmark || null,
  latitudeE6: wholeOf(row.latitude_e6),
  longitudeE6: wholeOf(row.longitude_e6),
  locationSource: row.location_source || null,
  locationAccuracyM: wholeOf(row.location_accuracy_m),
  whatsapp: row.whatsapp || null,
  social: socialOf(row.social_json),
  amenities: readTexts(row.amenities_json),
  tempClosedUntil: row.temp_closed_until || null,
  tempClosedNote: row.temp_closed_note || null,
  timezone: row.timezone || null,
});

/** What another device wrote may be no number, or one with a fraction. */
const wholeOf = (value: unknown): number | null => (Number.isFinite(value) ? Math.trunc(value as number) : null);

function regionOf(row: Row<'locations'>, level: RegionLevel): RegionRef | null {
  const id = row[`${level}_id`];
  const code = row[`${level}_code`];
  // Either an id or a code is enough to name a place; a name alone gives null. With only an id,
  // code and name become empty texts, because RegionRef allows no null there.
  return id || code ? { id: id || null, code: code ?? '', name: row[`${level}_name`] ?? '' } : null;
}

/** Null when no account is known. */
function socialOf(json: string | null): MapProfile['social'] {
  const accounts = readJson(json, socialShape);
  // An object without a filled account, such as {}, counts as none, which matches the null that
  // socialToJson stores for it.
  return accounts && Object.values(accounts).some(Boolean) ? accounts : null;
}

/** The profile as it is stored: tidied, so that a second saving finds nothing to change. */
export const mapProfileToColumns = (profile: MapProfile) => ({
  public_listed: Number(profile.listed),
  public_group: profile.group,
  public_types_json: listToJson(profile.types),
  public_extra_types_json: listToJson(profile.extraTypes),
  public_category_suggestion: trimOrNull(profile.categorySuggestion),
  public_name: trimOrNull(profile.name),
  public_description: trimOrNull(profile.description),
  public_hide_exact: Number(profile.hideExact),
  service_modes_json: listToJson(profile.serviceModes),
  class_formats_json: listToJson(profile.classFormats),
  service_radius_m: profile.serviceRadiusM,
  service_areas_json: listToJson(profile.serviceAreas),
  country_code: profile.countryCode,
  ...regionColumns('region', profile.region),
  ...regionColumns('city', profile.city),
  ...regionColumns('area', profile.area),
  ...regionColumns('subarea', profile.subarea),
  postal_code: trimOrNull(profile.postalCode),
  address_landmark: trimOrNull(profile.landmark),
  latitude_e6: profile.latitudeE6,
  longitude_e6: profile.longitudeE6,
  location_source: profile.locationSource,
  location_accuracy_m: profile.locationAccuracyM,
  whatsapp: normaliseWhatsapp(profile.whatsapp ?? '') ?? trimOrNull(profile.whatsapp),
  social_json: socialToJson(profile.social),
  amenities_json: listToJson(profile.amenities),
  temp_closed_until: trimOrNull(profile.tempClosedUntil),
  temp_closed_note: trimOrNull(profile.tempClosedNote),
  // In Indonesia the place decides, whatever the device says.
  timezone: isIndonesia(profile.countryCode)
    ? timezoneForRegionCode(profile.region?.code.trim() ?? '')
    : trimOrNull(profile.timezone),
});

/**
 * An empty list has one stored form, null and not "[]", so that saving it again changes nothing.
 */
const listToJson = (list: readonly string[]): string | null => (list.length === 0 ? null : JSON.stringify(list));

/**
 * For "city" these are city_id, city_code and city_name, so the spreads in mapProfileToColumns
 * keep their exact column names.
 */
type RegionColumns<Level extends RegionLevel> = Record<`${Level}_${'id' | 'code' | 'name'}`, string | null>;

function regionColumns<Level extends RegionLevel>(level: Level, region: RegionRef | null): RegionColumns<Level> {
  const id = trimOrNull(region?.id);
  const code = trimOrNull(region?.code);
  // The name goes only with an id or a code, as regionOf would ignore it otherwise. A null region
  // gives three nulls, which also clears what the columns held before.
  const name = id || code ? trimOrNull(region?.name) : null;
  // TypeScript widens computed keys to plain strings, hence the cast.
  return { [`${level}_id`]: id, [`${level}_code`]: code, [`${level}_name`]: name } as RegionColumns<Level>;
}

function socialToJson(social: MapProfile['social']): string | null {
  const handle = (typed: string | undefined) => trimOrNull(trimOrNull(typed)?.replace(/^@/, '')) ?? undefined;
  // JSON.stringify leaves out undefined values, so an account that is missing gets no key. The
  // fixed order of the keys keeps the text equal from one saving to the next.
  const accounts = {
    instagram: handle(social?.instagram),
    tiktok: handle(social?.tiktok),
    website: trimOrNull(social?.website) ?? undefined,
  };
  return Object.values(accounts).some(Boolean) ? JSON.stringify(accounts) : null;
}
