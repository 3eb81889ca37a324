import * as v from 'valibot';
import { ApiHttpError, isServerBusy } from '../core/api-client.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { hasCode, validationError } from '../core/errors.ts';
import { appIdentity } from '../core/identity.ts';
import { finishWork } from '../core/long-work.ts';
import type { AppServices } from '../core/services.ts';
import { readMeta, writeMeta } from '../core/settings.ts';
import { loadSyncSettings, type SyncSettings, updateSyncSettings, wasShared } from '../core/sync-settings.ts';
import { nowIso } from '../core/time.ts';
import { isRemembered, nothingHeard } from './exchanged-rows.ts';
import { enqueueAllTables, enqueueExchanged, finishQueueing } from './outbox.ts';
import { type Registration, registrationShape } from './sync-calls.ts';
import { syncRequest } from './sync-request.ts';

/** How a device presents itself to its store's server. */
export interface DeviceCard {
  /** Two to four letters and digits; no two devices of a store share it. */
  deviceCode: string;
  deviceName: string;
  role: string;
  locationId: string | null;
}

/** Takes the code as somebody typed it; the example stands in the refusal. */
export function readDeviceCode(typed: string, example: string): string {
  const code = typed.trim().toUpperCase();
  if (/^[A-Z0-9]{2,4}$/.test(code)) return code;
  throw validationError(`Kode perangkat 2–4 huruf besar/angka, mis. ${example}`, 'deviceCode');
}

/** The outlet of a device that nobody has given one; null in a store without any. */
export const defaultLocationId = (database: AppDatabase): string | null =>
  database.selectOne<{ id: string }>(
    'SELECT id FROM locations ORDER BY is_default = 1 AND deleted_at IS NULL DESC, created_at LIMIT 1',
  )?.id ?? null;

const versionKey = 'registered_app_version';

export async function registerDevice({ serverAccess, database }: AppServices, card: DeviceCard): Promise<Registration> {
  const json = { ...card, appVersion: appIdentity.version };
  const registration = await syncRequest(
    serverAccess,
    { method: 'POST', path: '/api/v1/sync/register', json },
    registrationShape,
  );
  writeMeta(database, versionKey, appIdentity.version);
  return registration;
}

/** Tells the server of a new version of the app. Nobody waits for it: the next run tries again. */
export async function ensureRegisteredVersion(services: AppServices): Promise<void> {
  if (readMeta(services.database, versionKey) === appIdentity.version) return;
  await registerAgain(services).catch(() => undefined);
}

/** Sends a request of a device that the server may have forgotten, such as after it was restored from a backup. */
export async function withReregistration<Answer>(
  services: AppServices,
  send: (isAgain: boolean) => Promise<Answer>,
): Promise<Answer> {
  try {
    return await send(false);
  } catch (error) {
    if (!hasCode(error, 'DEVICE_NOT_REGISTERED') || !(await registerAgain(services))) throw error;
    return send(true);
  }
}

/** Tells the server what has become of the device. False for one that was never registered. */
export async function registerAgain(services: AppServices): Promise<boolean> {
  const { database } = services;
  const { deviceId, deviceCode, deviceName, role, locationId, heardUpTo } = loadSyncSettings(database);
  if (!deviceCode) return false;
  const known = await registerDevice(services, { deviceCode, deviceName: deviceName ?? deviceCode, role, locationId });
  updateSyncSettings(database, { storeId: known.storeId });
  if (known.deviceId !== deviceId) {
    // To this server the device is a new one, and its log begins anew: all that it had is sent once more.
    await sendAllAgain(database, { deviceId: known.deviceId, cursor: 0 });
  } else if (heardUpTo !== null && known.heardUpTo !== null && known.heardUpTo < heardUpTo) {
    await sendWhatIsGone(database, known.heardUpTo);
  }
  return true;
}

async function sendAllAgain(database: AppDatabase, place: Partial<SyncSettings>): Promise<void> {
  runInTransaction(database, () => {
    updateSyncSettings(database, { ...place, ...nothingHeard, lostThereAt: nowIso() });
    enqueueAllTables(database);
  });
  await finishWork(finishQueueing(database));
}

/** The server went back to a backup, in which this device had heard up to an earlier place. */
async function sendWhatIsGone(database: AppDatabase, place: number): Promise<void> {
  if (!isRemembered(place, loadSyncSettings(database))) return sendAllAgain(database, {});
  await finishWork(enqueueExchanged(database, place));
  // Last: a device that is interrupted is refused again. What others send there may stand before its cursor.
  const cursor = Math.min(loadSyncSettings(database).cursor, place);
  updateSyncSettings(database, { heardUpTo: place, cursor, lostThereAt: nowIso() });
}

/**
 * Tells the server once that this device shares nothing any more: what customers answer on its pages would reach nobody.
 * Without a connection it is told later.
 */
export async function tellSyncIsOff({ database, serverAccess }: AppServices): Promise<void> {
  const settings = loadSyncSettings(database);
  if (settings.isOffTold || !wasShared(settings) || serverAccess.apiToken() === null) return;
  try {
    const request = { method: 'POST', path: '/api/v1/sync/off', json: {}, timeoutSeconds: 6 } as const;
    await syncRequest(serverAccess, request, v.object({}));
  } catch (error) {
    // A server that refuses it doesn't know the device, and so expects nothing of it.
    if (!(error instanceof ApiHttpError) || isServerBusy(error)) return;
  }
  updateSyncSettings(database, { isOffTold: true });
}
