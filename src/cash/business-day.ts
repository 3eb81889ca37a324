import { type DayKey, shortDateText } from '../core/dates.ts';

/**
 * The day to which the store counts a moment: a sale at 02.30 still belongs to the evening before when the store
 * changes days at 4.
 */
export const businessDateOf = (timestamp: string, dayStartHour: number): DayKey =>
  wallClock(timestamp, -60 * dayStartHour).slice(0, 10);

/** "08:05", in local time. */
export const timeOfDayLabel = (timestamp: string): string => wallClock(timestamp).slice(11, 16);

/** "5 Jan 2026, 08:05", in local time. */
export const formatShortDateTime = (timestamp: string): string =>
  `${shortDateText(new Date(timestamp))}, ${timeOfDayLabel(timestamp)}`;

/** How far a time such as "21:00" or "21.00" is into the business day, which ends after midnight. */
export function minutesIntoBusinessDay(timeOfDay: string, dayStartHour: number): number {
  const [hours, minutes] = timeOfDay.split(/[.:]/).map(Number) as [number, number];
  return ((hours - dayStartHour + 24) % 24) * 60 + minutes;
}

/** The moment at which a business day begins. */
export const businessDayStart = (day: DayKey, dayStartHour: number): Date =>
  new Date(Date.parse(`${day}T00:00:00Z`) + (60 * dayStartHour - utcOffsetMinutes()) * 60_000);

/** The local date and time as an ISO text. All moments are read with the offset that holds now. */
const wallClock = (timestamp: string, extraMinutes = 0): string =>
  new Date(Date.parse(timestamp) + (utcOffsetMinutes() + extraMinutes) * 60_000).toISOString();

const utcOffsetMinutes = (): number => -new Date().getTimezoneOffset();
