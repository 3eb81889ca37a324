import type { MapProfile, RegionRef } from '../map-profile.ts';

/** A place that somebody has found, with all places around it. */
export interface RegionPick extends Pick<MapProfile, 'region' | 'city' | 'area' | 'subarea' | 'timezone'> {
  label: string;
}

/** The place that was meant, without those around it. */
export const pickedPlace = ({ subarea, area, city, region }: RegionPick): RegionRef | null =>
  subarea ?? area ?? city ?? region;
