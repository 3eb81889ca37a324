import * as v from 'valibot';
import type { AppDatabase } from '../core/database/database.ts';
import { appIdentity } from '../core/identity.ts';
import { orNull } from '../core/json.ts';
import type { AppServices } from '../core/services.ts';
import { readSetting, writeSetting } from '../core/settings.ts';
import { isoUtc } from '../core/time.ts';
import { parseUpdateFeed, type UpdateChannel, type UpdateFeed } from './feed.ts';

const settingKey = 'update.mobile';

/** What the device remembers of updates. */
export interface UpdatePrefs {
  channel: UpdateChannel;
  /** The last check that reached the feed. */
  lastCheckAt: string | null;
  /** The version that the user has put off, and when. */
  postponedVersion: string | null;
  postponedAt: string | null;
  /** What the last successful check found. */
  lastFeed: UpdateFeed | null;
}

export const prefsOfChannel = (channel: UpdateChannel): UpdatePrefs => ({
  channel,
  lastCheckAt: null,
  postponedVersion: null,
  postponedAt: null,
  lastFeed: null,
});

const timeShape = orNull(
  v.pipe(
    v.string(),
    v.check((text) => !Number.isNaN(Date.parse(text))),
    v.transform((text) => isoUtc(new Date(text))),
  ),
);

const prefsShape = v.object({
  channel: v.fallback(v.picklist(['stable', 'beta']), 'stable'),
  lastCheckAt: timeShape,
  postponedVersion: orNull(v.string()),
  postponedAt: timeShape,
  lastFeed: v.optional(v.unknown()),
});

export function readUpdatePrefs({ database }: { database: AppDatabase }): UpdatePrefs {
  const stored = readSetting(database, settingKey, prefsShape);
  return { ...stored, lastFeed: readSavedFeed(stored.lastFeed) };
}

/** One that is damaged, or of another app, is as good as none. */
function readSavedFeed(stored: unknown): UpdateFeed | null {
  try {
    return parseUpdateFeed(JSON.stringify(stored), appIdentity.appId);
  } catch {
    return null;
  }
}

export function saveUpdatePrefs({ database }: AppServices, { lastFeed, ...prefs }: UpdatePrefs): void {
  const feed = lastFeed && { ...lastFeed, signerSha256: lastFeed.signerSha256 ?? undefined };
  writeSetting(database, settingKey, { ...prefs, lastFeed: feed });
}
