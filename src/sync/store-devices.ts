import * as v from 'valibot';
import { writeAuditLog } from '../core/audit.ts';
import { AppError } from '../core/errors.ts';
import { listOf, orNull } from '../core/json.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { JoinCodeAnswer } from '../core/server-api/access.ts';
import type { DevicesAnswer, RemoveDeviceRequest } from '../core/server-api/sync.ts';
import { loadSyncSettings, syncEnabled } from '../core/sync-settings.ts';
import { syncRequest } from './sync-request.ts';
import { syncAfterCurrent } from './sync-run.ts';

type StoreDevice = DevicesAnswer['list'][number];

const devices = orNull(
  listOf(v.object({ deviceCode: v.string(), deviceName: v.fallback(v.string(), ''), lastPullAt: orNull(v.string()) })),
);
const devicesShape = v.object({ list: devices, devices });

/** All devices that share this store. */
export async function loadStoreDevices({ database, services }: RequestContext): Promise<StoreDevice[]> {
  if (!syncEnabled(loadSyncSettings(database))) return [];
  const request = { method: 'GET', path: '/api/v1/sync/devices' } as const;
  const answer = await syncRequest(services.serverAccess, request, devicesShape);
  return answer.list ?? answer.devices ?? [];
}

/** For a phone that was lost, or that somebody took along who has left: the server lets it into the store no more. */
export async function removeStoreDevice(
  { database, session, services }: RequestContext,
  deviceCode: string,
): Promise<void> {
  if (session.systemRole !== 'OWNER') {
    throw new AppError('FORBIDDEN', 'Hanya Pemilik yang bisa mengeluarkan HP dari toko.');
  }
  const json: RemoveDeviceRequest = { deviceCode };
  await syncRequest(services.serverAccess, { method: 'POST', path: '/api/v1/sync/devices/remove', json }, v.object({}));
  writeAuditLog(database, session.userId, 'REMOVE_DEVICE', 'sync', { before: json });
}

const joinCodeShape = v.object({ code: v.string(), goodUntil: orNull(v.string()) });

/** A code that lets a further device into this store: for ten minutes, or for good. It replaces the last one of its kind. */
export async function makeJoinCode({ services }: RequestContext, lasting: boolean): Promise<JoinCodeAnswer> {
  const request = { method: 'POST', path: '/api/v1/sync/join-codes', json: { lasting } } as const;
  const answer = await syncRequest(services.serverAccess, request, joinCodeShape);
  // Whoever enters finds also what was done a moment ago, such as the outlet where the new phone will stand. And this device
  // hears that there is a code on paper.
  void syncAfterCurrent(services);
  return answer;
}
