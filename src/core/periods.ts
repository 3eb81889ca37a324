import { localDateOf, shortDateText, ymdText } from './dates.ts';
import { isoUtc } from './time.ts';

export type PeriodPreset = 'today' | 'yesterday' | 'week' | 'month';

/** The quick periods, in the order in which they are offered. */
export const periodPresets: Readonly<Record<PeriodPreset, string>> = {
  today: 'Hari ini',
  yesterday: 'Kemarin',
  week: '7 hari terakhir',
  month: 'Bulan ini',
};

/** From the first to the last millisecond, in local time. */
export interface PeriodSelection {
  start: Date;
  end: Date;
  /** Null for days that somebody picked. The dates stay those of the day on which the preset was chosen. */
  preset: PeriodPreset | null;
}

export function selectPeriodPreset(preset: PeriodPreset): PeriodSelection {
  const today = new Date();
  const [year, month, day] = [today.getFullYear(), today.getMonth(), today.getDate()];
  const first = {
    today,
    yesterday: new Date(year, month, day - 1),
    week: new Date(year, month, day - 6),
    month: new Date(year, month, 1),
  }[preset];
  return { ...customPeriod(first, preset === 'yesterday' ? first : today), preset };
}

export const customPeriod = (firstDay: Date, lastDay: Date): PeriodSelection => ({
  start: new Date(firstDay.getFullYear(), firstDay.getMonth(), firstDay.getDate()),
  end: new Date(lastDay.getFullYear(), lastDay.getMonth(), lastDay.getDate(), 23, 59, 59, 999),
  preset: null,
});

/** The first and the last moment, both included, as records name their times. */
export type PeriodTimes = readonly [from: string, to: string];

/** "Hari ini" is today also on a screen that has been open since yesterday. */
const daysOf = (period: PeriodSelection): PeriodSelection =>
  period.preset ? { ...selectPeriodPreset(period.preset), preset: null } : period;

/** Between which times to look for records. */
export function periodTimes(period: PeriodSelection): [from: string, to: string] {
  const { start, end } = daysOf(period);
  return [isoUtc(start), isoUtc(end)];
}

/** Parts a period into pieces of thirty days: nobody at the till should wait while a year is read. */
export function monthsOf([from, to]: readonly [from: string, to: string]): [from: string, to: string][] {
  const months: [string, string][] = [];
  let start = Date.parse(from);
  for (const end = Date.parse(to); start <= end; start += monthMs) {
    months.push([isoUtc(new Date(start)), isoUtc(new Date(Math.min(end, start + monthMs - 1)))]);
  }
  return months;
}

const monthMs = 30 * 86_400_000;

/** "Bulan ini", "1 Mei 2024" or "1 Mei 2024 – 31 Mei 2024" */
export function periodLabel({ start, end, preset }: PeriodSelection): string {
  if (preset) return periodPresets[preset];
  const isOneDay = ymdText(start) === ymdText(end);
  return isOneDay ? shortDateText(start) : `${shortDateText(start)} – ${shortDateText(end)}`;
}

/** For what is read later, such as files and papers: the dates alone. */
export const periodDates = (period: PeriodSelection): string => periodLabel(daysOf(period));

/** For the names of files: "2024-05-01_2024-05-31", or one day alone. */
export function exportDateRangeText(period: PeriodSelection): string {
  const days = periodTimes(period).map(localDateOf);
  return [...new Set(days)].join('_');
}
