/*
 * Gathers the operations of the rooms into one table and runs them by names such as
 * "room.operation". Such a name is looked up in a map made from `doors` when the module loads, and
 * `enter` then gets the services, the operation and the arguments. `runOperation` hands back the
 * bare answer, while `runReading` adds what the answer rests on. The app's own room refers back to
 * the table: `loadRootState` is given a function that goes through the same map to tell which
 * doors are closed to a session.
 */
import { operations as cash } from '../cash/operations.ts';
import { operations as catalog } from '../catalog/operations.ts';
import { operations as commissions } from '../commissions/operations.ts';
import { noteScreenError } from '../core/diagnostics/error-notes.ts';
import { type Door, enter, forAnybody, isOpenTo, type Operation } from '../core/door.ts';
import { dropDraft, keepDraft, loadDraft } from '../core/drafts.ts';
import { AppError } from '../core/errors.ts';
import { finishWork, isLongWork, type LongWorkWatcher } from '../core/long-work.ts';
import type { AppServices } from '../core/services.ts';
import type { UserSession } from '../core/session.ts';
import type { Reading } from '../core/worker-protocol.ts';
import { operations as customers } from '../customers/operations.ts';
import { operations as dataIo } from '../data_io/operations.ts';
import { operations as directory } from '../directory/operations.ts';
import { operations as finance } from '../finance/operations.ts';
import { operations as inventory } from '../inventory/operations.ts';
import { operations as pos } from '../pos/operations.ts';
import { operations as priceList } from '../price_list/operations.ts';
import { operations as printing } from '../printing/operations.ts';
import { operations as purchasing } from '../purchasing/operations.ts';
import { operations as receivables } from '../receivables/operations.ts';
import { operations as reports } from '../reports/operations.ts';
import { operations as sales } from '../sales/operations.ts';
import { operations as serviceOrders } from '../service_orders/operations.ts';
import { operations as staff } from '../staff/operations.ts';
import { operations as store } from '../store/operations.ts';
import { operations as support } from '../support/operations.ts';
import { operations as sync } from '../sync/operations.ts';
import { operations as updates } from '../updates/operations.ts';
import { operations as workshop } from '../workshop/operations.ts';
import { loadRootState, type RootState } from './root-state.ts';

/** Everything that screens may ask of the data worker, room by room. */
export const doors = {
  app: {
    ...forAnybody({
      // The arrow function puts off reading `closedDoorsFor`, a const set further down, until the
      // operation runs. Read while `doors` is being made, it would have no value yet and throw.
      loadRootState: (services): RootState => loadRootState(services, closedDoorsFor),
      noteScreenError,
      loadDraft,
      keepDraft,
      dropDraft,
    }),
  },
  sync,
  printing,
  staff,
  store,
  inventory,
  catalog,
  cash,
  finance,
  customers,
  purchasing,
  receivables,
  pos,
  sales,
  priceList,
  serviceOrders,
  workshop,
  commissions,
  reports,
  dataIo,
  directory,
  support,
  updates,
} satisfies Record<string, Door>;

export type Doors = typeof doors;

/**
 * Runs one operation, such as "sales.voidSale", for whoever is signed in at that moment. What took its time is no answer for
 * somebody else, who has been given the phone meanwhile: it may be a file with all data of the store.
 */
export async function runOperation(
  services: AppServices,
  name: string,
  args: readonly unknown[],
  watcher?: LongWorkWatcher,
): Promise<unknown> {
  const operation = findOperation(name);
  // Taken before the work starts, because `services.session` may hold somebody else's session, or
  // none, once the await below is over.
  const { session } = services;
  const work = enter(services, operation, args);
  const answer = await finishWork(work, watcher);
  // Asked of `work`, not of `answer`, which no longer tells how it came about. A user who signed
  // out meanwhile also counts as changed, as undefined differs from the earlier id; nobody before
  // and nobody after counts as the same.
  const isForOneUser = isLongWork(work) && operation.caller !== 'anybody';
  if (isForOneUser && services.session?.userId !== session?.userId) throw new AppError('CANCELLED', 'Dibatalkan');
  return answer;
}

/** The same for a screen that goes on showing the answer. What takes its time may have read anything. */
export async function runReading(services: AppServices, name: string, args: readonly unknown[]): Promise<Reading> {
  const { result, restsOn } = services.database.watchSources(() => enter(services, findOperation(name), args));
  // Work that goes on after `enter` has returned can read more tables once the watching is over,
  // so its list would be incomplete. It gets null in place of the list.
  const isThere = !(result instanceof Promise || isLongWork(result));
  return { answer: await finishWork(result), restsOn: isThere ? restsOn : null };
}

function findOperation(name: string): Operation {
  const operation = operations.get(name);
  if (!operation) throw new Error(`unknown operation ${name}`);
  return operation;
}

/**
 * The room goes before the name, so that two rooms may each have an operation of the same name:
 * `voidSale` in `sales` becomes "sales.voidSale".
 */
const operations = new Map<string, Operation>(
  Object.entries<Door>(doors).flatMap(([room, door]) =>
    Object.entries(door).map(([name, operation]) => [`${room}.${name}`, operation] as const),
  ),
);

/**
 * Gives full names as in the map, room included, in the order of `doors`.
 */
const closedDoorsFor = (session: UserSession): string[] =>
  Array.from(operations)
    .filter(([, operation]) => !isOpenTo(session, operation))
    .map(([name]) => name);
