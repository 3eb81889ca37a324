import * as v from 'valibot';
import { AppError, hasCode } from '../core/errors.ts';
import { filledText } from '../core/json.ts';
import type { ServerAccess } from '../core/server-access.ts';
import type { JoinAnswer, JoinRequest } from '../core/server-api/access.ts';
import type { AppServices } from '../core/services.ts';
import { loadSyncSettings, wasShared } from '../core/sync-settings.ts';
import { syncRequest } from './sync-request.ts';

const accessShape = v.object({ token: filledText, mayRenewOwnerPin: v.fallback(v.boolean(), false) });

/**
 * Does something on the server for a store that may have no place there yet, or none any more. A new one is opened only
 * for data that no other device has: with any other, the shop would have two stores that never meet.
 */
export async function withServerToken<Result>(
  { database, serverAccess }: AppServices,
  work: () => Promise<Result>,
  isShared = wasShared(loadSyncSettings(database)),
): Promise<Result> {
  const openNew = async () => {
    if (isShared) throw new AppError('UNKNOWN_DEVICE', unknownDevice);
    serverAccess.saveToken(await openStore(serverAccess));
  };
  if (serverAccess.apiToken() === null) await openNew();
  try {
    return await work();
  } catch (error) {
    if (!hasCode(error, 'UNAUTHENTICATED')) throw error;
    await openNew();
    return work();
  }
}

const unknownDevice =
  'Toko ini sudah pernah dicadangkan ke server, dan server tidak mengenal HP ini. Masuk lagi dengan kode dari HP lain.';

/** For what the server does only for a shop that it knows. */
export function requireServerToken(server: ServerAccess): void {
  if (server.apiToken() !== null) return;
  throw new AppError(
    'SYNC_REQUIRED',
    'HP ini belum terhubung ke server. Nyalakan dulu "Cadangkan ke server" di Pengaturan → Sinkronisasi.',
  );
}

/** A token for a new store on the server, or for one that it has lost. */
export const openStore = async (server: ServerAccess, lostStoreId?: string): Promise<string> =>
  (await askForAccess(server, `/api/v1/access/store${lostStoreId === undefined ? '' : `/${lostStoreId}`}`)).token;

/** A token for the store that a code belongs to. */
export async function enterStore(server: ServerAccess, code: string, businessId?: string): Promise<JoinAnswer> {
  try {
    return await askForAccess(server, '/api/v1/access/join', { code, businessId } satisfies JoinRequest);
  } catch (error) {
    if (!(error instanceof AppError && hasCode(error, 'JOIN_CODE_WRONG', 'OTHER_BUSINESS'))) throw error;
    throw new AppError(error.code, error.message, undefined, 'joinCode');
  }
}

const renewals = new WeakMap<ServerAccess, Promise<void>>();

/** Several requests may find at once that the token has run out. */
export function renewServerToken(server: ServerAccess): Promise<void> {
  const current = renewals.get(server);
  if (current) return current;
  const renewal = askForAccess(server, '/api/v1/access/token')
    .then(({ token }) => server.saveToken(token))
    .finally(() => renewals.delete(server));
  renewals.set(server, renewal);
  return renewal;
}

const askForAccess = (server: ServerAccess, path: string, json = {}): Promise<JoinAnswer> =>
  syncRequest(server, { method: 'POST', path, json }, accessShape);
