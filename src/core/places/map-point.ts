import { isIndonesia } from '../formats.ts';
import { type GeoPoint, pointInIndonesia, pointInRange, toMicroDegrees } from './geo-point.ts';

export const mapPointMessages = {
  EMPTY: 'Tempel tautan Google Maps atau ketik "lintang, bujur", mis. -6.914744, 107.609810',
  SHORT_LINK: 'Tautan pendek tidak bisa dibaca tanpa internet. Buka tautan di browser, lalu salin alamat lengkapnya',
  NO_POINT: 'Tautan ini tidak memuat titik lokasi. Di Google Maps, tekan lama titik toko lalu salin angkanya',
  INVALID: 'Format tidak dikenal. Contoh: -6.914744, 107.609810',
  OUT_OF_RANGE: 'Angka lintang/bujur tidak masuk akal (lintang −90…90, bujur −180…180)',
  SWAPPED: 'Lintang dan bujur tertukar? Lintang (angka pertama) di Indonesia antara −11 dan 6',
  OUTSIDE_INDONESIA: 'Titik ini di luar Indonesia — periksa lagi angkanya',
} as const;

type MapPointError = keyof typeof mapPointMessages;

interface FoundPoint extends GeoPoint {
  /** Out of a link, or typed. */
  source: 'LINK' | 'MANUAL';
}

export type MapPointParse = ({ ok: true } & FoundPoint) | { ok: false; error: MapPointError; message: string };

/** Reads whatever a map app gives when a place is shared or copied. Works offline, so short links tell it nothing. */
export function parseMapPoint(text: string, countryCode: string | null = null): MapPointParse {
  const found = findPoint(text.trim());
  if (typeof found === 'string') return refusal(found);
  const problem = placeProblem(found, countryCode);
  if (!problem) return { ok: true, ...found };
  const isSwapped = isIndonesia(countryCode) && pointInIndonesia({ latE6: found.lngE6, lngE6: found.latE6 });
  return refusal(isSwapped ? 'SWAPPED' : problem);
}

/** What is wrong with where a point lies, if anything. */
export function placeProblem(point: GeoPoint, countryCode: string | null): 'OUT_OF_RANGE' | 'OUTSIDE_INDONESIA' | null {
  if (!pointInRange(point)) return 'OUT_OF_RANGE';
  return isIndonesia(countryCode) && !pointInIndonesia(point) ? 'OUTSIDE_INDONESIA' : null;
}

const refusal = (error: MapPointError): MapPointParse => ({ ok: false, error, message: mapPointMessages[error] });

const shortLink = /(?:^|[/\s.])(?:maps\.app\.goo\.gl|goo\.gl|g\.co|maps\.page\.link)\//i;
const linkLike = /^(?:https?:|geo:)|maps|www\./i;

/** 6°54'53.1"S 107°36'35.3"E */
const sexagesimalPair =
  /^(\d{1,2})°\s*(\d{1,2})['′]\s*(\d{1,2}(?:\.\d+)?)["″]\s*([NS])[\s,]+(\d{1,3})°\s*(\d{1,2})['′]\s*(\d{1,2}(?:\.\d+)?)["″]\s*([EW])$/i;

const plainPair = /^([+-]?\d{1,3}(?:[.,]\d+)?)\s*[,;\s]\s*([+-]?\d{1,3}(?:[.,]\d+)?)$/;

/** Where links carry their point, the place itself before the middle of the picture. */
const linkPairs = [
  /!3d([+-]?\d{1,3}(?:\.\d+)?)!4d([+-]?\d{1,3}(?:\.\d+)?)/,
  /^geo:([+-]?\d{1,3}(?:\.\d+)?),([+-]?\d{1,3}(?:\.\d+)?)/i,
  /[?&](?:q|query|ll|sll|destination|daddr|center|saddr)=(?:loc:)?\s*([+-]?\d{1,3}(?:\.\d+)?)\s*,\s*([+-]?\d{1,3}(?:\.\d+)?)/i,
  /[?&]mlat=([+-]?\d{1,3}(?:\.\d+)?)&mlon=([+-]?\d{1,3}(?:\.\d+)?)/i,
  /#map=\d{1,2}\/([+-]?\d{1,3}(?:\.\d+)?)\/([+-]?\d{1,3}(?:\.\d+)?)/,
  /@([+-]?\d{1,3}(?:\.\d+)?),([+-]?\d{1,3}(?:\.\d+)?)/,
];

function findPoint(text: string): FoundPoint | MapPointError {
  if (text === '') return 'EMPTY';
  if (shortLink.test(text)) return 'SHORT_LINK';

  const sexagesimal = sexagesimalPair.exec(text)?.slice(1);
  if (sexagesimal) {
    return { latE6: degreesE6(sexagesimal.slice(0, 4)), lngE6: degreesE6(sexagesimal.slice(4)), source: 'MANUAL' };
  }
  const link = decodeMapLinkText(text);
  for (const pair of linkPairs) {
    const point = takeLatLngMatch(pair.exec(link));
    if (point) return { ...point, source: 'LINK' };
  }
  const typed = plainPair.exec(text);
  if (!typed) return linkLike.test(text) ? 'NO_POINT' : 'INVALID';
  const point = takeLatLngMatch(typed);
  return point ? { ...point, source: 'MANUAL' } : 'INVALID';
}

/** Degrees, minutes, seconds and the letter of the hemisphere. */
function degreesE6([degrees, minutes, seconds, hemisphere]: readonly string[]): number {
  const size = Number(degrees) + Number(minutes) / 60 + Number(seconds) / 3600;
  return toMicroDegrees(/[SW]/i.test(hemisphere as string) ? -size : size);
}

/** The few signs that links write in code. */
const decodeMapLinkText = (text: string): string =>
  text.replace(/%2C/gi, ',').replaceAll('%40', '@').replace(/%3A/gi, ':').replaceAll('%20', ' ').replaceAll(',+', ',');

/** Zero degrees both ways is what apps write when they know no place. */
function takeLatLngMatch(match: RegExpExecArray | null): GeoPoint | null {
  const [latE6, lngE6] = (match ?? []).slice(1).map(parseDegreesE6);
  return latE6 === undefined || lngE6 === undefined || (latE6 === 0 && lngE6 === 0) ? null : { latE6, lngE6 };
}

/** Counts in digits: a floating point number would miss some halves. */
function parseDegreesE6(text: string): number {
  const [, sign, degrees, fraction = ''] = /^([+-]?)(\d{1,3})(?:[.,](\d+))?$/.exec(text) as RegExpExecArray;
  const digits = fraction.padEnd(7, '0');
  const size = Number(degrees) * 1_000_000 + Number(digits.slice(0, 6)) + (Number(digits[6]) >= 5 ? 1 : 0);
  return sign === '-' ? -size || 0 : size;
}
