import type { Database, Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import { AppDatabase } from '../../core/database/database.ts';
import type { LongWork, Progress, Steps } from '../../core/long-work.ts';
import type { SchemaContract } from '../../core/schema/contract.ts';
import type { StoreFile } from '../../platform/store-file.ts';

/** Work that also waits for files. */
export type FileSteps<Result> = AsyncGenerator<Progress, Result, void>;

const turns = new WeakMap<StoreFile, Promise<void>>();

/** There is room for one copy of the store: whoever needs it waits until it is free, and leaves nothing behind. */
export async function* withStoreCopy<Result>(storeFile: StoreFile, work: () => LongWork<Result>): FileSteps<Result> {
  const before = turns.get(storeFile);
  let leave: () => void = () => undefined;
  const turn = new Promise<void>((resolve) => {
    leave = resolve;
  });
  turns.set(storeFile, turn);
  await before;
  try {
    await storeFile.removeCopy();
    return yield* work();
  } finally {
    await storeFile.removeCopy().finally(leave);
  }
}

/** Works with the copy as it is: nothing is added to it, and what is wrong with it shows. */
export async function* readingCopy<Result>(
  storeFile: StoreFile,
  contract: SchemaContract,
  work: (copy: AppDatabase) => LongWork<Result>,
): FileSteps<Result> {
  const copy = new AppDatabase(storeFile.sqlite, storeFile.openCopy(), contract);
  try {
    return yield* work(copy);
  } finally {
    copy.close();
  }
}

/** For a copy that is thrown away when its work is cut off. */
export const neverKept = 'PRAGMA journal_mode = OFF; PRAGMA synchronous = OFF; PRAGMA cache_size = -2048';

const pagesPerStep = 32;
const stepsPerFlush = 16;

/**
 * Fills the copy with the store, a few pages at a time. What a sale changes in between, SQLite changes in the copy too: in
 * the end it is the store as it is then.
 */
export function* copyStore(sqlite: Sqlite3Static, { connection: store }: AppDatabase, copy: AppDatabase): Steps<void> {
  const { capi, SQLite3Error } = sqlite;
  copy.execute(neverKept);
  const backup = capi.sqlite3_backup_init(copy.connection, 'main', store, 'main');
  try {
    for (let step = 1; ; step++) {
      const result = capi.sqlite3_backup_step(backup, pagesPerStep);
      if (result === capi.SQLITE_DONE) break;
      if (result !== capi.SQLITE_OK) throw new SQLite3Error(result);
      if (step % stepsPerFlush === 0) flushFile(sqlite, copy.connection);
      const total = capi.sqlite3_backup_pagecount(backup);
      yield { done: total - capi.sqlite3_backup_remaining(backup), total, text: 'Menyalin data' };
    }
  } finally {
    capi.sqlite3_backup_finish(backup);
  }
  // The copy has no log beside it, as its header would say.
  copy.execute('PRAGMA journal_mode = OFF');
}

/**
 * Has the device store what SQLite has written so far. Closing a file does so as well, and with hundreds of megabytes at once
 * the till would wait for that.
 */
function flushFile({ capi, wasm }: Sqlite3Static, connection: Database): void {
  const { pstack } = wasm;
  const top = pstack.pointer;
  const found = pstack.allocPtr();
  capi.sqlite3_file_control(connection, 'main', capi.SQLITE_FCNTL_FILE_POINTER, found);
  const file = wasm.peekPtr(found);
  pstack.restore(top);
  const methods = new capi.sqlite3_io_methods(new capi.sqlite3_file(file).$pMethods);
  // Its types leave out the $ with which the pointers of a struct are named.
  const { $xSync } = methods as unknown as { $xSync: number };
  wasm.functionEntry($xSync)?.(file, capi.SQLITE_SYNC_NORMAL);
}
