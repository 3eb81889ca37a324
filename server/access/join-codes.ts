import { randomBytes } from 'node:crypto';
import type { JoinAnswer, JoinCodeAnswer, JoinCodeRequest, JoinRequest } from '../../src/core/server-api/access.ts';
import { isoUtc, nowIso } from '../../src/core/time.ts';
import type { DeviceContext } from '../context.ts';
import type { Database, Queries } from '../database/database.ts';
import { Refusal } from '../refusal.ts';
import { addDevice, hashOf, isStoreKnown, readmit } from './tokens.ts';

const goodMinutes = 10;
/** Without those that people mistake for one another: 0 and O, 1 and I. */
const letters = '23456789ABCDEFGHJKLMNPQRSTUVWXYZ';

export const makeJoinCode = (
  { database, device }: DeviceContext,
  { lasting }: JoinCodeRequest,
): Promise<JoinCodeAnswer> => keepNewCode(database, device.storeId, lasting);

/**
 * For an owner who gets in nowhere any more, once the server's operator is sure who asks; null when there is no such store. No
 * device can make such a code: whoever uses it may own the shop.
 */
export const makeOperatorCode = async (database: Database, storeId: string): Promise<JoinCodeAnswer | null> =>
  (await isStoreKnown(database, storeId)).isKnown ? keepNewCode(database, storeId, false, true) : null;

/** A new code takes the place of the store's last one of its kind. */
async function keepNewCode(
  database: Database,
  storeId: string,
  lasting: boolean,
  byOperator = false,
): Promise<JoinCodeAnswer> {
  const code = randomCode(lasting ? 16 : 8);
  const goodUntil = lasting ? null : isoUtc(new Date(Date.now() + goodMinutes * 60_000));
  await database.transaction(async ({ query }) => {
    await query('DELETE FROM join_codes WHERE store_id = $1 AND (good_until IS NULL) = $2 AND by_operator = $3', [
      storeId,
      lasting,
      byOperator,
    ]);
    await query('INSERT INTO join_codes (hash, store_id, good_until, by_operator) VALUES ($1, $2, $3, $4)', [
      hashOf(code),
      storeId,
      goodUntil,
      byOperator,
    ]);
  });
  return { code: code.replace(/(?<=.)(?=(.{4})+$)/g, '-'), goodUntil };
}

const randomCode = (length: number): string =>
  Array.from(randomBytes(length), (byte) => letters[byte % letters.length]).join('');

export function joinStore(database: Database, { code, businessId }: JoinRequest, token: string): Promise<JoinAnswer> {
  const hash = hashOf(code.toUpperCase().replace(/[^0-9A-Z]/g, ''));
  return database.transaction(async (queries) => {
    const [once] = await queries.query<{ storeId: string; byOperator: boolean }>(
      `DELETE FROM join_codes WHERE hash = $1 AND good_until > $2
       RETURNING store_id AS "storeId", by_operator AS "byOperator"`,
      [hash, nowIso()],
    );
    const [lasting] = await queries.query<{ storeId: string }>(
      'SELECT store_id AS "storeId" FROM join_codes WHERE hash = $1 AND good_until IS NULL',
      [hash],
    );
    const found = once ?? lasting;
    if (!found) {
      throw new Refusal(
        403,
        'JOIN_CODE_WRONG',
        'Kode gabung salah atau sudah tidak berlaku. Minta kode baru di HP pemilik: Pengaturan → Sinkronisasi.',
      );
    }
    if (businessId && (await belongsToOther(queries, found.storeId, businessId))) {
      // This also takes back that the code was used.
      throw new Refusal(
        409,
        'OTHER_BUSINESS',
        'Kode ini milik toko lain, bukan toko yang datanya ada di HP ini. Minta kode dari HP yang memakai toko ini.',
      );
    }
    // Who comes with data may have been in this store all the time, and stays the same device.
    const readmitted = businessId ? await readmit(queries, found.storeId, token) : null;
    const { token: access } = readmitted ?? (await addDevice(queries, found.storeId));
    return { token: access, mayRenewOwnerPin: !businessId && once?.byOperator === true };
  });
}

/** False as long as nobody has sent the store's profile. */
async function belongsToOther({ query }: Queries, storeId: string, businessId: string): Promise<boolean> {
  const [profiles] = await query<{ isSame: boolean | null }>(
    `SELECT bool_or(row_id = $2) AS "isSame" FROM changes WHERE store_id = $1 AND table_name = 'business_profile'`,
    [storeId, businessId],
  );
  return profiles?.isSame === false;
}
