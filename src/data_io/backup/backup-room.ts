import type { AppServices } from '../../core/services.ts';
import { sumOf } from '../../core/sum-of.ts';
import type { BackupFile } from '../../platform/backup-files.ts';
import { isBackupOf, isOfLeftStore, newestFirst, ofReplacedStores } from './backup-names.ts';
import { type FileSteps, withStoreCopy } from './store-copy.ts';

/**
 * Makes a backup with the copy of the store. Where it has no room, the oldest backups go before their time, one after the
 * other. The last good one stays, and so do all where even that wouldn't be enough.
 */
export const makingRoom = <Result>(
  { database, storeFile, backupFiles, backupCopy }: AppServices,
  spared: string | null,
  work: () => FileSteps<Result>,
): FileSteps<Result> =>
  withStoreCopy(storeFile, async function* () {
    // For the copy, and for the packed backup that is made of it.
    const { needed } = database.selectOne(
      'SELECT page_count * page_size * 5 / 4 AS needed FROM pragma_page_count, pragma_page_size',
    ) as { needed: number };
    for (;;) {
      try {
        // What is left of one that was cut off takes room, too.
        await backupCopy.remove();
        await backupFiles.requireRoom(needed);
        return yield* work();
      } catch (error) {
        const isFull = error instanceof Error && error.name === 'QuotaExceededError';
        const dispensable = isFull ? oldestFirst(await backupFiles.list(), spared) : [];
        const [oldest] = dispensable;
        if (!oldest) throw error;
        const taken = sumOf(dispensable.map(({ bytes }) => bytes));
        await backupFiles.requireRoom(Math.max(0, needed - taken));
        await backupFiles.remove(oldest.name);
      }
    }
  });

/** Those of stores that were replaced or left come last, after the older ones of the same store. */
function oldestFirst(files: readonly BackupFile[], spared: string | null): BackupFile[] {
  const now = new Date();
  const known = newestFirst(files, now);
  const lastGood = known.find(({ name }) => !isBackupOf(name, 'rusak'));
  const replaced = ofReplacedStores(files, now).filter((file) => file !== lastGood);
  const own = known.filter((file) => !isOfLeftStore(file.name) && !replaced.includes(file) && file !== lastGood);
  const left = known.filter(({ name }) => isOfLeftStore(name));
  return [...own.reverse(), ...replaced.reverse(), ...left.reverse()].filter(({ name }) => name !== spared);
}
