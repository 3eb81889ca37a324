import { millisecondsAfter, nowIso } from '../../src/core/time.ts';
import type { Database } from '../database/database.ts';

const most = 5;
const minutes = 60;

/**
 * Counts a try to answer for an order before it is judged. Gives how many are left, and null when it is one too many. Tries
 * from far ahead were counted before the clock was set back.
 */
export async function countTry({ query }: Database, storeId: string, orderId: string): Promise<number | null> {
  const [counted] = await query<{ tries: number }>(
    `INSERT INTO answer_tries AS t (store_id, order_id, tries, since) VALUES ($1, $2, 1, $3)
     ON CONFLICT (store_id, order_id) DO UPDATE SET
       tries = CASE WHEN t.since BETWEEN $4 AND $5 THEN t.tries + 1 ELSE 1 END,
       since = CASE WHEN t.since BETWEEN $4 AND $5 THEN t.since ELSE excluded.since END
     RETURNING tries`,
    [storeId, orderId, nowIso(), ...[-minutes, minutes].map((away) => millisecondsAfter(new Date(), away * 60_000))],
  );
  const left = most - (counted?.tries ?? most);
  return left < 0 ? null : left;
}

export async function forgetTries({ query }: Database, storeId: string, orderId: string): Promise<void> {
  await query('DELETE FROM answer_tries WHERE store_id = $1 AND order_id = $2', [storeId, orderId]);
}
