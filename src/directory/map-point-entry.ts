import { type GpsPoint, pointText } from '../core/places/geo-point.ts';
import { parseMapPoint } from '../core/places/map-point.ts';
import type { MapProfile } from './map-profile.ts';

export type ProfilePoint = Pick<MapProfile, 'latitudeE6' | 'longitudeE6' | 'locationSource' | 'locationAccuracyM'>;

export const noPoint: ProfilePoint = {
  latitudeE6: null,
  longitudeE6: null,
  locationSource: null,
  locationAccuracyM: null,
};

/** A place as it was filled in: a link, coordinates, or where the device is. */
export interface MapPointEntry {
  text: string;
  /** The device's own point, as long as the text is still the one that it gave. */
  gps: GpsPoint | null;
}

export const mapPointEntry = ({ latitudeE6: latE6, longitudeE6: lngE6 }: ProfilePoint): MapPointEntry => ({
  text: latE6 === null || lngE6 === null ? '' : pointText({ latE6, lngE6 }),
  gps: null,
});

export const gpsPointEntry = (gps: GpsPoint): MapPointEntry => ({ text: pointText(gps), gps });

/** Why a filled-in place can't be used; null also for an empty one. */
export function mapPointProblem({ text }: MapPointEntry, countryCode: string | null): string | null {
  const read = parseMapPoint(text, countryCode);
  return read.ok || text.trim() === '' ? null : read.message;
}

/** What a filled-in place says. An untouched one stays as it is stored, and so does one that can't be read. */
export function profilePointOf(
  { text, gps }: MapPointEntry,
  countryCode: string | null,
  stored: ProfilePoint = noPoint,
): ProfilePoint {
  if (text.trim() === '') return noPoint;
  if (gps) {
    const { latE6: latitudeE6, lngE6: longitudeE6, accuracyM } = gps;
    return { latitudeE6, longitudeE6, locationSource: 'GPS', locationAccuracyM: Math.round(accuracyM) };
  }
  const { latitudeE6, longitudeE6, locationSource, locationAccuracyM } = stored;
  const read = parseMapPoint(text, countryCode);
  if (!read.ok) return { latitudeE6, longitudeE6, locationSource, locationAccuracyM };
  const isUntouched = text === mapPointEntry(stored).text;
  return {
    latitudeE6: read.latE6,
    longitudeE6: read.lngE6,
    locationSource: (isUntouched && locationSource) || read.source,
    locationAccuracyM: isUntouched ? locationAccuracyM : null,
  };
}
