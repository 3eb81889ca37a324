import * as v from 'valibot';
import { requirePermission } from '../../core/access.ts';
import { writeAuditLog } from '../../core/audit.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { readSetting, writeSetting } from '../../core/settings.ts';

/** Whether the drawer of a boarding house opens by itself. */
export function setKosAutoCash(context: RequestContext, on: boolean): void {
  const { database, session } = context;
  requirePermission(context, 'settings.manage');
  writeAutoCash(database, 'kos', on);
  writeAuditLog(database, session.userId, on ? 'KOS_AUTO_CASH_ON' : 'KOS_AUTO_CASH_OFF', 'settings');
}

/** Whether the drawer of who collects the dues of a neighbourhood opens by itself. */
export function setIuranAutoCash(context: RequestContext, on: boolean): void {
  const { database, session } = context;
  requirePermission(context, 'settings.manage');
  writeAutoCash(database, 'iuran', on);
  writeAuditLog(database, session.userId, 'IURAN_BILLING_SETTINGS', 'settings', {
    after: { greeting: null, steps: null, collectorQris: null },
  });
}

const writeAutoCash = (database: AppDatabase, key: 'kos' | 'iuran', autoCash: boolean): void =>
  writeSetting(database, key, { ...readSetting(database, key, v.looseObject({})), autoCash });

/** These builds know no cashiers' shifts, and have a switch of their own in place of the recording mode. */
export const autoCashSwitches: Readonly<Record<string, typeof setKosAutoCash>> = {
  kos: setKosAutoCash,
  iuran: setIuranAutoCash,
};
