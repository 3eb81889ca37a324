import { AppDatabase } from '../../core/database/database.ts';
import type { LongWork, Progress } from '../../core/long-work.ts';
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
    storeFile.removeCopy();
    return yield* work();
  } finally {
    storeFile.removeCopy();
    leave();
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
