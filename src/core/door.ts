import type { RequestContext } from './request-context.ts';
import type { AppServices } from './services.ts';

// biome-ignore lint/suspicious/noExplicitAny: what an operation takes is its own business
type Arguments = any[];

/** Each room's door: the operations that screens may call. */
export interface Door {
  /** They need a signed-in user; the context says who it is. */
  readonly operations: Readonly<Record<string, (context: RequestContext, ...args: Arguments) => unknown>>;
  /** They also work while nobody is signed in. */
  readonly openOperations: Readonly<Record<string, (services: AppServices, ...args: Arguments) => unknown>>;
}

/** An operation as a screen calls it: without its context, and with an answer to wait for. */
type Called<Operation> = Operation extends (context: never, ...args: infer Args) => infer Result
  ? (...args: Args) => Promise<Awaited<Result>>
  : never;

export type Call<Doors extends Door> = {
  readonly [Name in keyof Doors['operations']]: Called<Doors['operations'][Name]>;
} & {
  readonly [Name in keyof Doors['openOperations']]: Called<Doors['openOperations'][Name]>;
};
