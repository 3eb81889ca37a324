import * as Comlink from 'comlink';
import type { AppDatabase } from '../../core/database/database.ts';
import { openDatabase } from '../../core/database/open.ts';
import { AppError, errorText, hasCode } from '../../core/errors.ts';
import { appIdentity } from '../../core/identity.ts';
import { finishWork, type LongWorkWatcher } from '../../core/long-work.ts';
import { schemaContract } from '../../core/schema/contract.ts';
import type { AppServices } from '../../core/services.ts';
import { isJoining } from '../../core/sync-settings.ts';
import { answer, type StoreEvent, type StoreListener, type StoreWorker } from '../../core/worker-protocol.ts';
import {
  explainLostStore,
  findLastBackup,
  giveUpStore,
  requireNoLostStore,
  rescueStore,
} from '../../data_io/backup/rescue-store.ts';
import type { RestoreTools } from '../../data_io/backup/restore-backup.ts';
import { openBackupFiles } from '../../platform/browser/backup-files.ts';
import { readPlatformInfo } from '../../platform/browser/device-info.ts';
import { sendRequest } from '../../platform/browser/http.ts';
import { isReplaced } from '../../platform/browser/kept-builds.ts';
import { openPhotoFiles } from '../../platform/browser/photo-files.ts';
import { readRegionFile } from '../../platform/browser/region-file.ts';
import { serverAddress } from '../../platform/browser/server-address.ts';
import { claimStore, openStoreFile } from '../../platform/browser/store-file.ts';
import type { StoreFile } from '../../platform/store-file.ts';
import { AppView, keepRunning } from '../job-runner.ts';
import { type Job, jobs } from '../jobs.ts';
import { runOperation, runReading } from '../operations.ts';
import { startServices } from '../start-up.ts';
import { openBackupCopy } from './backup-copy.ts';
import { loadSqlite } from './load-sqlite.ts';

/** The names of files tell builds apart, but not while somebody works on them. */
const build = import.meta.env.PROD ? self.location.href : undefined;

let listener: StoreListener | undefined;
/** What the screens must still hear when they begin to listen later. */
let unheard: StoreEvent | undefined;
const view = new AppView();
const never = new Promise<never>(() => undefined);
/** Long work that its user has given up, until it notices. */
const cancelled = new Set<number>();

// Opening begins at once, while the screen thread still loads its part.
const files = openFiles().catch(explainOldBrowser);
const opening = open();

/** All that the app keeps on this device. */
async function openFiles() {
  const [sqlite, photoFiles, storePictures, supportPhotos, backupFiles] = await Promise.all([
    loadSqlite(),
    openPhotoFiles('photos'),
    openPhotoFiles('store-pictures'),
    openPhotoFiles('support'),
    openBackupFiles(),
    claimStoreForThisBuild(),
  ]);
  const storeFile = await openStoreFile(sqlite);
  const backupCopy = openBackupCopy(sqlite);
  return { photoFiles, storePictures, supportPhotos, backupFiles, storeFile, backupCopy, startAgain };
}

/**
 * A browser that is too old lacks a function for the files, or SQLite finds it wanting. At an unsafe address and in a private
 * window they fail in other words: no update would help there.
 */
function explainOldBrowser(error: unknown): never {
  if (!/is not a function|OPFS API/.test(errorText(error))) throw error;
  throw new AppError(
    'BROWSER_TOO_OLD',
    'Browser di HP ini sudah terlalu lama. Perbarui Chrome lewat Play Store; di iPhone, perbarui iOS.',
    errorText(error),
  );
}

/** The window that had the store may have updated the app: then this one is of a version that no longer fits. */
async function claimStoreForThisBuild(): Promise<void> {
  let hasWaited = false;
  await claimStore(() => {
    hasWaited = true;
    tellForSure({ type: 'elsewhere' });
  });
  if (hasWaited && (await isReplaced(self.location.href))) await startAgain();
}

function startAgain(): Promise<never> {
  tellForSure({ type: 'startAgain' });
  return never;
}

function tellForSure(event: StoreEvent): void {
  unheard = event;
  listener?.(event);
}

async function open(): Promise<AppServices> {
  const [platform, info] = await Promise.all([files, readPlatformInfo()]);
  await requireNoLostStore(platform);
  const services = startOn(platform.storeFile, (database) =>
    startServices(database, { ...platform, info, readRegionFile, sendRequest }, serverAddress),
  );
  for (const job of jobs) void keepRunning(job, view, (due) => runJob(services, due));
  return services;
}

function startOn(storeFile: StoreFile, start: (database: AppDatabase) => AppServices): AppServices {
  const connection = storeFile.open();
  try {
    return start(openDatabase(storeFile.sqlite, connection, schemaContract(appIdentity.app, build)));
  } catch (error) {
    // A backup may have to take its place.
    connection.close();
    throw explainLostStore(error);
  }
}

async function runJob(services: AppServices, { run }: Job): Promise<void> {
  try {
    await inStore(async () => {
      // Half a store isn't one yet: whoever counts on it, merges or cleans up would do so wrongly.
      while (isJoining(services.database)) await new Promise((resolve) => setTimeout(resolve, 1000));
      await watchChanges(services, () => finishWork(run(services)));
    });
  } catch (error) {
    services.errorLog.recordError(error, (error as Error).stack ?? null, 'app');
  }
}

/** Once another store has taken the place of this one, nobody hears what became of it: the app is about to start again. */
async function inStore<Result>(work: (services: AppServices) => Promise<Result>): Promise<Result> {
  const services = await opening;
  try {
    return await work(services);
  } finally {
    if (unheard?.type === 'startAgain') await never;
  }
}

/** What screens show rests on the rows and on who is signed in: they hear when some work has changed that. */
async function watchChanges<Result>(services: AppServices, work: () => Result): Promise<Awaited<Result>> {
  const { database, session } = services;
  const changes = database.totalChangeCount();
  try {
    return await work();
  } finally {
    if (session !== services.session) listener?.({ type: 'changed' });
    else if (changes !== database.totalChangeCount()) {
      listener?.({ type: 'changed', tables: database.tablesChangedSince(changes) });
    }
  }
}

const watcherFor = (work: number): LongWorkWatcher => ({
  tell: (progress) => listener?.({ type: 'progress', work, progress }),
  isCancelled: () => cancelled.delete(work),
});

/** Nobody is asked for a PIN where the store that knows them can't be opened. One that can be is out of reach here. */
async function lostStore(): Promise<RestoreTools> {
  const error = await opening.then(
    () => null,
    (reason) => reason,
  );
  if (!hasCode(error, 'STORE_LOST')) throw new Error('the store is there');
  return files;
}

const worker: StoreWorker = {
  open(newListener) {
    listener = newListener;
    if (unheard) listener(unheard);
    return answer(async () => {
      await opening;
    });
  },
  run(operation, args, work) {
    const watcher = work === undefined ? undefined : watcherFor(work);
    return inStore((services) =>
      watchChanges(services, () => answer(() => runOperation(services, operation, args, watcher))),
    );
  },
  read: (operation, args) =>
    inStore((services) => watchChanges(services, () => answer(() => runReading(services, operation, args)))),
  cancel(work) {
    cancelled.add(work);
  },
  findLastBackup: () => answer(async () => finishWork(findLastBackup(await lostStore()))),
  rescue: (backup) => answer(async () => finishWork(rescueStore(await lostStore(), backup))),
  giveUpStore: () => answer(async () => finishWork(giveUpStore(await lostStore()))),
  setInView: (isInView) => view.setInView(isInView),
};

export const listen = (port: MessagePort): void => Comlink.expose(worker, port);
