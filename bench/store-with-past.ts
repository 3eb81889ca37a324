import { closeSync, openSync, writeSync } from 'node:fs';
import sqlite3InitModule from '@sqlite.org/sqlite-wasm';
import { startServices } from '../src/app/start-up.ts';
import { currentBusinessDate } from '../src/cash/cash-settings.ts';
import { keepDrawerCheckpoints } from '../src/cash/drawer-checkpoints.ts';
import { variantTexts } from '../src/catalog/catalog-indexes.ts';
import type { AppDatabase } from '../src/core/database/database.ts';
import { openDatabase } from '../src/core/database/open.ts';
import { fillTextIndexes } from '../src/core/database/text-index.ts';
import { appIdentity } from '../src/core/identity.ts';
import { hashPinInBackground } from '../src/core/pin.ts';
import { type RequestContext, requireRequestContext } from '../src/core/request-context.ts';
import { schemaContract } from '../src/core/schema/contract.ts';
import type { AppServices } from '../src/core/services.ts';
import { loadUserSession } from '../src/core/session.ts';
import { writeSetting } from '../src/core/settings.ts';
import { customerTexts } from '../src/customers/customer-indexes.ts';
import { orderTexts } from '../src/service_orders/order-indexes.ts';
import { vehicleTexts } from '../src/service_orders/vehicles/vehicle-indexes.ts';
import { createStore } from '../src/store/create-store.ts';
import { memoryDevice } from '../src/testing/memory-device.ts';
import { type Past, writePast } from './past.ts';

export const sqlite = await sqlite3InitModule();
const pinHash = await hashPinInBackground('1234');

interface StoreWithPast {
  /** That of its owner. */
  context: RequestContext;
  /** What the app does with the database at each start. */
  start: () => void;
}

const sendRequest = () => Promise.reject(new Error('offline'));
const platform = { ...memoryDevice(sqlite), info: {}, sendRequest };
const startOn = (database: AppDatabase): AppServices => startServices(database, platform, 'https://server.test');

/** A phone on which the app has just been installed. */
export const openEmptyPhone = (): AppServices =>
  startOn(openDatabase(sqlite, new sqlite.oo1.DB(':memory:'), schemaContract(appIdentity.app)));

/** A workshop in memory, with the work of some time behind it. */
export function openStoreWithPast(past: Past): StoreWithPast {
  const connection = new sqlite.oo1.DB(':memory:');
  const contract = schemaContract(appIdentity.app, 'bench');
  // Indexes and triggers come with the first start: without them the rows are written much faster.
  const empty = openDatabase(sqlite, connection, contract);
  const owner = { name: 'Ani', phone: null, username: 'ani', pin: '1234' };
  const ownerId = createStore(empty, { name: 'Bengkel Maju', address: null, phone: null }, owner, pinHash);
  writeSetting(empty, 'cash', { mode: 'NO_SHIFT' });
  writePast(empty, currentBusinessDate(empty), past);

  const start = () => startOn(openDatabase(sqlite, connection, contract));
  const services = start();
  services.session = loadUserSession(services.database, ownerId);
  // As the app does by itself soon after a start.
  keepDrawerCheckpoints(services.database);
  for (const _ of fillTextIndexes(services.database, [variantTexts, customerTexts, orderTexts, vehicleTexts]));
  return { context: requireRequestContext(services), start };
}

/** The same workshop as a file, page by page: SQLite's own export would need all the memory twice. */
export function writeStoreFile(past: Past, path: string): void {
  const { database } = openStoreWithPast(past).context;
  const pages = database.connection.prepare('SELECT data FROM sqlite_dbpage ORDER BY pgno');
  const file = openSync(path, 'w');
  while (pages.step()) writeSync(file, pages.getBlob(0) as Uint8Array);
  closeSync(file);
  pages.finalize();
  database.close();
}
