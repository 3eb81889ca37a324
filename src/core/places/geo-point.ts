import { roundHalfAwayFromZero } from '../formats.ts';

/** A point on the map in millionths of a degree; south and west are negative. */
export interface GeoPoint {
  latE6: number;
  lngE6: number;
}

/** A point as a device finds it. */
export interface GpsPoint extends GeoPoint {
  accuracyM: number;
}

export const toMicroDegrees = (degrees: number): number => roundHalfAwayFromZero(degrees * 1_000_000);

/** Keeps so many decimals of a degree, from 0 to 6. */
export function roundPointE6(valueE6: number, decimals: number): number {
  const step = 10 ** (6 - Math.min(Math.max(decimals, 0), 6));
  return roundHalfAwayFromZero(valueE6 / step) * step;
}

export const pointInRange = ({ latE6, lngE6 }: GeoPoint): boolean =>
  Math.abs(latE6) <= 90_000_000 && Math.abs(lngE6) <= 180_000_000;

/** The box around the whole country, a few neighbours included. */
export const pointInIndonesia = ({ latE6, lngE6 }: GeoPoint): boolean =>
  latE6 >= -11_000_000 && latE6 <= 6_000_000 && lngE6 >= 95_000_000 && lngE6 <= 141_000_000;

/** "-6.914744, 107.609810", as map apps take it. */
export const pointText = ({ latE6, lngE6 }: GeoPoint): string => `${degreesText(latE6)}, ${degreesText(lngE6)}`;

/** Android hands it to its map app, and any browser shows it. */
export const mapAddress = (latE6: number, lngE6: number): string =>
  `https://www.google.com/maps/search/?api=1&query=${degreesText(latE6)},${degreesText(lngE6)}`;

export const degreesText = (valueE6: number): string => (valueE6 / 1_000_000).toFixed(6);
