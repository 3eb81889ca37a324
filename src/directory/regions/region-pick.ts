import type { MapProfile } from '../map-profile.ts';

/** A place that somebody has found, with all places around it. */
export interface RegionPick extends Pick<MapProfile, 'region' | 'city' | 'area' | 'subarea' | 'timezone'> {
  label: string;
}
