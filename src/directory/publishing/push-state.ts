import * as v from 'valibot';
import type { AppDatabase } from '../../core/database/database.ts';
import { fail } from '../../core/errors.ts';
import { listOf, orNull, readJsonObject } from '../../core/json.ts';
import { readMeta, writeMeta } from '../../core/settings.ts';

const text = orNull(v.string());

/** What the server last said of an outlet. */
const outletShape = v.object({
  /** "LISTED" when customers find it. */
  state: text,
  /** Its page. */
  url: text,
  warnings: v.fallback(listOf(v.string()), []),
  hiddenReason: text,
});

const stateShape = v.object({
  /** The last profile that the server took, to the letter. */
  sentBody: text,
  sentAt: text,
  failedAt: text,
  lastError: text,
  lastHeartbeatAt: text,
  /** The server publishes what devices sync. */
  cloud: v.fallback(v.boolean(), false),
  failures: v.fallback(v.number(), 0),
  /** A change waits to be published. */
  due: v.fallback(v.boolean(), false),
  /** The outlets that somebody took off the map here, until the server has heard it. */
  takenOff: v.fallback(listOf(v.string()), []),
  outlets: v.fallback(v.record(v.string(), outletShape), {}),
});

export type PublicProfilePushState = v.InferOutput<typeof stateShape>;

const stateKey = 'public_profile_push';

export const loadPublicProfilePushState = (database: AppDatabase): PublicProfilePushState =>
  readJsonObject(readMeta(database, stateKey), stateShape) ?? fail(new TypeError('every part has its fallback'));

export function updatePublicProfilePushState(database: AppDatabase, change: Partial<PublicProfilePushState>): void {
  writeMeta(database, stateKey, JSON.stringify({ ...loadPublicProfilePushState(database), ...change }));
}

/** For whoever has changed what the public sees: the next minute publishes it. */
export function markPublicProfileDue(database: AppDatabase): void {
  if (!loadPublicProfilePushState(database).due) updatePublicProfilePushState(database, { due: true });
}

/** The same for who takes an outlet off the map: that is told even where another phone has put it there. */
export function markOffMap(database: AppDatabase, locationId: string): void {
  const { takenOff } = loadPublicProfilePushState(database);
  updatePublicProfilePushState(database, { due: true, takenOff: [...new Set([...takenOff, locationId])] });
}
