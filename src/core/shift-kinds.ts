import type { Row } from './schema/contract.ts';

/**
 * A row of `shifts` is a cashier's shift, or a day of the drawer that the app opens and closes by itself. The
 * beginning of the note alone tells which, on every device: never put text in front of it.
 */
export const dailyDrawerNote = 'Laci harian otomatis';

export const isAutoDailyDrawer = ({ note }: Pick<Row<'shifts'>, 'note'>): boolean =>
  note?.startsWith(dailyDrawerNote) ?? false;

/** The same test as a condition on a row of `shifts`. */
export const isAutoDailyDrawerSql = `coalesce(note, '') GLOB '${dailyDrawerNote}*'`;

/** A shift that a cashier opened. What another app of the family opened by itself says nothing about the store. */
export const isCashierShiftSql = `NOT ${isAutoDailyDrawerSql} AND coalesce(note, '') NOT GLOB 'Dibuka otomatis*'`;

/** For the first daily drawer after cashiers' shifts, which begins with what they left and not with its own past. */
export const drawerNoteAfterShift = (shiftNumber: string): string => `${dailyDrawerNote}\nSesudah shift ${shiftNumber}`;

export const followsShift = ({ note }: Pick<Row<'shifts'>, 'note'>): boolean =>
  note?.startsWith(drawerNoteAfterShift('')) ?? false;

/** The same test as a condition on a row of `shifts`. */
export const followsShiftSql = `note GLOB '${drawerNoteAfterShift('')}*'`;
