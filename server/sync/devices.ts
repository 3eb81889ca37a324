import type { PushTokenRequest } from '../../src/core/server-api/push-messages.ts';
import type {
  DevicesAnswer,
  RegisterAnswer,
  RegisterRequest,
  RemoveDeviceRequest,
} from '../../src/core/server-api/sync.ts';
import { daysAgo } from '../../src/core/time.ts';
import type { Device, DeviceContext } from '../context.ts';
import type { Queries } from '../database/database.ts';
import { Refusal } from '../refusal.ts';

/** A device keeps its id with its token, whatever it calls itself. */
export function registerDevice(
  { database, device: { storeId, id } }: DeviceContext,
  { deviceCode, deviceName, role, locationId, appVersion }: RegisterRequest,
): Promise<RegisterAnswer> {
  return database.transaction(async ({ query }) => {
    const [store] = await query<{ newest: number }>('SELECT newest FROM stores WHERE id = $1 FOR UPDATE', [storeId]);
    const others = await query<{ code: string | null }>(
      'SELECT code FROM devices WHERE store_id = $1 AND id <> $2 AND (last_push_at IS NOT NULL OR removed)',
      [storeId, id],
    );
    if (others.some(({ code }) => code === deviceCode)) {
      throw new Refusal(
        409,
        'DEVICE_CODE_TAKEN',
        'Kode perangkat sudah dipakai perangkat lain di usaha ini. Pilih kode lain.',
      );
    }
    // A device that never sent anything has no documents with its code: it may go to another.
    await query('UPDATE devices SET code = NULL WHERE store_id = $1 AND code = $2', [storeId, deviceCode]);
    const [own] = await query<{ heardUpTo: number }>(
      `UPDATE devices SET code = $3, name = $4, role = $5, location_id = $6, app_version = $7, syncs = true
       WHERE store_id = $1 AND id = $2 RETURNING heard_up_to AS "heardUpTo"`,
      [storeId, id, deviceCode, deviceName, role, locationId, appVersion],
    );
    const tenantCursor = others.length > 0 && store ? store.newest : 0;
    return { storeId, deviceId: id, deviceCode, tenantCursor, heardUpTo: own?.heardUpTo ?? 0 };
  });
}

export function requireRegistered({ code }: Device): void {
  if (code === null) refuseUnregistered();
}

/**
 * A device that has heard of more than it was ever told here knows a later state of this server, which went back to a
 * backup. It registers anew, and by the answer it knows what to send once more.
 */
export function requireSamePast(told: { heardUpTo: number }, heardUpTo: number): void {
  if (heardUpTo > told.heardUpTo) refuseUnregistered();
}

function refuseUnregistered(): never {
  throw new Refusal(
    409,
    'DEVICE_NOT_REGISTERED',
    'Perangkat belum terdaftar untuk sinkronisasi. Nonaktifkan lalu aktifkan kembali sinkronisasi.',
  );
}

export async function noteSyncOff({ database, device }: DeviceContext): Promise<void> {
  await database.query('UPDATE devices SET syncs = false WHERE store_id = $1 AND id = $2', [device.storeId, device.id]);
}

/** A shop that nobody has heard of for so long counts as gone, until it says something again. */
export const silentDays = 28;

const syncingDevices = `
  SELECT 1 FROM devices WHERE store_id = $1 AND id <> $2 AND syncs AND NOT removed
    AND greatest(last_push_at, last_pull_at) > $3 LIMIT 1`;

/** Whether a device of the store, other than the one named, will hear of what happens here. */
export async function hasSyncingDevice({ query }: Queries, storeId: string, besides = ''): Promise<boolean> {
  const found = await query(syncingDevices, [storeId, besides, daysAgo(silentDays)]);
  return found.length > 0;
}

/** Whether the shop gets back to its store without this device: from another one, or by the code on paper. */
export async function hasWayBack({ query }: Queries, { storeId, id }: Device): Promise<boolean> {
  const found = await query(
    `SELECT WHERE EXISTS (${syncingDevices})
       OR EXISTS (SELECT FROM join_codes WHERE store_id = $1 AND good_until IS NULL)`,
    [storeId, id, daysAgo(silentDays)],
  );
  return found.length > 0;
}

export async function listDevices({ database, device }: DeviceContext): Promise<DevicesAnswer> {
  const list = await database.query<DevicesAnswer['list'][number]>(
    `SELECT code AS "deviceCode", name AS "deviceName", last_pull_at AS "lastPullAt" FROM devices
     WHERE store_id = $1 AND code IS NOT NULL AND NOT removed ORDER BY code`,
    [device.storeId],
  );
  return { list };
}

/**
 * Shuts out a device that was lost, and whoever has learnt a code from it: also those that were let in and stopped there, as
 * nobody sees them on the list. Its rows stay, and so does its code: it may have written documents that the others will see
 * when it is found.
 */
export function removeDevice({ database, device }: DeviceContext, { deviceCode }: RemoveDeviceRequest): Promise<void> {
  return database.transaction(async ({ query }) => {
    const removed = await query<{ id: string; code: string | null }>(
      `UPDATE devices SET removed = true, push_token = NULL
       WHERE store_id = $1 AND id <> $3 AND (code = $2 OR coalesce(code, last_pull_at, last_push_at) IS NULL)
       RETURNING id, code`,
      [device.storeId, deviceCode, device.id],
    );
    if (!removed.some(({ code }) => code !== null)) {
      throw new Refusal(404, 'DEVICE_NOT_FOUND', 'HP itu tidak ada di daftar toko ini.');
    }
    const ids = removed.map(({ id }) => id);
    await query('DELETE FROM tokens WHERE store_id = $1 AND device_id = ANY($2)', [device.storeId, ids]);
    await query('DELETE FROM claims WHERE store_id = $1 AND device_id = ANY($2)', [device.storeId, ids]);
    await query('DELETE FROM join_codes WHERE store_id = $1', [device.storeId]);
  });
}

export async function savePushToken(
  { database, device }: DeviceContext,
  { token, cashier = false }: PushTokenRequest,
): Promise<void> {
  await database.query('UPDATE devices SET push_token = $3, takes_payments = $4 WHERE store_id = $1 AND id = $2', [
    device.storeId,
    device.id,
    token || null,
    cashier,
  ]);
}
