import { createHash, randomBytes, randomUUID } from 'node:crypto';
import { fail } from '../../src/core/errors.ts';
import type { KnownStoreAnswer, TokenAnswer } from '../../src/core/server-api/access.ts';
import { daysAfter, daysAgo, nowIso } from '../../src/core/time.ts';
import type { Device } from '../context.ts';
import type { Database, Queries } from '../database/database.ts';
import { Refusal } from '../refusal.ts';

const goodDays = 30;
/**
 * After it has run out. Whoever finds a phone that was lost for so long doesn't get into the store. A shop without any data
 * here has no other device that could give it a code.
 */
const renewableDays = 90;

export const hashOf = (secret: string): string => createHash('sha256').update(secret).digest('hex');

export const isStoreKnown = async ({ query }: Queries, storeId: string): Promise<KnownStoreAnswer> => ({
  isKnown: (await query('SELECT 1 FROM stores WHERE id = $1', [storeId])).length > 0,
});

/** Opens a new store, or one that this server has lost, under its former id. */
export const openStore = (database: Database, network: string, storeId: string = randomUUID()): Promise<TokenAnswer> =>
  database.transaction(async (queries) => {
    const opened = await queries.query(
      'INSERT INTO stores (id, created_at, opened_by) VALUES ($1, $2, $3) ON CONFLICT (id) DO NOTHING RETURNING id',
      [storeId, nowIso(), hashOf(network)],
    );
    if (opened.length === 0) {
      throw new Refusal(409, 'STORE_EXISTS', 'Toko ini sudah dibuka lagi dari HP lain. Masuk dengan kode dari HP itu.');
    }
    return addDevice(queries, storeId);
  });

export async function addDevice(queries: Queries, storeId: string): Promise<TokenAnswer> {
  const deviceId = randomUUID();
  await queries.query('INSERT INTO devices (store_id, id) VALUES ($1, $2)', [storeId, deviceId]);
  return issueToken(queries, storeId, deviceId);
}

/** It begins with the store, so that the token alone leads to its place. */
async function issueToken({ query }: Queries, storeId: string, deviceId: string): Promise<TokenAnswer> {
  const token = `${storeId}.${randomBytes(32).toString('base64url')}`;
  await query('INSERT INTO tokens (store_id, hash, device_id, good_until) VALUES ($1, $2, $3, $4)', [
    storeId,
    hashOf(token),
    deviceId,
    daysAfter(new Date(), goodDays),
  ]);
  return { token };
}

/**
 * The next token for one that has run out, which serves for this alone and until the next one is used: the answer may
 * get lost, and several requests may ask at once.
 */
export async function renewToken(database: Database, token: string): Promise<TokenAnswer> {
  const { device, isGood } = await findToken(database, token);
  return isGood ? { token } : issueToken(database, device.storeId, device.id);
}

/** The device to which a token was given, however old that is. */
export async function findDeviceId({ query }: Queries, token: string): Promise<string | null> {
  const [found] = await query<{ id: string }>('SELECT device_id AS id FROM tokens WHERE store_id = $1 AND hash = $2', [
    ...[token.split('.')[0], hashOf(token)],
  ]);
  return found?.id ?? null;
}

export async function requireDevice(database: Database, token: string): Promise<Device> {
  const { device, isGood, used } = await findToken(database, token);
  if (!isGood) throw new Refusal(401, 'TOKEN_EXPIRED', 'Izin HP ini di server sudah habis. Coba lagi sebentar lagi.');
  if (!used) {
    await database.query('UPDATE tokens SET used = true WHERE store_id = $1 AND hash = $2', [
      device.storeId,
      hashOf(token),
    ]);
    await database.query('DELETE FROM tokens WHERE store_id = $1 AND device_id = $2 AND good_until <= $3', [
      device.storeId,
      device.id,
      nowIso(),
    ]);
  }
  return device;
}

/** A new token for a device of the store that still has an old one, however old that is. */
export async function readmit(queries: Queries, storeId: string, token: string): Promise<TokenAnswer | null> {
  const [device] = await queries.query<{ id: string }>(
    `SELECT d.id FROM tokens t JOIN devices d ON d.store_id = t.store_id AND d.id = t.device_id
     WHERE t.store_id = $1 AND t.hash = $2 AND NOT d.removed`,
    [storeId, hashOf(token)],
  );
  return device ? issueToken(queries, storeId, device.id) : null;
}

interface FoundToken extends Device {
  goodUntil: string;
  used: boolean;
}

async function findToken(
  { query }: Queries,
  token: string,
): Promise<{ device: Device; isGood: boolean; used: boolean }> {
  const [found] = await query<FoundToken>(
    `SELECT d.store_id AS "storeId", d.id, d.code, s.created_at AS "storeSince", t.good_until AS "goodUntil", t.used
     FROM tokens t JOIN devices d ON d.store_id = t.store_id AND d.id = t.device_id JOIN stores s ON s.id = t.store_id
     WHERE t.store_id = $1 AND t.hash = $2 AND (t.good_until > $3 OR s.newest = 0) AND NOT d.removed`,
    [token.split('.')[0], hashOf(token), daysAgo(renewableDays)],
  );
  const { goodUntil, used, ...device } = found ?? fail(unknownDevice());
  return { device, isGood: goodUntil > nowIso(), used };
}

const unknownDevice = () =>
  new Refusal(
    401,
    'UNAUTHENTICATED',
    'Server tidak mengenal HP ini lagi. Pemilik bisa memasukkannya lagi di Pengaturan → Sinkronisasi.',
  );
