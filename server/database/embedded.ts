import { closeSync, fsyncSync, mkdirSync, openSync } from 'node:fs';
import { statfs } from 'node:fs/promises';
import { join } from 'node:path';
import { setImmediate as breathe } from 'node:timers/promises';
import { PGlite, types } from '@electric-sql/pglite';
import { NodeFS } from '@electric-sql/pglite/nodefs';
import type { Database, Queries } from './database.ts';
import { reserveFolder } from './reserve-folder.ts';

/** A Postgres inside this process, with its data in a folder. */
export async function openEmbedded(folder: string): Promise<Database> {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  await reserveFolder(folder);
  const fs = () => new DurableFolder(join(folder, 'postgres'));
  const database = embeddedDatabase(() => PGlite.create({ fs: fs(), startParams, ...plainBytes }));
  const [all] = await database.query<{ bytes: number }>(
    `SELECT sum(${bytesToClear})::bigint AS bytes FROM pg_class WHERE relkind IN ('r', 't')`,
  );
  await (Number(all?.bytes) < (await freeBytes(folder)) ? database.query('VACUUM (ANALYZE)') : readInSteps(database));
  setInterval(
    () => void tidyUp(database, folder).catch(() => console.error('the database could not be tidied up')),
    60_000,
  ).unref();
  return database;
}

async function freeBytes(folder: string): Promise<number> {
  const { bavail, bsize } = await statfs(folder);
  return bavail * bsize;
}

/** The next start goes through the log of writes again, and the disk has to hold it. */
const logMegabytes = 200;

const startParams = [
  // "-F" leaves it to the system when something reaches the disk: a power cut would take the sales of the last half
  // minute, and phones don't send them again.
  ...PGlite.defaultStartParams.filter((param) => param !== '-F'),
  ...['-c', 'wal_sync_method=fsync'],
  // So many of the log's files stay for what comes next, also when the disk is full.
  ...['-c', `max_wal_size=${logMegabytes}MB`],
  // Until it knows a table's size it would gather a whole log to give one page of it.
  ...['-c', 'enable_bitmapscan=off'],
];

/** A photo travels as it is. As the text that it would become, it keeps everybody waiting for seconds. */
export const plainBytes = {
  serializers: { [types.BYTEA]: (bytes: Uint8Array) => bytes as never },
  parsers: { [types.BYTEA]: (text: string) => new Uint8Array(Buffer.from(text.slice(2), 'hex')) },
};

/** A vacuum writes the pages of new rows to the log. A Postgres that has filled its disk so wouldn't start any more. */
const bytesToClear = 'pg_relation_size(oid) - 8192 * relallvisible::bigint';

/**
 * Clears the log of writes, frees the room of rows that were replaced, and looks at what is new. Other Postgres have processes
 * of their own for it.
 */
async function tidyUp({ query }: Database, folder: string): Promise<void> {
  const longLog = await query(
    `SELECT FROM pg_control_checkpoint() WHERE pg_current_wal_lsn() - redo_lsn > ${logMegabytes} * 1024 * 1024`,
  );
  if (longLog.length > 0) await query('CHECKPOINT');
  const free = await freeBytes(folder);
  // Already to look at some of the new rows may take 240 MB there.
  if (free < 300_000_000) return;
  const untidy = {
    'VACUUM (ANALYZE)': `n_dead_tup > 10000 + 0.2 * n_live_tup AND ${bytesToClear} < ${free}`,
    // Behind new rows there is nothing to clear, and all would wait for it.
    ANALYZE: "n_mod_since_analyze > 10000 + 0.1 * n_live_tup AND schemaname <> 'pg_toast'",
  };
  for (const [work, condition] of Object.entries(untidy)) {
    const tables = await query<{ name: string }>(
      `SELECT oid::regclass::text AS name FROM pg_stat_all_tables JOIN pg_class ON oid = relid WHERE ${condition}`,
    );
    for (const { name } of tables) await query(`${work} ${name}`);
  }
}

/**
 * Whoever first reads new rows has Postgres write their pages to its log. Where the disk may have no room for all of
 * them at once, this comes before anybody reads much.
 */
async function readInSteps({ query }: Database): Promise<void> {
  const tables = await query<{ name: string; pages: number }>(
    `SELECT oid::regclass::text AS name, pg_relation_size(oid) / 8192 AS pages FROM pg_class
     WHERE relkind IN ('r', 't') AND relnamespace <> 'pg_catalog'::regnamespace`,
  );
  for (const { name, pages } of tables) {
    for (let page = 0; page < pages; page += 5000) {
      await query(`SELECT count(*) FROM ${name} WHERE ctid >= '(${page},0)' AND ctid < '(${page + 5000},0)'`);
      await query('CHECKPOINT');
    }
  }
}

/**
 * Gives the room of removed rows back to the disk; else Postgres keeps it for new ones. It writes a table anew to do so,
 * and all of it to the log, too: where the disk could fill up, the table stays as it is. Tells how many bytes would have
 * to be free.
 */
export async function giveBackRoom({ query }: Database, folder: string): Promise<number> {
  const tables = await query<{ name: string; bytes: number; needed: number }>(
    `SELECT oid::regclass::text AS name, pg_table_size(oid) AS bytes, 2 * pg_total_relation_size(oid) AS needed
     FROM pg_class WHERE relkind = 'r' AND relnamespace = 'public'::regnamespace ORDER BY needed`,
  );
  for (const { name, bytes, needed } of tables) {
    if (needed > (await freeBytes(folder))) return Math.max(...tables.map((table) => table.needed));
    // Nobody should wait an hour for hardly any room. How much a large table has, a part of its rows tells.
    await query(`CREATE TEMP TABLE part AS SELECT * FROM ${name} TABLESAMPLE BERNOULLI (5)`);
    const [part] = await query<{ bytes: number }>("SELECT pg_table_size('part') AS bytes");
    await query('DROP TABLE part');
    if (bytes > 100_000_000 && Number(part?.bytes) / 0.05 > 0.9 * bytes) continue;
    // One after the other, so that the log never holds both.
    for (const work of ['VACUUM', 'VACUUM FULL']) {
      await query(`${work} ${name}`);
      await query('CHECKPOINT');
    }
  }
  return 0;
}

/**
 * All wait for one another here. A Postgres that has given up, as it does when its disk is full, would keep this process busy
 * for ever: nobody gets to it any more, and a new one goes on from what is on the disk.
 */
export function embeddedDatabase(open: () => Promise<PGlite>): Database {
  let postgres: Promise<PGlite> | null = null;
  let last: Promise<unknown> = Promise.resolve();
  const reopen = () => {
    postgres = open();
    // Trying costs time, and the disk may be full for long.
    postgres.catch(() => setTimeout(giveUp, 10_000).unref());
    return postgres;
  };
  const giveUp = () => {
    postgres = null;
  };
  const takeTurn = <Result>(work: (postgres: PGlite) => Promise<Result>): Promise<Result> => {
    const turn = last.then(async () => {
      try {
        return await work(await (postgres ?? reopen()));
      } catch (error) {
        if (hasGivenUp(error)) giveUp();
        throw error;
      }
    });
    // This Postgres never waits for anything, so who asks again and again would keep all others from being heard.
    last = turn.catch(() => undefined).then(() => breathe());
    return turn;
  };
  return {
    query: (sql, values) => takeTurn((postgres) => queriesOf(postgres).query(sql, values)),
    transaction: (work) =>
      takeTurn(async (postgres) => {
        await postgres.exec('BEGIN');
        try {
          const result = await work(queriesOf(postgres));
          await postgres.exec('COMMIT');
          return result;
        } catch (error) {
          if (!hasGivenUp(error)) await postgres.exec('ROLLBACK');
          throw error;
        }
      }),
  };
}

const hasGivenUp = (error: unknown): boolean => (error as { severity?: string }).severity === 'PANIC';

const queriesOf = (postgres: PGlite): Queries => ({
  query: async <Row>(sql: string, values?: readonly unknown[]) =>
    (await postgres.query<Row>(sql, values as unknown[])).rows,
});

interface OpenFile {
  /** Missing for a folder. */
  nfd?: number;
  node: object;
}

interface FileSystemModule {
  NODEFS: { realPath(node: object): string; stream_ops: { fsync?(file: OpenFile): number } };
}

/** A folder whose files can be written to the disk for good, which the one that we are given doesn't know. */
class DurableFolder extends NodeFS {
  override async init(...args: Parameters<NodeFS['init']>): ReturnType<NodeFS['init']> {
    const start = await super.init(...args);
    const addFsync = ({ NODEFS }: FileSystemModule) => {
      NODEFS.stream_ops.fsync = ({ nfd, node }) => {
        const file = nfd ?? openSync(NODEFS.realPath(node), 'r');
        fsyncSync(file);
        if (nfd === undefined) closeSync(file);
        return 0;
      };
    };
    start.emscriptenOpts.preRun?.push(addFsync as never);
    return start;
  }
}
