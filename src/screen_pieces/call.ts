import { callRooms } from '../core/door.ts';
import type { Progress } from '../core/long-work.ts';
import { type Reading, resultOf, type StoreWorker } from '../core/worker-protocol.ts';

/** Every room's operations. Empty here: the app, which knows all rooms, fills it in. */
// biome-ignore lint/suspicious/noEmptyInterface: see above
export interface Operations {}

export type Operation<Args extends unknown[], Result> = (...args: Args) => Promise<Result>;

let worker: StoreWorker | undefined;

export function connectStore(store: StoreWorker): void {
  worker = store;
}

function connected(): StoreWorker {
  if (!worker) throw new Error('the store is not open');
  return worker;
}

const run = async (name: string, args: readonly unknown[], work?: number): Promise<unknown> =>
  resultOf(await connected().run(name, args, work));

/** The data worker's operations, to be called from screens: `await call.catalog.archiveItem(id)`. */
export const call = callRooms<Operations>(run);

/** A call whose answer is shown for longer. */
export const readOnce = async <Args extends unknown[], Result>(
  operation: Operation<Args, Result>,
  args: Args,
): Promise<Reading<Result>> => resultOf(await connected().read(operation.name, args)) as Reading<Result>;

const listeners = new Map<number, (progress: Progress) => void>();
let lastWork = 0;

/** A call that takes its time: it tells how far it has come, and can be given up. */
export function startLongWork<Args extends unknown[], Result>(
  operation: Operation<Args, Result>,
  args: Args,
  onProgress: (progress: Progress) => void,
): { result: Promise<Result>; cancel: () => void } {
  lastWork += 1;
  const work = lastWork;
  listeners.set(work, onProgress);
  const result = run(operation.name, args, work).finally(() => listeners.delete(work)) as Promise<Result>;
  return { result, cancel: () => worker?.cancel(work) };
}

export const hearProgress = (work: number, progress: Progress): void => listeners.get(work)?.(progress);
