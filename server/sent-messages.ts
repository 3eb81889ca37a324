import { keptDays } from '../src/core/kept-days.ts';
import { daysAgo, isoUtc, nowIso } from '../src/core/time.ts';
import type { DeviceContext } from './context.ts';

/** Which of these have left already. If an answer gets lost the message comes again, and nobody may get it twice. */
export async function sentAmong({ database, device }: DeviceContext, ids: readonly string[]): Promise<string[]> {
  await database.query('DELETE FROM sent_messages WHERE store_id = $1 AND sent_at < $2', [
    device.storeId,
    daysAgo(keptDays.sentMessage),
  ]);
  const sent = await database.query<{ id: string }>(
    'SELECT id FROM sent_messages WHERE store_id = $1 AND id = ANY($2::text[]) AND confirmed',
    [device.storeId, ids],
  );
  return sent.map(({ id }) => id);
}

/** After so long a message goes again of which nobody has heard what became of it: the server may have died meanwhile. */
const longestWayMinutes = 10;

/** False while the message is on its way, for whichever device and on whichever server. */
export async function takeOn({ database, device }: DeviceContext, id: string): Promise<boolean> {
  const lost = isoUtc(new Date(Date.now() - longestWayMinutes * 60_000));
  const taken = await database.query(
    `INSERT INTO sent_messages (store_id, id, sent_at, confirmed) VALUES ($1, $2, $3, false)
     ON CONFLICT (store_id, id) DO UPDATE SET sent_at = excluded.sent_at
       WHERE NOT sent_messages.confirmed AND sent_messages.sent_at < $4
     RETURNING id`,
    [device.storeId, id, nowIso(), lost],
  );
  return taken.length > 0;
}

export const noteSent = ({ database, device }: DeviceContext, id: string): Promise<unknown> =>
  database.query(
    `INSERT INTO sent_messages (store_id, id, sent_at) VALUES ($1, $2, $3)
     ON CONFLICT (store_id, id) DO UPDATE SET confirmed = true`,
    [device.storeId, id, nowIso()],
  );

/** It may be tried again at once. */
export const noteFailed = ({ database, device }: DeviceContext, id: string): Promise<unknown> =>
  database.query('DELETE FROM sent_messages WHERE store_id = $1 AND id = $2 AND NOT confirmed', [device.storeId, id]);
