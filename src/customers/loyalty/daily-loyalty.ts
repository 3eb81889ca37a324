import * as v from 'valibot';
import { hasClockLeapt } from '../../core/confirmed-time.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { type DayKey, localDateOf, ymdText } from '../../core/dates.ts';
import { openObject, orNull } from '../../core/json.ts';
import type { LongWork } from '../../core/long-work.ts';
import { requireRequestContext } from '../../core/request-context.ts';
import type { AppServices } from '../../core/services.ts';
import { isModuleOn, readSetting, writeSetting } from '../../core/settings.ts';
import { loadSyncSettings, syncEnabled } from '../../core/sync-settings.ts';
import { giveBirthdayRewards } from './birthday-rewards.ts';
import { isLoyaltyEnabled, loadLoyaltySettings } from './loyalty-settings.ts';
import { refreshTiers } from './member-tier.ts';
import { expirePoints } from './points-expiry.ts';

const settingKey = 'crm.daily';
/** The days on which this device did the one and the other last. */
const dailyShape = openObject({ lastExpiry: orNull(v.string()), lastRun: orNull(v.string()) });

/**
 * What a new day brings to members: old points expire, tiers follow the last year, birthdays are rewarded. Asked for
 * again and again, it happens once a day, after somebody has signed in and while that person works on.
 */
export async function* runDailyLoyalty(services: AppServices): LongWork<void> {
  const { database, session } = services;
  if (!session || !isModuleOn(database, 'loyalty')) return;
  const context = requireRequestContext(services);
  const settings = loadLoyaltySettings(database);
  const now = new Date();
  const today = ymdText(now);

  const done = readSetting(database, settingKey, dailyShape);
  const isDue = done.lastExpiry !== today && !wasChangedOn(database, today);
  if (isDue && knowsOtherDevices(database, today) && !hasClockLeapt(database)) {
    if (settings.enabled && settings.expiryMonths > 0) yield* expirePoints(context, settings.expiryMonths, now);
    done.lastExpiry = today;
    writeSetting(database, settingKey, done);
  }
  if (done.lastRun !== today) {
    if (settings.enabled) {
      yield* refreshTiers(database, settings, now);
      yield* giveBirthdayRewards(context, settings, now);
    }
    done.lastRun = today;
    writeSetting(database, settingKey, done);
  }
}

/** After a change of the programme members come to their tiers within a minute. */
export const refreshMembersSoon = (database: AppDatabase): void => writeSetting(database, settingKey, {});

/** Old points expire on the day after a change of the programme, on whichever phone: until then a mistake can be put right. */
function wasChangedOn(database: AppDatabase, day: DayKey): boolean {
  const rules = database.selectOne<{ updated_at: string }>("SELECT updated_at FROM settings WHERE key = 'loyalty'");
  return rules !== null && localDateOf(rules.updated_at) === day;
}

/** Points that were spent elsewhere must not expire here as well. */
function knowsOtherDevices(database: AppDatabase, today: DayKey): boolean {
  const sync = loadSyncSettings(database);
  if (!syncEnabled(sync)) return true;
  return sync.lastError === null && sync.lastPullAt !== null && localDateOf(sync.lastPullAt) === today;
}

/** Also for who becomes a member, or tells the date, on the day itself. */
export async function* runBirthdayRewards(services: AppServices): LongWork<void> {
  const { database, session } = services;
  if (!session || !isLoyaltyEnabled(database)) return;
  yield* giveBirthdayRewards(requireRequestContext(services), loadLoyaltySettings(database), new Date());
}
