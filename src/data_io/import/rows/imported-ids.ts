import type { AppDatabase } from '../../../core/database/database.ts';
import { hasRow } from '../../../core/database/rows.ts';
import { stableTextId, uuidV7 } from '../../../core/ids.ts';

/** What files bring, and the tables in which that is. */
const tables = { item: 'items', service: 'items', category: 'categories', unit: 'units' } as const;

/**
 * Two phones may bring in the same file: what it names is there once. By this id it is also known when somebody has given it
 * another name since.
 */
export const importedId = (what: keyof typeof tables, name: string): string =>
  stableTextId(`import-${what}|${name.toLowerCase()}`);

/** The id for something new of this name; one of its own where something else has that of the name. */
export function newImportedId(database: AppDatabase, what: keyof typeof tables, name: string): string {
  const id = importedId(what, name);
  return hasRow(database, tables[what], id) ? uuidV7() : id;
}
