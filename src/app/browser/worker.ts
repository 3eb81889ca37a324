import sqlite3InitModule from '@sqlite.org/sqlite-wasm';
import * as Comlink from 'comlink';
import { openDatabase } from '../../core/database/open.ts';
import { appIdentity } from '../../core/identity.ts';
import { schemaContract } from '../../core/schema/contract.ts';
import type { AppServices } from '../../core/services.ts';
import { answer, type StoreListener, type StoreWorker } from '../../core/worker-protocol.ts';
import { readPlatformInfo } from '../../platform/browser/device-info.ts';
import { claimStore, openStoreFile } from '../../platform/browser/store-file.ts';
import { jobs } from '../jobs.ts';
import { runOperation } from '../operations.ts';
import { startServices } from '../start-up.ts';

/** The address of the server for syncing and support; the app works without it. */
const serverAddress = import.meta.env.VITE_SERVER_ADDRESS ?? self.location.origin;

let listener: StoreListener | undefined;
let isElsewhere = false;

// Opening begins at once, while the screen thread still loads its part.
const opening = open();

async function open(): Promise<AppServices> {
  const [sqlite, platform] = await Promise.all([
    sqlite3InitModule(),
    readPlatformInfo(),
    claimStore(() => {
      isElsewhere = true;
      listener?.('elsewhere');
    }),
  ]);
  const database = openDatabase(sqlite, await openStoreFile(sqlite), schemaContract(appIdentity.app));
  const services = startServices(database, platform, serverAddress);
  for (const { everySeconds, run } of jobs) setInterval(() => run(services), everySeconds * 1000);
  return services;
}

/** What screens show rests on the rows and on who is signed in. */
const stateOf = ({ database, session }: AppServices) => [database.totalChangeCount(), session] as const;

const worker: StoreWorker = {
  open(newListener) {
    listener = newListener;
    if (isElsewhere) listener('elsewhere');
    return answer(async () => {
      await opening;
    });
  },
  async run(operation, args) {
    const services = await opening;
    const [changes, session] = stateOf(services);
    const result = await answer(() => runOperation(services, operation, args));
    const [changesNow, sessionNow] = stateOf(services);
    if (changes !== changesNow || session !== sessionNow) listener?.('changed');
    return result;
  },
};

Comlink.expose(worker);
