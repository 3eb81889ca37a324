import type { WorkshopMode } from '../core/identity.ts';
import { currentLocationId } from '../core/location.ts';
import type { RequestContext } from '../core/request-context.ts';
import { requireBusinessProfile } from '../core/settings.ts';
import { type MapPointEntry, profilePointOf } from './map-point-entry.ts';
import type { MapProfile } from './map-profile.ts';
import { noteWantedOnMap } from './map-reminder.ts';
import { newMapProfile } from './new-profile.ts';
import type { ProfileFieldError } from './profile-problem.ts';
import type { RegionPick } from './regions/region-pick.ts';
import { saveMapProfile } from './save-profile.ts';
import { validateMapProfile } from './validate-profile.ts';

/** What the owner of a new store tells of its place on the map. Everything may stay open. */
export interface MapAnswers extends Pick<MapProfile, 'types' | 'serviceModes'> {
  group: string;
  place: RegionPick | null;
  location: MapPointEntry;
}

export const workshopGroup = 'kendaraan';

const workshopTypes: Readonly<Record<WorkshopMode, string[]>> = {
  MOTOR: ['kendaraan.bengkel-motor'],
  CAR: ['kendaraan.bengkel-mobil'],
  BOTH: ['kendaraan.bengkel-motor', 'kendaraan.bengkel-mobil'],
};

/** What a workshop most likely answers, by the vehicles on which it works. */
export const usualMapAnswers = (mode: WorkshopMode): MapAnswers => ({
  group: workshopGroup,
  types: workshopTypes[mode],
  serviceModes: ['IN_STORE'],
  place: null,
  location: { text: '', gps: null },
});

/**
 * Puts the outlet of a new store on the map, where the business is. Where more must be known for that, the outlet only
 * keeps what was told, and the names of what is missing come back.
 */
export function putNewStoreOnMap(
  context: RequestContext,
  { group, types, serviceModes, place, location }: MapAnswers,
): string[] {
  const profile: MapProfile = {
    ...newMapProfile(null),
    group,
    types,
    serviceModes,
    region: place?.region ?? null,
    city: place?.city ?? null,
    area: place?.area ?? null,
    subarea: place?.subarea ?? null,
    ...profilePointOf(location, 'ID'),
  };
  const problems = validateMapProfile({ ...profile, listed: true }, 'STORE');
  const { address } = requireBusinessProfile(context);
  const outletId = currentLocationId(context.database);
  saveMapProfile(context, outletId, { ...profile, listed: problems.length === 0 }, address);
  if (problems.length > 0) noteWantedOnMap(context.database, outletId);
  return [...new Set(problems.map(({ field }) => fieldNames[field] ?? 'isian lain'))];
}

const fieldNames: Partial<Record<ProfileFieldError['field'], string>> = {
  group: 'kategori',
  types: 'jenis usaha',
  region: 'wilayah',
  city: 'wilayah',
  area: 'wilayah',
  countryCode: 'wilayah',
  location: 'titik lokasi',
  serviceModes: 'cara melayani',
};
