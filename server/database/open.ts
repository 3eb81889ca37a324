import type { Database } from './database.ts';
import { openEmbedded } from './embedded.ts';
import { createTables } from './tables.ts';

/** Any Postgres by its address, else the built-in one. */
export async function openDatabase(url: string | undefined, folder: string): Promise<Database> {
  const database = url ? (await import('./postgres.ts')).connectPostgres(url) : await openEmbedded(folder);
  await createTables(database);
  return database;
}
