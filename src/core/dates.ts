import { pad2 } from './formats.ts';

/** A calendar day as "2026-01-05". */
export type DayKey = string;

export const weekdayNames = ['Senin', 'Selasa', 'Rabu', 'Kamis', 'Jumat', 'Sabtu', 'Minggu'] as const;
const monthNames = [
  'Januari',
  'Februari',
  'Maret',
  'April',
  'Mei',
  'Juni',
  'Juli',
  'Agustus',
  'September',
  'Oktober',
  'November',
  'Desember',
] as const;
const shortMonthNames = ['Jan', 'Feb', 'Mar', 'Apr', 'Mei', 'Jun', 'Jul', 'Agu', 'Sep', 'Okt', 'Nov', 'Des'] as const;

/** The day on which a moment falls where the device is. */
export const ymdText = (date: Date): DayKey =>
  `${date.getFullYear()}-${pad2(date.getMonth() + 1)}-${pad2(date.getDate())}`;

export const localDateOf = (timestamp: string): DayKey => ymdText(new Date(timestamp));

export const dayBefore = (date: Date): DayKey =>
  ymdText(new Date(date.getFullYear(), date.getMonth(), date.getDate() - 1));

/** The day's midnight in UTC; a month or day beyond its range rolls over, as the calendar does. */
export function parseYmd(text: string): Date {
  const parts = /^(\d{4})-(\d{2})-(\d{2})/.exec(text);
  if (!parts) throw new Error(`invalid date ${text}`);
  return new Date(Date.UTC(Number(parts[1]), Number(parts[2]) - 1, Number(parts[3])));
}

/** Whole days from one day to another, negative when the second comes first. */
export const daysBetween = (from: DayKey, to: DayKey): number =>
  Math.trunc((parseYmd(to).getTime() - parseYmd(from).getTime()) / 86_400_000);

/** The same day some months later; where that month is shorter, its last. */
export function addMonthsClamped(key: DayKey, months: number): DayKey {
  const day = parseYmd(key);
  const month = Date.UTC(day.getUTCFullYear(), day.getUTCMonth() + months);
  const nextMonth = Date.UTC(day.getUTCFullYear(), day.getUTCMonth() + months + 1);
  const sameDay = month + (day.getUTCDate() - 1) * 86_400_000;
  return new Date(Math.min(sameDay, nextMonth - 86_400_000)).toISOString().slice(0, 10);
}

/** Monday is 0. */
export const weekdayOf = (key: DayKey): number => (parseYmd(key).getUTCDay() + 6) % 7;

/** "Senin, 5 Januari 2026" */
export function longDateText(key: DayKey): string {
  const day = parseYmd(key);
  return `${weekdayNames[weekdayOf(key)]}, ${day.getUTCDate()} ${monthNames[day.getUTCMonth()]} ${day.getUTCFullYear()}`;
}

/** "Senin 5 Jan 2026" */
export function dayLabel(key: DayKey): string {
  const day = parseYmd(key);
  return `${weekdayNames[weekdayOf(key)]} ${day.getUTCDate()} ${shortMonthNames[day.getUTCMonth()]} ${day.getUTCFullYear()}`;
}

/** "5 Jan 2026", in local time. */
export const shortDateText = (date: Date): string =>
  `${date.getDate()} ${shortMonthNames[date.getMonth()]} ${date.getFullYear()}`;

/** "09:07", in local time. */
export const timeText = (time: Date): string => `${pad2(time.getHours())}:${pad2(time.getMinutes())}`;

/** "5 Jan", or "5 Jan 2025" when that is another year, in local time. */
export function formatDayMonth(timestamp: string): string {
  const time = new Date(timestamp);
  const isThisYear = time.getFullYear() === new Date().getFullYear();
  return isThisYear ? `${time.getDate()} ${shortMonthNames[time.getMonth()]}` : shortDateText(time);
}

/** "5 Jan 09:07", or "5 Jan 2025 09:07" when that is another year, in local time. */
export const formatDayMonthTime = (timestamp: string): string =>
  `${formatDayMonth(timestamp)} ${timeText(new Date(timestamp))}`;

/** "05/01 09:07", in local time. */
export function shortDateTime(timestamp: string): string {
  const time = new Date(timestamp);
  return `${pad2(time.getDate())}/${pad2(time.getMonth() + 1)} ${timeText(time)}`;
}

/** "2026-01-05 09:07", in local time: spreadsheets sort it, and read it in any language. */
export function tableTime(timestamp: string): string {
  const time = new Date(timestamp);
  return `${ymdText(time)} ${timeText(time)}`;
}

/** "05/01/2026 09:07", in local time; what is no time stays as it is. */
export function fullDateTime(timestamp: string): string {
  const time = new Date(timestamp);
  if (Number.isNaN(time.getTime())) return timestamp;
  const day = [pad2(time.getDate()), pad2(time.getMonth() + 1), time.getFullYear()].join('/');
  return `${day} ${timeText(time)}`;
}
