import { closeSync, fsyncSync, mkdirSync, openSync } from 'node:fs';
import { join } from 'node:path';
import { PGlite, type Transaction } from '@electric-sql/pglite';
import { NodeFS } from '@electric-sql/pglite/nodefs';
import type { Database, Queries } from './database.ts';
import { reserveFolder } from './reserve-folder.ts';

/** A Postgres inside this process, with its data in a folder. */
export async function openEmbedded(folder: string): Promise<Database> {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  await reserveFolder(folder);
  const postgres = await PGlite.create({ fs: new DurableFolder(join(folder, 'postgres')), startParams });
  await tidyUp(postgres);
  setInterval(tidyUp, 24 * 3_600_000, postgres).unref();
  return embeddedDatabase(postgres);
}

const startParams = [
  // "-F" leaves it to the system when something reaches the disk: a power cut would take the sales of the last half
  // minute, and phones don't send them again.
  ...PGlite.defaultStartParams.filter((param) => param !== '-F'),
  ...['-c', 'wal_sync_method=fsync'],
  // Until it knows a table's size it would gather a whole log to give one page of it.
  ...['-c', 'enable_bitmapscan=off'],
];

/** Frees the room of rows that were replaced, for which other Postgres have a process of their own. */
const tidyUp = async (postgres: PGlite): Promise<void> => {
  await postgres.exec('VACUUM (ANALYZE)');
};

export const embeddedDatabase = (postgres: PGlite): Database => ({
  ...queriesOf(postgres),
  transaction: (work) => postgres.transaction((transaction) => work(queriesOf(transaction))),
});

const queriesOf = (connection: PGlite | Transaction): Queries => ({
  query: async <Row>(sql: string, values?: readonly unknown[]) =>
    (await connection.query<Row>(sql, values as unknown[])).rows,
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
