import { shortDateText } from '../../core/dates.ts';

// Times as messages to customers and the requests that come back write them.

/** "5 Jan" */
export const dayMonthText = (time: string): string => shortDateText(new Date(time)).slice(0, -' 2026'.length);

/** "5 Jan", or "5 Jan 2025" when that is another year. */
export const debtShortDateText = (time: string): string =>
  new Date(time).getFullYear() === new Date().getFullYear() ? dayMonthText(time) : shortDateText(new Date(time));
