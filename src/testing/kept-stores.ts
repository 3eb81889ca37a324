import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { brotliCompressSync, brotliDecompressSync } from 'node:zlib';
import { appIdentity } from '../core/identity.ts';
import { dailyWork } from './daily-work.ts';
import { seededRandom } from './seeded-random.ts';
import { fillShelves } from './shared-shop.ts';
import { SyncedDevices } from './synced-devices.ts';
import { fileOf } from './test-store.ts';

const folder = 'src/testing/stores';
const pathOf = (version: string): string => `${folder}/${version}.db.br`;

/** The versions of which a store is kept. */
export const keptVersions = (): string[] => readdirSync(folder).map((name) => name.slice(0, -'.db.br'.length));

export const readKeptStore = (version: string): Uint8Array<ArrayBuffer> =>
  new Uint8Array(brotliDecompressSync(readFileSync(pathOf(version))));

/** Keeps a store as this version leaves it behind, unless there is one. `npm version` commits it with the new number. */
export async function keepStoreOfThisVersion(): Promise<void> {
  const path = pathOf(appIdentity.version);
  if (!existsSync(path)) writeFileSync(path, brotliCompressSync(await busyStore()));
}

/** Two phones of a workshop have done everything that people do, and one of them has not yet sent all of it. */
async function busyStore(): Promise<Uint8Array> {
  const random = seededRandom(1);
  const devices = new SyncedDevices();
  const device = await devices.begin();
  await devices.on(device, fillShelves);
  await devices.sync(device);
  const other = await devices.join();
  const workOn = async (phone: typeof device) => {
    const owner = phone.store.services.session;
    for (const work of dailyWork) {
      // Somebody else may have signed in meanwhile.
      phone.store.services.session = owner;
      await devices.on(phone, (store) => work(store, random));
    }
  };
  for (const phone of [device, other, device, other]) await workOn(phone);
  await devices.meet();
  device.isOnline = false;
  await workOn(device);
  device.store.database.execute('VACUUM');
  return fileOf(device.store);
}
