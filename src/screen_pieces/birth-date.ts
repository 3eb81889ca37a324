import type { DayKey } from '../core/dates.ts';

export const firstBirthDate: DayKey = '1900-01-01';

/** Where the search for a birthday starts: at the day already known, or in the middle of the customers' ages. */
export function birthDateStart(known: string, today: DayKey): DayKey {
  if (isDay(known) && known >= firstBirthDate && known <= today) return known;
  return today < '1990-01-01' ? today : '1990-01-01';
}

function isDay(text: string): boolean {
  const day = new Date(`${text}T00:00Z`);
  return !Number.isNaN(day.getTime()) && day.toISOString().startsWith(text);
}
