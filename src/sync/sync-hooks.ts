import type { AppDatabase } from '../core/database/database.ts';
import type { AppServices } from '../core/services.ts';
import type { ChangedTables } from './pull.ts';

/** What a room above adds to every exchange with the server. What fails doesn't keep the others from their turn. */
export interface SyncHook {
  /** Before anything is sent. */
  beforePush?(services: AppServices): unknown;
  /** When what other devices have sent is written. After a long absence it takes several runs, and the last one `isWhole`. */
  afterPull?(services: AppServices, changed: ChangedTables, isWhole: boolean): unknown;
  /** When rows that the server had are sent once more: it may have lost what doesn't stand in rows, too. */
  sendAgain?(database: AppDatabase): void;
}

let registered: readonly SyncHook[] = [];

export function registerSyncHooks(hooks: readonly SyncHook[]): void {
  registered = hooks;
}

export const syncHooks = (): readonly SyncHook[] => registered;
