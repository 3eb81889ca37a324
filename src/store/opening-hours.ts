import * as v from 'valibot';
import { readJson } from '../core/json.ts';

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

/** The hours as they are stored; null when there are none. */
export function openingHoursToJson(hours: OpeningHours | null): string | null {
  if (hours === null || Object.keys(hours).length === 0) return null;
  // The list puts the days into their order, whichever was set first.
  return JSON.stringify(hours, [...openingDays, 'open', 'close', 'closed']);
}

const timeOfDay = v.pipe(v.string(), v.isoTime());
const day = v.pipe(
  v.nullish(v.object({ open: timeOfDay, close: timeOfDay, closed: v.fallback(v.boolean(), false) })),
  v.transform((hours) => hours ?? undefined),
);
const hoursShape = v.pipe(
  v.unknown(),
  v.check((stored) => !Array.isArray(stored)),
  v.object({ mon: day, tue: day, wed: day, thu: day, fri: day, sat: day, sun: day }),
);

/** Null for no hours and for a text that can't be read. */
export const parseOpeningHours = (text: string | null): OpeningHours | null => readJson(text, hoursShape);
