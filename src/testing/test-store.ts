import sqlite3InitModule, { type Database as SqliteConnection } from '@sqlite.org/sqlite-wasm';
import { vi } from 'vitest';
import { type Doors, runOperation } from '../app/operations.ts';
import { bringSchema, startServices } from '../app/start-up.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { openDatabase } from '../core/database/open.ts';
import { type Call, callRooms } from '../core/door.ts';
import { appIdentity } from '../core/identity.ts';
import { lastId } from '../core/ids.ts';
import { type RequestContext, requireRequestContext } from '../core/request-context.ts';
import { type SchemaContract, schemaContract } from '../core/schema/contract.ts';
import type { AppServices } from '../core/services.ts';
import { loadUserSession } from '../core/session.ts';
import type { SendRequest } from '../platform/http.ts';
import { createStore } from '../store/create-store.ts';
import { memoryDevice } from './memory-device.ts';
import { closeAfterwards } from './open-stores.ts';
import { seededBytes } from './seeded-random.ts';

export interface TestStore extends Omit<ReturnType<typeof memoryDevice>, 'startAgain'> {
  services: AppServices;
  database: AppDatabase;
  /** Tests that need the store's server say here how it answers; until then nobody does. */
  server: { answer: SendRequest };
  /** The operations as screens call them. */
  call: Call<Doors>;
  /** For whoever is signed in; fails when nobody is. */
  readonly context: RequestContext;
}

/** The PIN of every user that tests make, with a hash that is quicker to check than a real one. */
export const testPin = '1234';
export const testPinHash = '$2b$04$7b1ESlfS7ZSokHEzvUKoTuB4FjOWCpwmsjUfssVNN0.hgwLUVhN1a';

const sqlite = await sqlite3InitModule();
// Tests look at the errors that they provoke; the console needn't repeat them.
sqlite.config.warn = () => undefined;

/** Stores of this process have its schema. Those that were kept in files may be older. */
const contractOfTests = schemaContract(appIdentity.app, crypto.randomUUID());

export function openMemoryDatabase(contract = contractOfTests): AppDatabase {
  const connection = new sqlite.oo1.DB(':memory:');
  // Small pages make a small image, and copying it is what most tests begin with.
  connection.exec('PRAGMA page_size = 1024');
  return closeAfterwards(openDatabase(sqlite, connection, contract));
}

/** A device on which the app has just been installed. */
export const openFreshDevice = (): TestStore => startOn(copyOf(freshImage()));

/** A workshop that is set up, with its owner "Ani" signed in. */
export function openWorkshop(): TestStore {
  const store = startOn(copyOf(workshopImage()));
  const owner = store.database.selectOne<{ id: string }>('SELECT id FROM users') as { id: string };
  store.services.session = loadUserSession(store.database, owner.id);
  return store;
}

/** The file in which a device keeps its store. */
export const fileOf = ({ database }: TestStore): Uint8Array => sqlite.capi.sqlite3_js_db_export(database.connection);

/** The app starts on such a file, with nobody signed in. */
export const startOnFile = (file: Uint8Array, contract?: SchemaContract): TestStore => startOn(copyOf(file), contract);

/** Another device with the same data, as after a backup was restored. */
export const copyDevice = (store: TestStore): TestStore => startOnFile(fileOf(store));

/** The next start of the app after a restore. */
export function startRestored({ storeFile }: TestStore): TestStore {
  if (!storeFile.replacement) throw new Error('nothing has been restored');
  return startOnFile(storeFile.replacement);
}

const freshImage = once(() => {
  const database = openMemoryDatabase();
  bringSchema(database);
  return imageOf(database);
});

const workshopImage = once(() => {
  // Tests share the image and set the clock, each its own: the workshop is older than all of their days.
  const now = vi.getMockedSystemTime();
  vi.setSystemTime('2025-12-01T01:00:00Z');
  const { database } = openFreshDevice();
  const owner = { name: 'Ani', phone: null, username: 'ani', pin: testPin };
  createStore(database, { name: 'Bengkel Maju', address: null, phone: null }, owner, testPinHash);
  if (now) vi.setSystemTime(now);
  else vi.useRealTimers();
  return imageOf(database);
});

function startOn(connection: SqliteConnection, contract = contractOfTests): TestStore {
  const database = closeAfterwards(openDatabase(sqlite, connection, contract));
  const device = memoryDevice(sqlite);
  const server: TestStore['server'] = { answer: () => Promise.reject(new Error('no server')) };
  const services = startServices(
    database,
    {
      info: { model: 'Test phone' },
      ...device,
      sendRequest: (...request) => server.answer(...request),
    },
    'https://server.test',
  );
  const call = callRooms<Call<Doors>>(async (name, args) =>
    structuredClone(await runOperation(services, name, structuredClone(args))),
  );
  return {
    services,
    database,
    ...device,
    server,
    call,
    get context() {
      return requireRequestContext(services);
    },
  };
}

/** Made by whichever test comes first, and alike in every run, so that a seeded test always goes the same way. */
function once<Value>(make: () => Value): () => Value {
  let value: Value | undefined;
  return () => {
    if (value === undefined) {
      const { getRandomValues } = crypto;
      crypto.getRandomValues = seededBytes(0);
      Object.assign(lastId, { millisecond: -1n, counter: 0n });
      value = make();
      crypto.getRandomValues = getRandomValues;
    }
    return value;
  };
}

/** Creating the schema takes far longer than copying a database that has it. */
function imageOf(database: AppDatabase): Uint8Array {
  const image = sqlite.capi.sqlite3_js_db_export(database.connection);
  database.close();
  return image;
}

function copyOf(image: Uint8Array): SqliteConnection {
  const { capi, wasm, oo1 } = sqlite;
  const connection = new oo1.DB(':memory:');
  const flags = capi.SQLITE_DESERIALIZE_FREEONCLOSE | capi.SQLITE_DESERIALIZE_RESIZEABLE;
  const memory = wasm.allocFromTypedArray(image);
  connection.checkRc(capi.sqlite3_deserialize(connection, 'main', memory, image.byteLength, image.byteLength, flags));
  return connection;
}
