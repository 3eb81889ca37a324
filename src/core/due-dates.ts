import { type DayKey, daysBetween, longDateText, ymdText } from './dates.ts';

/** "5 Januari 2024", the date with which a stored text begins. */
export const formatLongDate = (isoText: string): string => longDateText(isoText).replace(/^.*, /, '');

export const todayIsoDate = (): DayKey => ymdText(new Date());

/** For how many days something has been due; negative while that day lies ahead. */
export const daysOverdue = (dueDate: string | null, today = todayIsoDate()): number =>
  dueDate ? daysBetween(dueDate, today) : 0;

/** The day on which a term of payment ends that began at the given time. */
export function isoDatePlusDays(isoTime: string, days: number): DayKey {
  const date = new Date(isoTime);
  date.setDate(date.getDate() + days);
  return ymdText(date);
}
