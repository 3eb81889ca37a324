import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import type { FoundRegionsAnswer, KnownRegion, RegionsAnswer } from '../../src/core/server-api/public.ts';
import { countryName } from '../../src/directory/regions/country-name.ts';
import { foldForSearch, isSearchable } from '../../src/directory/regions/fold-text.ts';
import { type RegionEntry, searchRegionsOffline } from '../../src/directory/regions/region-dataset.ts';
import { type PlacesAbroadFile, placesAbroadFile } from './region-files.ts';

type Regions = PlacesAbroadFile[string];

let reading: Promise<Map<string, Regions>> | undefined;

const readPlaces = async () => new Map(Object.entries<Regions>(JSON.parse(await readFile(placesAbroadFile, 'utf8'))));

const englishNames = new Intl.DisplayNames('en', { type: 'region' });

export async function listCountries(): Promise<RegionsAnswer> {
  reading ??= readPlaces();
  const { compare } = new Intl.Collator('id');
  const countries = [...(await reading).keys()].map(countryOf);
  return { items: countries.sort((a, b) => compare(a.name, b.name)) };
}

export async function searchAbroad(countryCode: string, query: string): Promise<FoundRegionsAnswer> {
  reading ??= readPlaces();
  const regions = (await reading).get(countryCode);
  const wanted = foldForSearch(query);
  if (!regions || !isSearchable(wanted)) return { items: [] };
  const found = searchRegionsOffline([...entriesLike(wanted, countryOf(countryCode), regions)], query);
  // An outlet must name its city, so "Kuala Lumpur" means that rather than the region around it.
  const cities = found.flatMap(({ city, region, timezone, label }) =>
    city ? { ...city, level: 'CITY' as const, region, timezone, label } : [],
  );
  const widerRegions = found.flatMap(({ city, region, timezone, label }) =>
    region && !city ? { ...region, level: 'REGION' as const, region: null, timezone, label } : [],
  );
  return { items: [...cities, ...widerRegions] };
}

/** Only what may be meant is made ready for the search: a country has up to 17,000 cities. */
function* entriesLike(wanted: string, country: KnownRegion, regions: Regions): Generator<RegionEntry> {
  const englishName = englishNames.of(country.code);
  for (const [regionName, zones] of Object.entries(regions)) {
    // Where a country has no regions, it stands for the one that each outlet must name.
    const region = regionName ? placeAbroad(country.code, regionName) : country;
    const regionKey = foldForSearch(region.name);
    const timezones = Object.keys(zones);
    if (region !== country) {
      const timezone = timezones.length === 1 ? (timezones[0] ?? null) : null;
      yield { ...entryOf(region, [regionKey]), level: 'region', region: null, timezone };
    }
    for (const timezone of timezones) {
      for (const name of zones[timezone] ?? []) {
        const key = foldForSearch(name);
        // Many towns share a name: "springfield illinois" finds the right one.
        const searchKeys = [key, key + regionKey];
        // Singapore is "Singapura" here, whether the country or its city is meant.
        if (name === englishName) searchKeys.push(foldForSearch(country.name));
        if (!searchKeys.some((known) => known.startsWith(wanted))) continue;
        const city = placeAbroad(country.code, regionName, name);
        yield { ...entryOf(city, searchKeys), level: 'city', region, timezone };
      }
    }
  }
}

const entryOf = (place: KnownRegion, searchKeys: readonly string[]) => ({
  place,
  name: place.name,
  searchKeys,
  city: null,
});

const countryOf = (code: string): KnownRegion => ({ ...placeAbroad(code), code, name: countryName(code) });

/** Places have no ids of their own: their names make them, so that each build and each server gives the same. */
function placeAbroad(...path: [country: string, ...names: string[]]): KnownRegion {
  const id = createHash('sha256').update(path.join('/')).digest('hex').slice(0, 24);
  return { id, code: '', name: path.at(-1) ?? '' };
}
