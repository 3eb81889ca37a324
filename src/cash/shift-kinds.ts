import type { Row } from '../core/schema/contract.ts';

/**
 * A row of `shifts` is a cashier's shift, or a day of the drawer that the app opens and closes by itself. The
 * beginning of the note alone tells which, on every device: never put text in front of it.
 */
export const dailyDrawerNote = 'Laci harian otomatis';

export const isAutoDailyDrawer = ({ note }: Pick<Row<'shifts'>, 'note'>): boolean =>
  note?.startsWith(dailyDrawerNote) ?? false;

/** The same test as a condition on a row of `shifts`. */
export const isAutoDailyDrawerSql = `coalesce(note, '') GLOB '${dailyDrawerNote}*'`;

/** Opened by another app of the family; such a shift says nothing about how the store works. */
export const isAutoOpenedShiftSql = "coalesce(note, '') GLOB 'Dibuka otomatis*'";
