import { type DayKey, daysBetween } from '../core/dates.ts';

/** What an odometer showed when its vehicle was here. */
export interface OdometerReading {
  date: DayKey;
  km: number;
}

/** How far a vehicle goes in a day, by its last two visits, the latest at the end; null when they don't tell. */
export function estimateKmPerDay(readings: readonly OdometerReading[]): number | null {
  const [previous, last] = readings.slice(-2);
  if (!previous || !last) return null;
  const days = daysBetween(previous.date, last.date);
  return days > 0 && last.km >= previous.km ? Math.round((last.km - previous.km) / days) : null;
}

/** What the odometer shows by now, by the same visits. */
export function estimateKm(
  readings: readonly OdometerReading[],
  today: DayKey,
  kmPerDay = estimateKmPerDay(readings),
): number | null {
  const last = readings.at(-1);
  return kmPerDay === null || !last ? null : last.km + kmPerDay * Math.max(0, daysBetween(last.date, today));
}

/** In the order in which lists show them. */
export const dueStatuses = ['OVERDUE', 'SOON', 'OK'] as const;
export type DueStatus = (typeof dueStatuses)[number];

/** So many days before a service its owner is told. */
const noticeDays = 7;

export interface Schedule {
  /** The day of the next service, and what the odometer will show; one of them may be open. */
  date: DayKey | null;
  km: number | null;
  /** What it shows now, and how fast that grows, as far as anybody knows. */
  presentKm: number | null;
  kmPerDay: number | null;
}

export function serviceDueStatus({ date, km, presentKm, kmPerDay }: Schedule, today: DayKey): DueStatus {
  const daysLeft = date === null ? Number.POSITIVE_INFINITY : daysBetween(today, date);
  const kmLeft = km === null || presentKm === null ? Number.POSITIVE_INFINITY : km - presentKm;
  if (daysLeft < 0 || kmLeft <= 0) return 'OVERDUE';
  return daysLeft <= noticeDays || (kmPerDay && kmLeft <= noticeDays * kmPerDay) ? 'SOON' : 'OK';
}

/** After so many days nobody is reminded unasked: who stayed away for that long may have gone elsewhere. */
export const remindedDays = 60;

/** By the day of the service or, where none was planned, by when the odometer must have shown its distance. */
export function isLongDue({ date, km, presentKm, kmPerDay }: Schedule, today: DayKey): boolean {
  if (date !== null) return daysBetween(date, today) > remindedDays;
  return km !== null && presentKm !== null && kmPerDay !== null && presentKm - km > remindedDays * kmPerDay;
}
