/*
 * Lets one device of a store at a time hold a key. A single statement both checks and takes the
 * claim, so two devices asking at once can't both get it.
 */
import type { ClaimAnswer, ClaimRequest, ReleaseRequest } from '../../src/core/server-api/sync.ts';
import { isoUtc, nowIso } from '../../src/core/time.ts';
import type { DeviceContext } from '../context.ts';

/** Keeps a customer's points, say, to one device while it changes them. */
export async function claimRecord(
  { database, device }: DeviceContext,
  { key, ttlSeconds, holderName }: ClaimRequest,
): Promise<ClaimAnswer> {
  // Without ttlSeconds the claim has no end: a null good_until is never <= now in SQL, so it lasts
  // until its holder releases it.
  const goodUntil = ttlSeconds === undefined ? null : isoUtc(new Date(Date.now() + ttlSeconds * 1000));
  // Returns a row if the key was free, already this device's own (which renews it) or run out.
  // Otherwise nothing is updated and nothing comes back.
  const [granted] = await database.query(
    `INSERT INTO claims (store_id, key, device_id, holder_name, good_until) VALUES ($1, $2, $3, $4, $5)
     ON CONFLICT (store_id, key) DO UPDATE
       SET device_id = excluded.device_id, holder_name = excluded.holder_name, good_until = excluded.good_until
       WHERE claims.device_id = excluded.device_id OR claims.good_until <= $6
     RETURNING key`,
    [device.storeId, key, device.id, holderName ?? null, goodUntil, nowIso()],
  );
  if (granted) return { granted: true };
  const [holder] = await database.query<{ deviceCode: string | null; holderName: string | null }>(
    `SELECT d.code AS "deviceCode", c.holder_name AS "holderName"
     FROM claims c JOIN devices d ON d.store_id = c.store_id AND d.id = c.device_id WHERE c.store_id = $1 AND c.key = $2`,
    [device.storeId, key],
  );
  // Both are null if the holder let go between the two queries.
  return { granted: false, deviceCode: holder?.deviceCode ?? null, holderName: holder?.holderName ?? null };
}

export async function releaseClaim({ database, device }: DeviceContext, { key }: ReleaseRequest): Promise<void> {
  await database.query('DELETE FROM claims WHERE store_id = $1 AND key = $2 AND device_id = $3', [
    device.storeId,
    key,
    device.id,
  ]);
}
