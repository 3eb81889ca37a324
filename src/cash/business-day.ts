import type { DayKey } from '../core/dates.ts';

/**
 * The day to which the store counts a moment: a sale at 02.30 still belongs to the evening before when the store
 * changes days at 4.
 */
export const businessDateOf = (timestamp: string, dayStartHour: number): DayKey =>
  wallClock(timestamp, -60 * dayStartHour).slice(0, 10);

/** "08.05", in local time. */
export const timeOfDayLabel = (timestamp: string): string => wallClock(timestamp).slice(11, 16).replace(':', '.');

/** The moment at which a business day begins. */
export const businessDayStart = (day: DayKey, dayStartHour: number): Date =>
  new Date(Date.parse(`${day}T00:00:00Z`) + (60 * dayStartHour - utcOffsetMinutes()) * 60_000);

/** The local date and time as an ISO text. All moments are read with the offset that holds now. */
const wallClock = (timestamp: string, extraMinutes = 0): string =>
  new Date(Date.parse(timestamp) + (utcOffsetMinutes() + extraMinutes) * 60_000).toISOString();

const utcOffsetMinutes = (): number => -new Date().getTimezoneOffset();
