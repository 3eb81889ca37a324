import * as v from 'valibot';
import { compareText } from '../../core/texts.ts';
import type { RegionRef } from '../map-profile.ts';
import { foldDiacritics, foldForSearch, isSearchable } from './fold-text.ts';
import type { RegionPick } from './region-pick.ts';

const levels = ['region', 'city', 'area'] as const;

/** A province, a city or a district. */
export interface RegionEntry {
  level: (typeof levels)[number];
  /** With its official name, where it has another. */
  place: RegionRef;
  name: string;
  searchKeys: readonly string[];
  region: RegionRef | null;
  city: RegionRef | null;
  /** Indonesia's follows from the code. */
  timezone: string | null;
}

/** All places down to the districts, the larger ones first. */
export type RegionDataset = readonly RegionEntry[];

const text = v.string();
const rows = v.array(v.tuple([text, text, text, v.optional(v.nullable(text)), v.optional(v.array(text))]));

/** One place in the region file. */
export type RegionRow = [id: string, code: string, name: string, officialName?: string | null, searchNames?: string[]];

const fileShape = v.object({
  country: v.object({ id: text, code: text, name: text }),
  datasetVersion: text,
  regions: rows,
  cities: rows,
  areas: rows,
});

export interface RegionFile {
  format: number;
  country: { id: string; code: string; name: string };
  /** Which data it was made of. */
  datasetVersion: string;
  regions: RegionRow[];
  cities: RegionRow[];
  areas: RegionRow[];
}

export function parseRegionDataset(json: string): RegionDataset {
  const stored = JSON.parse(json);
  if (stored.format !== 1) throw new Error(`regions-id.json: format ${stored.format} tidak dikenal`);
  const { regions, cities, areas } = v.parse(fileShape, stored);
  const known = new Map<string, RegionRef>();
  return [regions, cities, areas].flatMap((places, index) =>
    places.map(([id, code, name, officialName, furtherNames = []]): RegionEntry => {
      const parts = code.split('.');
      if (parts.length !== index + 1) throw new Error(`regions-id.json: ${code} is no code of a ${levels[index]}`);
      const place = { id, code, name: officialName ?? name };
      known.set(code, place);
      const names = [foldForSearch(name), foldForSearch(officialName ?? ''), ...furtherNames];
      return {
        level: levels[index] as RegionEntry['level'],
        place,
        name,
        searchKeys: names.filter(Boolean),
        region: index > 0 ? (known.get(parts[0] as string) ?? null) : null,
        city: index > 1 ? (known.get(parts.slice(0, 2).join('.')) ?? null) : null,
        timezone: null,
      };
    }),
  );
}

const mostHits = 8;

/** Places whose name begins like the query: first those that are called exactly so, then the larger ones. */
export function searchRegionsOffline(dataset: RegionDataset, query: string): RegionPick[] {
  const wanted = foldForSearch(query);
  if (!isSearchable(wanted)) return [];
  const scoreOf = ({ level, searchKeys }: RegionEntry) =>
    levels.indexOf(level) + (searchKeys.includes(wanted) ? 0 : 100);
  return dataset
    .filter(({ searchKeys }) => searchKeys.some((key) => key.startsWith(wanted)))
    .map((entry) => ({ entry, score: scoreOf(entry), sortName: foldDiacritics(entry.name.toLowerCase()) }))
    .sort(
      (a, b) =>
        a.score - b.score ||
        a.entry.name.length - b.entry.name.length ||
        compareText(a.sortName, b.sortName) ||
        compareText(a.entry.place.code, b.entry.place.code),
    )
    .slice(0, mostHits)
    .map(({ entry }) => pickOf(entry));
}

/** "Cibiru, Kota Bandung, Jawa Barat" */
const entryLabel = ({ name, city, region }: RegionEntry): string =>
  [name, city?.name, region?.name].filter(Boolean).join(', ');

/** What the places with these codes are called, as far as they are known. */
export const regionLabels = (dataset: RegionDataset, codes: readonly string[]): Record<string, string> =>
  Object.fromEntries(
    dataset.filter(({ place }) => codes.includes(place.code)).map((entry) => [entry.place.code, entryLabel(entry)]),
  );

function pickOf(entry: RegionEntry): RegionPick {
  const { level, place, region, city, timezone } = entry;
  return {
    region: level === 'region' ? place : region,
    city: level === 'city' ? place : city,
    area: level === 'area' ? place : null,
    subarea: null,
    timezone,
    label: entryLabel(entry),
  };
}
