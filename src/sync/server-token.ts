import * as v from 'valibot';
import { hasCode } from '../core/errors.ts';
import { filledText } from '../core/json.ts';
import type { ServerAccess } from '../core/server-access.ts';
import { syncRequest } from './sync-request.ts';

const tokenShape = v.object({ token: filledText });

/** Does something on the server for a store that may have no place there yet, or none any more. */
export async function withServerToken<Result>(server: ServerAccess, work: () => Promise<Result>): Promise<Result> {
  const openStore = () => fetchToken(server, '/api/v1/access/store');
  if (server.apiToken() === null) await openStore();
  try {
    return await work();
  } catch (error) {
    if (!hasCode(error, 'UNAUTHENTICATED')) throw error;
    await openStore();
    return work();
  }
}

/** Lets this device into the store that a code from another one belongs to. */
export const enterStore = (server: ServerAccess, joinCode: string): Promise<void> =>
  fetchToken(server, '/api/v1/access/join', { code: joinCode });

const renewals = new WeakMap<ServerAccess, Promise<void>>();

/** Several requests may find at once that the token has run out. */
export function renewServerToken(server: ServerAccess): Promise<void> {
  const current = renewals.get(server);
  if (current) return current;
  const renewal = fetchToken(server, '/api/v1/access/token').finally(() => renewals.delete(server));
  renewals.set(server, renewal);
  return renewal;
}

async function fetchToken(server: ServerAccess, path: string, json = {}): Promise<void> {
  const { token } = await syncRequest(server, { method: 'POST', path, json }, tokenShape);
  server.saveToken(token);
}
