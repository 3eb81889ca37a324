/*
 * Checks the places of a map profile from the widest level to the narrowest and yields a problem
 * for what can't stand. regionProblems picks one of two rule sets by country, decides whether a
 * place is there at all, and hands one that is there to the rule set together with the place
 * chosen just above it. These are generators, so nothing is checked until a caller iterates.
 */
import { isIndonesia } from '../core/formats.ts';
import type { MapProfile, RegionRef } from './map-profile.ts';
import { type Problems, type ProfileFieldError, problem } from './profile-problem.ts';
import { isRegionId, type RegionLevel, regionCodePatterns, regionLevels } from './regions/region-code.ts';

interface CountryRules {
  labels: Readonly<Record<RegionLevel, string>>;
  /** What a listed outlet can't do without. */
  needed: readonly RegionLevel[];
  isMissing(place: RegionRef): boolean;
  problems(place: RegionRef, level: RegionLevel, parent: RegionRef | null): Problems;
}

/** Here places are known by their official codes. */
const indonesia: CountryRules = {
  labels: { region: 'provinsi', city: 'kabupaten/kota', area: 'kecamatan', subarea: 'kelurahan/desa' },
  needed: ['region', 'city', 'area'],
  isMissing: ({ code }) => code.trim() === '',
  // A malformed code doesn't end the checks, so one place can yield two problems: the code itself,
  // then the first that applies of parent, id and name.
  *problems({ id, code, name }, level, parent) {
    const label = indonesia.labels[level];
    if (!regionCodePatterns[level].test(code)) {
      yield problem(level, 'INVALID', `Kode ${label} tidak valid: ${code}`);
    }
    // The added dot makes the match end at a whole part of the code: "32.73.01" fits the parent
    // "32.73", while a bare prefix "32.7" would fit it too.
    if (level !== 'region' && !(parent && code.startsWith(`${parent.code}.`))) {
      yield outsideParent(name || code, level, indonesia);
    } else if (id && !isRegionId(id)) {
      // The id may be absent here, because the code identifies the place. One that is given must
      // still have the right form.
      yield problem(level, 'INVALID', `Id ${label} tidak valid`);
    } else if (name.trim() === '') {
      yield problem(level, 'REQUIRED', `Nama ${label} kosong`);
    }
  },
};

/** Elsewhere by the ids of the region server. */
const abroad: CountryRules = {
  labels: { region: 'provinsi/negara bagian', city: 'kota', area: 'area', subarea: 'sub-area' },
  needed: ['region', 'city'],
  // A code without an id counts as chosen, so that it reaches the id check below and is refused
  // there.
  isMissing: ({ id, code }) => code.trim() === '' && !id?.trim(),
  *problems({ id, code, name }, level, parent) {
    const label = abroad.labels[level];
    if (level !== 'region' && !parent) {
      // Codes abroad aren't nested, so only the presence of a parent can be checked, not whether
      // the place lies in it.
      yield outsideParent(name || code || id || '', level, abroad);
    } else if (!isRegionId(id ?? '')) {
      yield problem(level, 'INVALID', `Pilih ${label} dari daftar wilayah`);
    } else if (name.trim() === '') {
      yield problem(level, 'REQUIRED', `Nama ${label} kosong`);
    }
  },
};

function outsideParent(name: string, level: RegionLevel, { labels }: CountryRules): ProfileFieldError {
  // Needs a level below "region", as both callers ensure: "area" has index 2, which gives "city".
  const parentLevel = regionLevels[regionLevels.indexOf(level) - 1] as RegionLevel;
  return problem(level, 'PARENT_MISMATCH', `${name} tidak berada di ${labels[parentLevel]} yang dipilih`);
}

export function* regionProblems(profile: MapProfile): Problems {
  const rules = isIndonesia(profile.countryCode) ? indonesia : abroad;
  let parent: RegionRef | null = null;
  for (const level of regionLevels) {
    const chosen = profile[level];
    const place = chosen && !rules.isMissing(chosen) ? chosen : null;
    if (place) {
      yield* rules.problems(place, level, parent);
    } else if (profile.listed && rules.needed.includes(level)) {
      // An outlet that isn't listed may leave gaps. No rule set needs the subarea.
      yield problem(level, 'REQUIRED', `Pilih ${rules.labels[level]}`);
    }
    // Set to null at a gap too, so that an area without its city is reported as outside its
    // parent. A place with problems still serves as parent.
    parent = place;
  }
}
