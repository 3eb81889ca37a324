import '../../platform/browser/array-copies.ts';
import type { BackupOrder } from '../../core/backup-copy.ts';
import { AppDatabase } from '../../core/database/database.ts';
import { appIdentity } from '../../core/identity.ts';
import type { Progress } from '../../core/long-work.ts';
import { schemaContract } from '../../core/schema/contract.ts';
import { carryError } from '../../core/worker-protocol.ts';
import { makeBackup } from '../../data_io/backup/make-backup.ts';
import type { FileSteps } from '../../data_io/backup/store-copy.ts';
import { openBackupFiles } from '../../platform/browser/backup-files.ts';
import type { BackupAnswer, BackupQuestion } from './backup-copy.ts';
import { enterBackupPlace } from './backup-place.ts';
import { loadSqlite } from './load-sqlite.ts';

// Lives for one backup: the store's worker leaves it the copy, asks it to go on until all is done, and ends it.

/** Often enough for who looks at the progress, and seldom enough for the store's worker. */
const sliceMs = 200;

let steps: FileSteps<void> | undefined;

addEventListener('message', async ({ data: order }: MessageEvent<BackupQuestion>) => {
  steps ??= work(order as BackupOrder);
  postMessage(await (order ? goOn(steps) : steps.return()).catch(carry));
});

async function* work(order: BackupOrder): FileSteps<void> {
  const [sqlite, files] = await Promise.all([loadSqlite(), openBackupFiles()]);
  const place = await enterBackupPlace(sqlite, 'backup');
  const copy = new AppDatabase(sqlite, place.open(), schemaContract(appIdentity.app));
  yield* makeBackup(copy, files, order);
}

async function goOn(steps: FileSteps<void>): Promise<IteratorResult<Progress, void>> {
  const sliceEnd = performance.now() + sliceMs;
  for (;;) {
    const step = await steps.next();
    if (step.done || performance.now() >= sliceEnd) return step;
  }
}

function carry(error: unknown): BackupAnswer {
  // By these others tell a full phone and a damaged store from the rest.
  const { name, resultCode } = error as Error & { resultCode?: number };
  return { error: carryError(error), marks: { name, resultCode } };
}
