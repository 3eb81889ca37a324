import type { Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import type { BackupCopy, BackupOrder } from '../../core/backup-copy.ts';
import { AppError, incompleteApp } from '../../core/errors.ts';
import type { Progress } from '../../core/long-work.ts';
import { type CarriedError, restoreError } from '../../core/worker-protocol.ts';
import { type BackupPlace, enterBackupPlace, removeBackupPlace } from './backup-place.ts';

/** What the backup worker is asked time and again until it is done; null gives the backup up. */
export type BackupQuestion = BackupOrder | null;
export type BackupAnswer = IteratorResult<Progress, void> | { error: CarriedError; marks: object };

/** The store's worker alone may ask for it, and once only: it clears away what an earlier run of the app has left. */
export function openBackupCopy(sqlite: Sqlite3Static): BackupCopy {
  let place: BackupPlace | undefined;
  let lastNumber = 0;
  let removed = removeBackupPlace();
  // The next backup tries again, and says so.
  removed.catch(() => undefined);
  return {
    async create() {
      place = await enterBackupPlace(sqlite, `backup-${++lastNumber}`);
      return place.open();
    },
    makeBackup(order) {
      leave();
      return makeInWorker(order);
    },
    remove() {
      leave();
      removed = removed.then(removeBackupPlace, removeBackupPlace);
      return removed;
    },
  };

  function leave(): void {
    place?.leave();
    place = undefined;
  }
}

async function* makeInWorker(order: BackupOrder): AsyncGenerator<Progress, void, void> {
  const worker = new Worker(new URL('./backup-worker.ts', import.meta.url), { type: 'module', name: 'backup' });
  try {
    for (;;) {
      const answer = await ask(worker, order);
      if ('error' in answer) throw Object.assign(restoreError(answer.error), answer.marks);
      if (answer.done) return;
      let isGivenUp = true;
      try {
        yield answer.value;
        isGivenUp = false;
      } finally {
        if (isGivenUp) await ask(worker, null);
      }
    }
  } finally {
    worker.terminate();
  }
}

/**
 * Memory runs short, and the browser ends a worker without a word. The longest step of a large store takes an old phone some
 * seconds, so one that is silent for three minutes is gone. Counted in ticks, as a sleeping app doesn't wait.
 */
const tickMs = 10_000;
const longestSilence = 18;

function ask(worker: Worker, question: BackupQuestion): Promise<BackupAnswer> {
  let ticking: ReturnType<typeof setInterval>;
  return new Promise<BackupAnswer>((resolve, reject) => {
    let ticks = 0;
    ticking = setInterval(() => {
      if (++ticks === longestSilence)
        reject(new AppError('BACKUP_STOPPED', 'Backup terhenti sebelum selesai. Coba lagi.'));
    }, tickMs);
    worker.onmessage = ({ data }) => resolve(data);
    worker.onerror = (event) => {
      // What it works with tells its failures as answers, so this is about its file. The page needn't hear of it.
      event.preventDefault();
      reject(incompleteApp(event.message ?? 'the backup worker is missing'));
    };
    worker.postMessage(question);
  }).finally(() => clearInterval(ticking));
}
