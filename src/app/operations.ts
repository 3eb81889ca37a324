import * as cash from '../cash/operations.ts';
import * as catalog from '../catalog/operations.ts';
import { noteScreenError } from '../core/diagnostics/error-notes.ts';
import type { Door } from '../core/door.ts';
import { requireRequestContext } from '../core/request-context.ts';
import type { AppServices } from '../core/services.ts';
import * as customers from '../customers/operations.ts';
import * as pos from '../pos/operations.ts';
import * as printing from '../printing/operations.ts';
import * as sales from '../sales/operations.ts';
import * as staff from '../staff/operations.ts';
import * as store from '../store/operations.ts';
import { loadRootState } from './root-state.ts';

/** Everything that screens may ask of the data worker, gathered from the doors of all rooms. */
const doors = {
  operations: {
    ...printing.operations,
    ...staff.operations,
    ...store.operations,
    ...catalog.operations,
    ...cash.operations,
    ...customers.operations,
    ...pos.operations,
    ...sales.operations,
  },
  openOperations: {
    ...staff.openOperations,
    ...store.openOperations,
    loadRootState,
    noteScreenError,
  },
} satisfies Door;

export type Doors = typeof doors;

/** Runs one operation by its name, for whoever is signed in at that moment. */
export async function runOperation(services: AppServices, name: string, args: readonly unknown[]): Promise<unknown> {
  const { operations, openOperations }: Door = doors;
  if (Object.hasOwn(openOperations, name)) return openOperations[name]?.(services, ...args);
  if (Object.hasOwn(operations, name)) return operations[name]?.(requireRequestContext(services), ...args);
  throw new Error(`unknown operation ${name}`);
}
