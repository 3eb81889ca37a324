import { resultOf, type StoreWorker } from '../worker-protocol.ts';

/** Every operation of the data worker. Empty here: the app, which knows all rooms, fills it in. */
// biome-ignore lint/suspicious/noEmptyInterface: see above
export interface Operations {}

export type Operation<Args extends unknown[], Result> = (...args: Args) => Promise<Result>;

let worker: StoreWorker | undefined;

export function connectStore(connected: StoreWorker): void {
  worker = connected;
}

const known = new Map<string, Operation<unknown[], unknown>>();

/**
 * The data worker's operations, to be called from screens: `await call.archiveItem(id)`. An operation is the same
 * function each time, named like itself, so that `useRead` can tell readings apart.
 */
export const call = new Proxy({} as Operations, {
  get: (_, name: string) => known.get(name) ?? makeOperation(name),
});

function makeOperation(name: string): Operation<unknown[], unknown> {
  const operation = async (...args: unknown[]) => {
    if (!worker) throw new Error('the store is not open');
    return resultOf(await worker.run(name, args));
  };
  Object.defineProperty(operation, 'name', { value: name });
  known.set(name, operation);
  return operation;
}
