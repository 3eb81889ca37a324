import * as v from 'valibot';
import type { RequestContext } from '../core/request-context.ts';
import type { KnownStoreAnswer } from '../core/server-api/access.ts';
import { requireBusinessProfile } from '../core/settings.ts';
import { loadSyncSettings } from '../core/sync-settings.ts';
import { enterStore, openStore } from './server-token.ts';
import { syncRequest } from './sync-request.ts';

/**
 * Ways back into the store for a device that has its data and that the server doesn't know: another server, or an older
 * backup of this one, or a new phone with the backup of a lost one. Whoever is back turns sync on, and all that the device
 * has is merged with what the others have.
 */

/** By a code from another device. A store of another business refuses the device, and its code stays good. */
export async function comeBackByCode(context: RequestContext, joinCode: string): Promise<void> {
  const { serverAccess } = context.services;
  const { token } = await enterStore(serverAccess, joinCode, requireBusinessProfile(context).id);
  serverAccess.saveToken(token);
}

const knownStoreShape = v.object({ isKnown: v.boolean() });

/** Whether there is a store to come back to. Of data from an old backup nobody knows. */
export async function isStoreOnServer({ database, services }: RequestContext): Promise<boolean> {
  const { storeId } = loadSyncSettings(database);
  if (storeId === null) return true;
  const request = { method: 'GET', path: `/api/v1/access/store/${storeId}` } as const;
  return (await syncRequest<KnownStoreAnswer>(services.serverAccess, request, knownStoreShape)).isKnown;
}

/**
 * Without a code: the store that the server has lost is opened anew, by the first device that says so. Beside one that the
 * server still has, another is opened; devices of the first come over by a code.
 */
export async function reopenStore({ database, services }: RequestContext, isLost: boolean): Promise<void> {
  const { serverAccess } = services;
  const { storeId } = loadSyncSettings(database);
  serverAccess.saveToken(await openStore(serverAccess, (isLost && storeId) || undefined));
}
