import * as v from 'valibot';
import type { AppDatabase } from '../core/database/database.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { invalidError } from '../core/errors.ts';
import { filledText, orNull } from '../core/json.ts';
import type { RequestContext } from '../core/request-context.ts';
import { readSetting, writeSetting } from '../core/settings.ts';
import { isEmailAddress, trimOrNull } from '../core/texts.ts';

const settingKey = 'reports.dailyEmail';

const settingsShape = v.object({
  enabled: v.fallback(v.boolean(), false),
  to: orNull(filledText),
  /** The day whose report went out last by itself, such as "2026-01-05", and when that was. */
  lastSentFor: orNull(v.string()),
  lastSentAt: orNull(v.string()),
  /** Of the last attempt; null when it went well. */
  lastError: orNull(v.string()),
  lastAttemptAt: orNull(v.string()),
});

/** To whom the report of each day goes, and how that went lately. */
export type DailyEmailSettings = v.InferOutput<typeof settingsShape>;

export const loadDailyEmailSettings = (database: AppDatabase): DailyEmailSettings =>
  readSetting(database, settingKey, settingsShape);

export function updateDailyEmailSettings(database: AppDatabase, change: Partial<DailyEmailSettings>): void {
  writeSetting(database, settingKey, { ...loadDailyEmailSettings(database), ...change });
}

export function saveDailyEmailSettings({ database }: RequestContext, enabled: boolean, addressText: string): void {
  const to = trimOrNull(addressText);
  if (to !== null && !isEmailAddress(to)) throw invalidError('Alamat e-mail tidak valid', 'to');
  if (enabled && to === null) throw invalidError('Isi alamat e-mail penerima laporan', 'to');
  runInTransaction(database, () => {
    const isNewAddress = to !== loadDailyEmailSettings(database).to;
    // Whoever is new gets the next report, also when somebody else has had it today.
    updateDailyEmailSettings(database, { enabled, to, ...(isNewAddress && { lastSentFor: null }) });
  });
}
