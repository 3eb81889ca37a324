import type { Row } from '../core/schema/contract.ts';

type Noted = Pick<Row<'shifts'>, 'note'>;

/**
 * A row of `shifts` is a cashier's shift, or a day of the drawer that the app opens and closes by itself. The
 * beginning of the note alone tells which, on every device: never put text in front of it.
 */
export const dailyDrawerNote = 'Laci harian otomatis';
const autoOpenedNote = 'Dibuka otomatis';

export const isAutoDailyDrawer = ({ note }: Noted): boolean => note?.startsWith(dailyDrawerNote) ?? false;

/** Opened by another app of the family; such a shift says nothing about how the store works. */
export const isAutoOpenedShift = ({ note }: Noted): boolean => note?.startsWith(autoOpenedNote) ?? false;

/** The same tests as conditions on a row of `shifts`. */
export const isAutoDailyDrawerSql = `coalesce(note, '') GLOB '${dailyDrawerNote}*'`;
export const isAutoOpenedShiftSql = `coalesce(note, '') GLOB '${autoOpenedNote}*'`;
