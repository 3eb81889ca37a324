import { confirmedTime } from './confirmed-time.ts';
import type { AppDatabase } from './database/database.ts';
import { keptDays } from './kept-days.ts';
import type { AppServices } from './services.ts';
import { daysAfter, nowIso } from './time.ts';

/** What users have begun and not finished, each for the one who did. It never leaves the device. */
export const draftsSchema = `
  CREATE TABLE IF NOT EXISTS drafts (
    user_id TEXT, name TEXT, changed_at TEXT, value_json TEXT, PRIMARY KEY (user_id, name)
  ) WITHOUT ROWID;`;

/** Before there is a store, nobody has signed in. What is left of that goes with the first cleaning up in the store. */
const ownerOf = (session: AppServices['session']): string => session?.userId ?? '';

/** Undefined when there is none. It may be from an earlier version of the app. */
export function loadDraft({ database, session }: AppServices, name: string): unknown {
  const draft = database.selectOne<{ value_json: string }>(
    'SELECT value_json FROM drafts WHERE user_id = ? AND name = ?',
    [ownerOf(session), name],
  );
  return draft ? JSON.parse(draft.value_json) : undefined;
}

/** Comes with every letter that is typed: no screen reads again for it. */
export function keepDraft({ database, session }: AppServices, name: string, value: unknown): void {
  database.executeQuietly('INSERT OR REPLACE INTO drafts (user_id, name, changed_at, value_json) VALUES (?, ?, ?, ?)', [
    ownerOf(session),
    name,
    nowIso(),
    JSON.stringify(value),
  ]);
}

export function dropDraft({ database, session }: AppServices, name: string): void {
  database.executeQuietly('DELETE FROM drafts WHERE user_id = ? AND name = ?', [ownerOf(session), name]);
}

/** Also those of users whom a store that took the place of this one doesn't know. */
export function forgetOldDrafts(database: AppDatabase): void {
  const confirmed = confirmedTime(database);
  const oldestKept = confirmed && daysAfter(confirmed, -keptDays.draft);
  database.executeQuietly(
    `DELETE FROM drafts WHERE changed_at < ?
       OR user_id NOT IN (SELECT id FROM users) AND EXISTS (SELECT 1 FROM users)`,
    [oldestKept],
  );
}
