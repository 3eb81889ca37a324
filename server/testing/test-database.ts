import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { PGlite } from '@electric-sql/pglite';
import type { Database } from '../database/database.ts';
import { embeddedDatabase, plainBytes } from '../database/embedded.ts';
import { connectPostgres } from '../database/postgres.ts';
import { createTables } from '../database/tables.ts';

/** Setting up a Postgres takes seconds, copying one doesn't. The copy lies where a new version of it clears it away. */
const image = 'node_modules/@electric-sql/pglite/test-image.tar';

export async function openInMemory(): Promise<PGlite> {
  if (existsSync(image)) return PGlite.create({ loadDataDir: new Blob([readFileSync(image)]), ...plainBytes });
  const postgres = await PGlite.create(plainBytes);
  const dump = await postgres.dumpDataDir('none');
  const written = `${image}.${process.pid}`;
  writeFileSync(written, Buffer.from(await dump.arrayBuffer()));
  renameSync(written, image);
  return postgres;
}

async function openTestDatabase(url = process.env.TEST_DATABASE_URL): Promise<Database> {
  const database = url ? connectPostgres(url) : embeddedDatabase(openInMemory);
  await createTables(database);
  return database;
}

/** Tests let clocks jump by years, and Postgres would wait that long for its next idle moment: timers know 24 days. */
const { setTimeout: wait } = globalThis;
globalThis.setTimeout = ((work: () => void, ms = 0, ...args: []) =>
  wait(work, Math.min(ms, 2 ** 31 - 1), ...args)) as typeof setTimeout;

/** All tests of a process share it, each with stores of its own. */
export const database = await openTestDatabase();
