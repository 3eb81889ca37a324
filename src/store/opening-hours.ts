import { isJsonObject, parseJson } from '../core/stored-json.ts';

/** In the order of `weekdayNames`. */
export const openingDays = ['mon', 'tue', 'wed', 'thu', 'fri', 'sat', 'sun'] as const;
export type OpeningDayKey = (typeof openingDays)[number];

/** Times as "08:00". */
export interface OpeningDay {
  open: string;
  close: string;
  closed: boolean;
}

/** A day that is missing is a day off. */
export type OpeningHours = Partial<Record<OpeningDayKey, OpeningDay>>;

export const usualOpeningDay: OpeningDay = { open: '08:00', close: '21:00', closed: false };

const timeOfDayPattern = /^([01]\d|2[0-3]):[0-5]\d$/;

/** The hours as they are stored; null when there are none. */
export function openingHoursToJson(hours: OpeningHours | null): string | null {
  if (hours === null || Object.keys(hours).length === 0) return null;
  // The list puts the days into their order, whichever was set first.
  return JSON.stringify(hours, [...openingDays, 'open', 'close', 'closed']);
}

/** Null for no hours and for a text that can't be read. */
export function parseOpeningHours(text: string | null): OpeningHours | null {
  const stored = parseJson(text);
  if (!isJsonObject(stored)) return null;
  const hours: OpeningHours = {};
  for (const key of openingDays) {
    const day = stored[key] ?? null;
    if (day === null) continue;
    if (!isJsonObject(day)) return null;
    const [open, close] = [String(day.open), String(day.close)];
    if (!timeOfDayPattern.test(open) || !timeOfDayPattern.test(close)) return null;
    hours[key] = { open, close, closed: day.closed === true };
  }
  return hours;
}
