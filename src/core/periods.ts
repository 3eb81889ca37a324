import { shortDateText, ymdText } from './dates.ts';

export type PeriodPreset = 'today' | 'yesterday' | 'week' | 'month';

/** The quick periods, in the order in which they are offered. */
export const periodPresets: Readonly<Record<PeriodPreset, string>> = {
  today: 'Hari ini',
  yesterday: 'Kemarin',
  week: '7 hari terakhir',
  month: 'Bulan ini',
};

/** From the first to the last millisecond, in local time. */
export interface DateRange {
  start: Date;
  end: Date;
}

export interface PeriodSelection extends DateRange {
  /** Null for days that somebody picked. The dates stay those of the day on which the preset was chosen. */
  preset: PeriodPreset | null;
}

export const selectPeriodPreset = (preset: PeriodPreset): PeriodSelection => ({ preset, ...periodRange(preset) });

export const customPeriod = (firstDay: Date, lastDay: Date): PeriodSelection => ({
  preset: null,
  start: startOfDay(firstDay),
  end: endOfDay(lastDay),
});

export function periodRange(preset: PeriodPreset): DateRange {
  const today = new Date();
  const [year, month, day] = [today.getFullYear(), today.getMonth(), today.getDate()];
  switch (preset) {
    case 'today':
      return { start: startOfDay(today), end: endOfDay(today) };
    case 'yesterday': {
      const yesterday = new Date(year, month, day - 1);
      return { start: yesterday, end: endOfDay(yesterday) };
    }
    case 'week':
      return { start: new Date(year, month, day - 6), end: endOfDay(today) };
    case 'month':
      return { start: new Date(year, month, 1), end: endOfDay(today) };
  }
}

/** "Bulan ini", "1 Mei 2024" or "1 Mei 2024 – 31 Mei 2024" */
export function periodLabel(period: PeriodSelection): string {
  if (period.preset) return periodPresets[period.preset];
  const start = shortDateText(period.start);
  return isSingleDayPeriod(period) ? start : `${start} – ${shortDateText(period.end)}`;
}

export const isSingleDayPeriod = ({ start, end }: DateRange): boolean => ymdText(start) === ymdText(end);

const startOfDay = (date: Date): Date => new Date(date.getFullYear(), date.getMonth(), date.getDate());

const endOfDay = (date: Date): Date => new Date(date.getFullYear(), date.getMonth(), date.getDate(), 23, 59, 59, 999);
