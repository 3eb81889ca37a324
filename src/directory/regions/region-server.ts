/*
 * Looks up countries, villages and foreign places on the region server and turns the answers into
 * the app's own place types. The lookups share regionApiGet, which takes the list out of the
 * answer and explains a missing connection. The shapes do the conversion while they validate, so
 * callers get finished values.
 */
import * as v from 'valibot';
import { askServer } from '../../core/api-client.ts';
import { AppError, hasCode } from '../../core/errors.ts';
import { listOf, orNull, type Shape } from '../../core/json.ts';
import type { ServerAccess } from '../../core/server-access.ts';
import type { RegionRef } from '../map-profile.ts';
import { foldForSearch, isSearchable } from './fold-text.ts';
import type { RegionPick } from './region-pick.ts';

const text = orNull(v.string());
/**
 * The official name wins over the common one. A missing code or name becomes an empty string,
 * while a missing id stays null.
 */
const placeShape = v.pipe(
  v.object({ id: text, code: text, name: text, officialName: text }),
  v.transform(
    ({ id, code, name, officialName }): RegionRef => ({ id, code: code ?? '', name: officialName ?? name ?? '' }),
  ),
);

/** A place with its code and the name that people know it by, such as a country or a village. */
export const listCountries = (server: ServerAccess): Promise<RegionRef[]> =>
  regionApiGet(server, '/countries', placeShape);

/** The villages of a district, which is named by its id, or by its code where that is all that is known. */
export const listSubAreas = (server: ServerAccess, area: string): Promise<RegionRef[]> =>
  regionApiGet(server, `/areas/${encodeURIComponent(area)}/subareas`, placeShape);

/**
 * A hit carries its own place fields and its surroundings side by side in one object. The first
 * step puts that object under two keys, so that each half can be read by its own shape.
 */
const foundShape = v.pipe(
  v.unknown(),
  v.transform((item) => ({ item, place: item })),
  v.object({
    place: placeShape,
    item: v.object({
      level: text,
      subArea: v.fallback(v.boolean(), false),
      label: text,
      timezone: text,
      region: orNull(placeShape),
      city: orNull(placeShape),
      parentArea: orNull(placeShape),
    }),
  }),
  v.transform(({ place, item }): RegionPick => {
    const { level, subArea } = item;
    // The server gives villages the level AREA as well and marks them with subArea. Such a hit
    // goes into subarea, and its district comes from parentArea; a plain area fills area itself.
    const isArea = level === 'AREA';
    return {
      region: level === 'REGION' ? place : item.region,
      city: level === 'CITY' ? place : isArea ? item.city : null,
      area: isArea ? (subArea ? item.parentArea : place) : null,
      subarea: isArea && subArea ? place : null,
      timezone: item.timezone,
      label: item.label ?? place.name,
    };
  }),
);

export async function searchRegionsOnline(
  server: ServerAccess,
  query: string,
  countryCode: string,
): Promise<RegionPick[]> {
  // Length is judged on the folded text, so "k &" counts as one letter and never reaches the
  // server. What is sent is the trimmed query with its signs and spaces.
  if (!isSearchable(foldForSearch(query))) return [];
  const parameters = `q=${encodeURIComponent(query.trim())}&country=${encodeURIComponent(countryCode)}`;
  return regionApiGet(server, `/search?${parameters}&levels=region%2Ccity%2Carea&limit=8`, foundShape);
}

/**
 * An answer without a usable list gives an empty result instead of an error.
 */
async function regionApiGet<Item>(server: ServerAccess, path: string, item: Shape<Item>): Promise<Item[]> {
  const request = { method: 'GET', path: `/api/geo/v1${path}`, timeoutSeconds: 8 } as const;
  try {
    return (await askServer(server, request, v.object({ items: v.fallback(listOf(item), []) }))).items;
  } catch (error) {
    // Only an unreachable server is reworded as being offline. Other errors pass through
    // unchanged, so their codes stay visible to the caller.
    throw hasCode(error, 'SERVER_UNREACHABLE') ? new AppError('OFFLINE', offlineText) : error;
  }
}

const offlineText =
  'Tidak ada internet. Wilayah luar negeri dan kelurahan/desa dicari lewat server — coba lagi saat online.';
