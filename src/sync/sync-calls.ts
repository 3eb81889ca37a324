import * as v from 'valibot';
import { listOf, orNull, orUndefined } from '../core/json.ts';
import type { SyncSettings } from '../core/sync-settings.ts';

/** What the device reads of the server's answers; `core/server-api` says all that is in them. */

const changeShape = v.object({
  table: v.string(),
  id: v.string(),
  op: v.picklist(['UPSERT', 'DELETE']),
  updatedAt: v.fallback(v.string(), ''),
  /** Who made the change; the server leaves it out where a device shall take its own row back. */
  deviceId: orNull(v.string()),
  data: orNull(v.record(v.string(), v.unknown())),
  changedAt: orUndefined(v.record(v.string(), v.string())),
});

export type PulledChange = v.InferOutput<typeof changeShape>;

/** How far the device is, for the server, where it knows. */
export const marksOf = ({ ownMark, heardUpTo }: SyncSettings): { ownMark?: number; heardUpTo?: number } => ({
  ...(ownMark !== null && { ownMark }),
  ...(heardUpTo !== null && { heardUpTo }),
});

/** The server's marks and cursors are whole; anything else counts as none. */
const mark = orNull(v.pipe(v.number(), v.integer()));

/**
 * An answer may lack any of its parts, but not all of them: the login page of a hotspot counts as an empty answer, and
 * what was sent would be taken for stored.
 */
const spoken = <Entries extends v.ObjectEntries>(entries: Entries) =>
  v.pipe(
    v.looseObject({}),
    v.check((answer) => Object.keys(answer).length > 0),
    v.object(entries),
  );

export type PulledPage = v.InferOutput<typeof pullShape>;

export const pullShape = spoken({
  changes: v.fallback(listOf(changeShape), []),
  nextCursor: mark,
  hasMore: v.fallback(v.boolean(), false),
  ownMark: mark,
  heardUpTo: mark,
  hasWayBack: orNull(v.boolean()),
});

export const pushShape = spoken({
  ownMark: mark,
  heardUpTo: mark,
  ignored: v.fallback(listOf(v.object({ table: v.string(), reason: v.string() })), []),
  unpacks: v.fallback(v.boolean(), false),
});

export type Registration = v.InferOutput<typeof registrationShape>;

export const registrationShape = v.object({
  storeId: orNull(v.string()),
  deviceId: v.string(),
  deviceCode: orUndefined(v.string()),
  tenantCursor: v.fallback(v.number(), 0),
  heardUpTo: mark,
});
