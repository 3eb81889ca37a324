import { hasPermission } from '../core/access.ts';
import { writeAuditLog } from '../core/audit.ts';
import { updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { invalidError } from '../core/errors.ts';
import { currentLocationId } from '../core/location.ts';
import type { RequestContext } from '../core/request-context.ts';
import { nowIso } from '../core/time.ts';
import { canBookCashNow } from './booking-shift.ts';
import { cashRecordingMode, readCashDeviceSettings, writeCashDeviceSettings } from './cash-settings.ts';
import { ensureDailyDrawer } from './daily-drawer.ts';
import { currentDrawerSummary } from './drawer-summary.ts';
import { isAutoDailyDrawerSql } from './shift-kinds.ts';

/** Whether to ask, once, what lay in the drawer before the app was used. */
export function shouldAskFirstCash(context: RequestContext): boolean {
  const { database } = context;
  if (cashRecordingMode(database) !== 'NO_SHIFT' || !hasPermission(context, 'shift.manage')) return false;
  if (!canBookCashNow(context) || readCashDeviceSettings(database).firstAsked === true) return false;
  const drawers = database.selectAll(`SELECT 1 FROM shifts WHERE location_id = ? AND ${isAutoDailyDrawerSql} LIMIT 2`, [
    currentLocationId(database),
  ]);
  if (drawers.length !== 1) return drawers.length === 0;
  return currentDrawerSummary(database)?.summary.openingCash === 0;
}

/** Without an amount the question is put aside. Either way it isn't asked again. */
export function answerFirstCashQuestion(context: RequestContext, amount: number | null): void {
  runInTransaction(context.database, () => {
    if (amount !== null && amount > 0) setDailyDrawerOpeningCash(context, amount);
    writeCashDeviceSettings(context.database, { firstAsked: true });
  });
}

/** Says what lay in the outlet's first daily drawer; all later ones begin with what the one before left. */
function setDailyDrawerOpeningCash(context: RequestContext, amount: number): void {
  if (amount < 0) throw invalidError('Uang awal tidak boleh negatif');
  const { database, session } = context;
  runInTransaction(database, () => {
    const drawer = ensureDailyDrawer(context);
    const other = database.selectOne(
      `SELECT 1 FROM shifts WHERE location_id = ? AND id <> ? AND ${isAutoDailyDrawerSql} LIMIT 1`,
      [drawer.location_id, drawer.id],
    );
    if (other) throw invalidError('Uang awal laci hanya bisa diisi di laci pertama');
    updateWhere(database, 'shifts', { opening_cash: amount, updated_at: nowIso() }, 'id = ?', [drawer.id]);
    writeAuditLog(database, session.userId, 'UPDATE', 'shifts', {
      entityId: drawer.id,
      before: { openingCash: drawer.opening_cash },
      after: { openingCash: amount },
    });
  });
}
