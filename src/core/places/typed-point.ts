import { toMicroDegrees } from './geo-point.ts';

const twoNumbers = /^(-?\d{1,2}(?:[.,]\d+)?)\s*[,;\s]\s*(-?\d{1,3}(?:[.,]\d+)?)$/;

/** Reads two plain numbers, as map apps copy them, as degrees. Links and the like are for `parseMapPoint`. */
export function parseLocationPoint(text: string): { latitude: number; longitude: number } | null {
  const parts = twoNumbers.exec(text.trim());
  if (!parts) return null;
  const [latitude, longitude] = parts.slice(1).map((part) => Number(part.replace(',', '.'))) as [number, number];
  if (Math.abs(latitude) > 90 || Math.abs(longitude) > 180) return null;
  return { latitude: sixDecimals(latitude), longitude: sixDecimals(longitude) };
}

const sixDecimals = (degrees: number): number => toMicroDegrees(degrees) / 1_000_000;

/** Reads a number with a decimal point, such as a distance; null when the text is none. */
export function parseDecimalNumber(text: string): number | null {
  const number = text.trim();
  return /^[+-]?\d*\.?\d+$/.test(number) ? Number(number) : null;
}
