import { setTimeout as pause } from 'node:timers/promises';
import * as v from 'valibot';
import type { Change, PushAnswer } from '../../src/core/server-api/sync.ts';
import { nowIso } from '../../src/core/time.ts';
import type { Device, DeviceContext } from '../context.ts';
import type { Queries } from '../database/database.ts';
import { readableJson } from '../database/readable-json.ts';
import { Refusal } from '../refusal.ts';
import { storableChange } from '../requests.ts';
import { quotaOf } from '../room.ts';
import { requireRegistered, requireSamePast } from './devices.ts';
import { takeChange } from './logged-row.ts';
import { type KeptRow, keyOf, lockLog, readRows, withSize, writeRows } from './store-log.ts';

const mostBytesOfRow = 1_000_000;

const isStorable = (change: unknown): change is Change => v.is(storableChange, change);

function withReadableTexts(change: Change): Change {
  const json = JSON.stringify(change.data);
  const readable = readableJson(json);
  return readable === json ? change : { ...change, data: JSON.parse(readable) };
}

/** A device forgets what it has sent, so only what can't be stored at all is left out. */
export async function push(
  context: DeviceContext,
  sent: { changes: unknown[]; ownMark: number | null; heardUpTo: number },
): Promise<PushAnswer> {
  requireRegistered(context.device);
  const changes = sent.changes.filter(isStorable).map(withReadableTexts);
  const ignored: PushAnswer['ignored'] = sent.changes
    .filter((change) => !isStorable(change))
    .map((change) => ({ table: String((change as Change | null)?.table), reason: 'INVALID' }));

  let marks: Marks = sent;
  const portions = portionsOf(changes);
  for (const portion of portions) {
    const start = performance.now();
    const answer = await takePortion(context, portion, marks);
    if (portion !== portions.at(-1)) await pause(performance.now() - start);
    marks = answer;
    ignored.push(...answer.ignored);
  }
  return { ownMark: marks.ownMark, heardUpTo: marks.heardUpTo, ignored, unpacks: true };
}

/** Phones send less at once. The other shops wait for each transaction. */
const bytesOfPortion = 1_000_000;

function portionsOf(changes: readonly Change[]): Change[][] {
  const portions: Change[][] = [[]];
  let size = 0;
  for (const change of changes) {
    const bytes = JSON.stringify(change).length;
    if (size > 0 && size + bytes > bytesOfPortion) {
      portions.push([]);
      size = 0;
    }
    size += bytes;
    portions.at(-1)?.push(change);
  }
  return portions;
}

type Marks = Pick<PushAnswer, 'ownMark' | 'heardUpTo'>;

function takePortion(
  { database, settings, device }: DeviceContext,
  changes: readonly Change[],
  sent: Marks,
): Promise<Omit<PushAnswer, 'unpacks'>> {
  return database.transaction(async (queries) => {
    const ignored: PushAnswer['ignored'] = [];
    const { storeId, id: deviceId } = device;
    const end = await lockLog(queries, storeId);
    const known = await readMarks(queries, device);
    requireSamePast(known, sent.heardUpTo);
    const rows = await readRows(queries, storeId, changes);
    const taken = new Map<string, KeptRow>();
    let { ownMark } = known;
    for (const change of changes) {
      const key = keyOf(change);
      const logged = rows.get(key);
      const result = takeChange(logged, change, deviceId, end.newest + 1);
      if (!result) continue;
      const row = withSize(result.row);
      if (row.bytes > mostBytesOfRow) {
        ignored.push({ table: change.table, reason: 'INVALID' });
        continue;
      }
      end.newest += 1;
      end.bytes += row.bytes - (logged?.bytes ?? 0);
      rows.set(key, row);
      taken.set(key, row);
      if (result.isStale) ignored.push({ table: change.table, reason: 'STALE' });
      else if (row.deviceId === deviceId) ownMark = end.newest;
    }
    if (end.bytes > quotaOf(settings, device.storeSince)) {
      throw new Refusal(
        507,
        'STORE_FULL',
        'Ruang toko ini di server sudah penuh. Data baru tetap aman di HP ini. Hubungi tim Kovani lewat menu Bantuan.',
      );
    }
    if (taken.size > 0) await writeRows(queries, storeId, [...taken.values()], end);
    const heardUpTo = Math.max(known.heardUpTo, end.newest);
    await queries.query(
      'UPDATE devices SET own_mark = $3, last_push_at = $4, heard_up_to = $5 WHERE store_id = $1 AND id = $2',
      [storeId, deviceId, ownMark, nowIso(), heardUpTo],
    );
    // A mark from before a lost answer or a restored backup stays: what came after it has to be pulled.
    return { ownMark: (sent.ownMark ?? 0) === known.ownMark ? ownMark : sent.ownMark, heardUpTo, ignored };
  });
}

async function readMarks({ query }: Queries, { storeId, id }: Device): Promise<{ ownMark: number; heardUpTo: number }> {
  const [known] = await query<{ ownMark: number; heardUpTo: number }>(
    'SELECT own_mark AS "ownMark", heard_up_to AS "heardUpTo" FROM devices WHERE store_id = $1 AND id = $2',
    [storeId, id],
  );
  return known ?? { ownMark: 0, heardUpTo: 0 };
}
