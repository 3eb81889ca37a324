import sqlite3InitModule from '@sqlite.org/sqlite-wasm';
import * as Comlink from 'comlink';
import { openDatabase } from '../../core/database/open.ts';
import { appIdentity } from '../../core/identity.ts';
import { finishWork, type LongWorkWatcher } from '../../core/long-work.ts';
import { schemaContract } from '../../core/schema/contract.ts';
import type { AppServices } from '../../core/services.ts';
import { answer, type StoreListener, type StoreWorker } from '../../core/worker-protocol.ts';
import { readPlatformInfo } from '../../platform/browser/device-info.ts';
import { sendRequest } from '../../platform/browser/http.ts';
import { openPhotoFiles } from '../../platform/browser/photo-files.ts';
import { claimStore, openStoreFile } from '../../platform/browser/store-file.ts';
import { AppView, keepRunning } from '../job-runner.ts';
import { type Job, jobs } from '../jobs.ts';
import { runOperation } from '../operations.ts';
import { startServices } from '../start-up.ts';

/** The address of the server for syncing and support; the app works without it. */
const serverAddress = import.meta.env.VITE_SERVER_ADDRESS ?? self.location.origin;

let listener: StoreListener | undefined;
let isElsewhere = false;
const view = new AppView();
/** Long work that its user has given up, until it notices. */
const cancelled = new Set<number>();

// Opening begins at once, while the screen thread still loads its part.
const opening = open();

async function open(): Promise<AppServices> {
  const [sqlite, info, photoFiles, storePictures] = await Promise.all([
    sqlite3InitModule(),
    readPlatformInfo(),
    openPhotoFiles('photos'),
    openPhotoFiles('store-pictures'),
    claimStore(() => {
      isElsewhere = true;
      listener?.({ type: 'elsewhere' });
    }),
  ]);
  const database = openDatabase(sqlite, await openStoreFile(sqlite), schemaContract(appIdentity.app));
  const services = startServices(database, { info, photoFiles, storePictures, sendRequest }, serverAddress);
  for (const job of jobs) void keepRunning(job, view, (due) => runJob(services, due));
  return services;
}

async function runJob(services: AppServices, { run }: Job): Promise<void> {
  try {
    await watchChanges(services, () => finishWork(run(services)));
  } catch (error) {
    services.errorLog.recordError(error, (error as Error).stack ?? null, 'app');
  }
}

/** What screens show rests on the rows and on who is signed in: they hear when some work has changed that. */
async function watchChanges<Result>(services: AppServices, work: () => Result): Promise<Awaited<Result>> {
  const stateNow = () => [services.database.totalChangeCount(), services.session] as const;
  const [changes, session] = stateNow();
  try {
    return await work();
  } finally {
    const [changesNow, sessionNow] = stateNow();
    if (changes !== changesNow || session !== sessionNow) listener?.({ type: 'changed' });
  }
}

const watcherFor = (work: number): LongWorkWatcher => ({
  tell: (progress) => listener?.({ type: 'progress', work, progress }),
  isCancelled: () => cancelled.delete(work),
});

const worker: StoreWorker = {
  open(newListener) {
    listener = newListener;
    if (isElsewhere) listener({ type: 'elsewhere' });
    return answer(async () => {
      await opening;
    });
  },
  async run(operation, args, work) {
    const services = await opening;
    const watcher = work === undefined ? undefined : watcherFor(work);
    return watchChanges(services, () => answer(() => runOperation(services, operation, args, watcher)));
  },
  cancel(work) {
    cancelled.add(work);
  },
  setInView: (isInView) => view.setInView(isInView),
};

Comlink.expose(worker);
