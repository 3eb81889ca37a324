import { requirePermission, sessionHasPermission } from './access.ts';
import type { Permission } from './config/roles.ts';
import type { LongWork } from './long-work.ts';
import { type RequestContext, requireRequestContext } from './request-context.ts';
import type { AppServices } from './services.ts';
import type { UserSession } from './session.ts';

// biome-ignore lint/suspicious/noExplicitAny: what an operation takes is its own business
type WorkOn<First> = (first: First, ...args: any[]) => unknown;
type WorkForUser = WorkOn<RequestContext>;
type WorkForAnybody = WorkOn<AppServices>;
type Work = WorkOn<never>;

/** Who may call an operation: who holds one right of each of these lists, anybody signed in, or anybody. */
export type Caller = readonly (readonly Permission[])[] | 'signed-in' | 'anybody';

/** An operation as it stands in the door of its room. Only the functions below make one. */
export interface Operation<Run extends Work = Work> {
  readonly caller: Caller;
  readonly run: Run;
}

export type Door = Readonly<Record<string, Operation>>;

type Admitted<Works extends Record<string, Work>> = { readonly [Name in keyof Works]: Operation<Works[Name]> };

/** Operations for who holds the right, or one of several. */
export const forRight = <Works extends Record<string, WorkForUser>>(
  right: Permission | readonly Permission[],
  works: Works,
): Admitted<Works> => admit([typeof right === 'string' ? [right] : right], works);

/** Operations for who holds all of these rights. */
export const forAllRights = <Works extends Record<string, WorkForUser>>(
  rights: readonly Permission[],
  works: Works,
): Admitted<Works> =>
  admit(
    rights.map((right) => [right]),
    works,
  );

/** Operations that every signed-in user needs, or that decide by themselves what each may see and do. */
export const forSignedIn = <Works extends Record<string, WorkForUser>>(works: Works): Admitted<Works> =>
  admit('signed-in', works);

/** Operations that also work while nobody is signed in. */
export const forAnybody = <Works extends Record<string, WorkForAnybody>>(works: Works): Admitted<Works> =>
  admit('anybody', works);

function admit<Works extends Record<string, Work>>(caller: Caller, works: Works): Admitted<Works> {
  const entries = Object.entries(works).map(([name, run]) => [name, { caller, run }]);
  return Object.fromEntries(entries) as Admitted<Works>;
}

/** Whether a signed-in user would be let through. */
export const isOpenTo = (session: UserSession, { caller }: Operation): boolean =>
  typeof caller === 'string' || caller.every((rights) => rights.some((right) => sessionHasPermission(session, right)));

/** Lets a call through to its operation, or refuses it. */
export function enter(services: AppServices, { caller, run }: Operation, args: readonly unknown[]): unknown {
  if (caller === 'anybody') {
    services.database.noteOtherSource();
    return (run as WorkForAnybody)(services, ...args);
  }
  const context = requireRequestContext(services);
  if (caller !== 'signed-in') for (const rights of caller) requirePermission(context, ...rights);
  return (run as WorkForUser)(context, ...args);
}

/** An operation as a screen calls it: without its context, and with an answer to wait for. */
type Called<Run> = Run extends (context: never, ...args: infer Args) => infer Result
  ? (...args: Args) => Promise<Result extends LongWork<infer Done> ? Done : Awaited<Result>>
  : never;

/** All rooms with their operations: `call.sales.voidSale(...)`. */
export type Call<Doors extends Record<string, Door>> = {
  readonly [Room in keyof Doors]: { readonly [Name in keyof Doors[Room]]: Called<Doors[Room][Name]['run']> };
};

/**
 * Stands for all rooms where their code isn't: each call goes out by its name, such as "sales.voidSale". An operation
 * is the same function each time and named like itself, so that readings can be told apart.
 */
export function callRooms<Rooms extends object>(
  run: (name: string, args: readonly unknown[]) => Promise<unknown>,
): Rooms {
  const operation = (name: string) =>
    Object.defineProperty((...args: unknown[]) => run(name, args), 'name', { value: name });
  return madeOnDemand((room) => madeOnDemand((name) => operation(`${room}.${name}`))) as Rooms;
}

function madeOnDemand<Value>(make: (name: string) => Value): Record<string, Value> {
  const made = new Map<string, Value>();
  return new Proxy<Record<string, Value>>(
    {},
    {
      get(_, name: string) {
        const value = made.get(name) ?? make(name);
        made.set(name, value);
        return value;
      },
    },
  );
}
