import { callRooms } from '../door.ts';
import { resultOf, type StoreWorker } from '../worker-protocol.ts';

/** Every room's operations. Empty here: the app, which knows all rooms, fills it in. */
// biome-ignore lint/suspicious/noEmptyInterface: see above
export interface Operations {}

export type Operation<Args extends unknown[], Result> = (...args: Args) => Promise<Result>;

let worker: StoreWorker | undefined;

export function connectStore(connected: StoreWorker): void {
  worker = connected;
}

/** The data worker's operations, to be called from screens: `await call.catalog.archiveItem(id)`. */
export const call = callRooms<Operations>(async (name, args) => {
  if (!worker) throw new Error('the store is not open');
  return resultOf(await worker.run(name, args));
});
