/** The one form in which times are stored. They are compared as text, so every digit has its place. */
export const isoUtc = (time: Date): string => time.toISOString();

export const nowIso = (): string => isoUtc(new Date());

export const millisecondsAfter = (time: Date | string, milliseconds: number): string =>
  isoUtc(new Date(new Date(time).getTime() + milliseconds));

/** So many times 24 hours after a time, or before it. */
export const daysAfter = (time: Date | string, days: number): string => millisecondsAfter(time, days * 86_400_000);

/** Up to where a time that was noted elsewhere counts: a clock that once stood far ahead is no reason to follow it. */
export const latestPossible = (now: Date | string = new Date()): string => daysAfter(now, 1);

export const daysAgo = (days: number): string => daysAfter(new Date(), -days);

/** Happened within so many milliseconds. What lies ahead was dated by a clock that was wrong, and holds nothing up. */
export function isRecent(time: string | null, milliseconds: number, now = new Date()): boolean {
  const age = now.getTime() - Date.parse(time ?? '');
  return age >= 0 && age < milliseconds;
}
