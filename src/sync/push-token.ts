import * as v from 'valibot';
import { hasPermission } from '../core/access.ts';
import { orNull } from '../core/json.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { PushKeyAnswer, PushTokenRequest } from '../core/server-api/push-messages.ts';
import { readMeta, writeMeta } from '../core/settings.ts';
import { loadSyncSettings } from '../core/sync-settings.ts';
import { withReregistration } from './registration.ts';
import { syncRequest } from './sync-request.ts';

/** What the server knows: the device, its token, and whether its user takes payments. Empty when it knows none. */
const sentKey = 'push_token_sent';

/** The key with which the server signs its messages; null when none can come to this device. */
export async function loadPushKey({ database, services }: RequestContext): Promise<string | null> {
  if (!loadSyncSettings(database).enabled) return null;
  const request = { method: 'GET', path: '/api/v1/sync/push-key' } as const;
  const answer = await syncRequest<PushKeyAnswer>(
    services.serverAccess,
    request,
    v.object({ key: orNull(v.string()) }),
  );
  return answer.key;
}

/**
 * Tells the server how it reaches this device, and who works there; or, once the sync is off, that it shall not. Nobody
 * waits for it: what fails comes again with the next sign-in, or when the device and the server are in step again.
 */
export async function sendPushToken(context: RequestContext, token: string | null): Promise<void> {
  const { database, session, services } = context;
  const { enabled, deviceId } = loadSyncSettings(database);
  const isKnown = deviceId !== null && services.serverAccess.apiToken() !== null;
  const sent = readMeta(database, sentKey) ?? '';
  const send = (json: PushTokenRequest) =>
    withReregistration(services, () =>
      syncRequest(services.serverAccess, { method: 'POST', path: '/api/v1/sync/push-token', json }, v.object({})),
    );
  if (!enabled || !isKnown) {
    if (sent === '') return;
    if (isKnown) await send({ token: '' });
    writeMeta(database, sentKey, '');
    return;
  }
  if (token === null) return;
  const cashier = ['OWNER', 'ADMIN'].includes(session.systemRole ?? '') || hasPermission(context, 'sales.checkout');
  const told = [deviceId, token, cashier ? '1' : '0'].join('|');
  if (told === sent) return;
  await send({ token, cashier });
  writeMeta(database, sentKey, told);
}
