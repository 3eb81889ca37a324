import { keptDays } from '../src/core/kept-days.ts';
import { daysAgo, nowIso } from '../src/core/time.ts';
import type { DeviceContext } from './context.ts';

/** Which of these have left already. If an answer gets lost the message comes again, and nobody may get it twice. */
export async function sentAmong({ database, device }: DeviceContext, ids: readonly string[]): Promise<string[]> {
  await database.query('DELETE FROM sent_messages WHERE store_id = $1 AND sent_at < $2', [
    device.storeId,
    daysAgo(keptDays.sentMessage),
  ]);
  const sent = await database.query<{ id: string }>(
    'SELECT id FROM sent_messages WHERE store_id = $1 AND id = ANY($2::text[])',
    [device.storeId, ids],
  );
  return sent.map(({ id }) => id);
}

export const noteSent = ({ database, device }: DeviceContext, id: string): Promise<unknown> =>
  database.query('INSERT INTO sent_messages (store_id, id, sent_at) VALUES ($1, $2, $3) ON CONFLICT DO NOTHING', [
    device.storeId,
    id,
    nowIso(),
  ]);
