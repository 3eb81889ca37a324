import * as v from 'valibot';
import type { AppDatabase } from '../core/database/database.ts';
import type { RequestContext } from '../core/request-context.ts';
import { readSetting, writeSetting } from '../core/settings.ts';

const settingKey = 'workshop.autoReminder';

const reminderShape = v.object({ on: v.fallback(v.boolean(), false) });

/** Whether this device, as the one of the store, reminds customers by itself that a service is due. */
export const autoReminderOn = (database: AppDatabase): boolean => readSetting(database, settingKey, reminderShape).on;

export const setAutoReminder = ({ database }: RequestContext, on: boolean): void =>
  writeSetting(database, settingKey, { on });
