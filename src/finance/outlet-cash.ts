import { currentCashShift } from '../cash/booking-shift.ts';
import {
  accountBalance,
  type CashAccountOption,
  ensureOutletDrawerAccount,
  listCashAccounts,
} from '../cash/cash-accounts.ts';
import { cashRecordingMode } from '../cash/cash-settings.ts';
import { expectedCashOf } from '../cash/drawer-chain.ts';
import { branchScopeFor, hasPermission } from '../core/access.ts';
import { balanceSql } from '../core/account-balance.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { currentLocationId } from '../core/location.ts';
import { hasMultipleStores, listLocations, ownOutletName } from '../core/outlets.ts';
import type { RequestContext } from '../core/request-context.ts';
import { isAutoDailyDrawer } from '../core/shift-kinds.ts';

export interface OutletCashPage {
  /** Only that of this device, unless the user looks at others. */
  outlets: OutletCash[];
  /** Money changes hands at this device's outlet alone; null while others are looked at. */
  here: { drawer: DrawerNow | null } | null;
  /** Where no cashier has shifts, the screen doesn't speak of any. */
  hasShifts: boolean;
  /** For who may move money between them. */
  accounts: CashAccountOption[] | null;
  /** Among them that of this outlet's drawer. */
  drawerAccountId?: string;
}

/** What an outlet has in cash, over all shifts and days, and what its couriers still carry. */
export interface OutletCash {
  id: string;
  /** Null where the store has only one. */
  name: string | null;
  cash: number;
  couriers: CourierCash[];
}

export interface CourierCash {
  courierUserId: string;
  name: string;
  amount: number;
}

/** The drawer in which the user works. */
export interface DrawerNow {
  isOwnShift: boolean;
  expectedCash: number;
}

export function loadOutletCash(context: RequestContext, branch: string | null): OutletCashPage {
  const { database } = context;
  const hereId = currentLocationId(database);
  const isHere = !hasMultipleStores(database) || branchScopeFor(context, branch) === hereId;
  const accounts = hasPermission(context, 'finance.manage') ? listCashAccounts(context) : null;
  return {
    outlets: isHere ? [cashHere(database, hereId)] : listOutletCash(context, branch),
    here: isHere ? { drawer: drawerNow(context) } : null,
    hasShifts: cashRecordingMode(database) === 'SHIFT',
    accounts,
    drawerAccountId: accounts ? ensureOutletDrawerAccount(database, hereId) : undefined,
  };
}

const cashHere = (database: AppDatabase, id: string): OutletCash => ({
  id,
  name: ownOutletName(database),
  cash: accountBalance(database, ensureOutletDrawerAccount(database, id)),
  couriers: courierCashHolders(database, id),
});

function drawerNow(context: RequestContext): DrawerNow | null {
  const shift = currentCashShift(context);
  return shift && { isOwnShift: !isAutoDailyDrawer(shift), expectedCash: expectedCashOf(context.database, shift) };
}

function listOutletCash(context: RequestContext, branch: string | null): OutletCash[] {
  const { database } = context;
  const scope = branchScopeFor(context, branch);
  return listLocations(database)
    .filter(({ id, active }) => (scope === null ? active : id === scope || scope.includes(id)))
    .map(({ id, name, isDefault }) => ({
      id,
      name,
      cash: drawerBalances(database, id, isDefault),
      couriers: courierCashHolders(database, id),
    }));
}

/** The main outlet's may still be the one from before there were outlets. */
const drawerBalances = (database: AppDatabase, locationId: string, isDefault: boolean): number =>
  database
    .selectAll<{ balance: number }>(
      `SELECT ${balanceSql} AS balance FROM cash_accounts a
       WHERE a.type = 'CASH_DRAWER' AND a.deleted_at IS NULL AND (a.location_id = ? OR a.location_id IS NULL AND ?)`,
      [locationId, isDefault],
    )
    .reduce((sum, { balance }) => sum + balance, 0);

const courierCashHolders = (database: AppDatabase, locationId: string): CourierCash[] =>
  database.selectAll(
    `SELECT coalesce(a.user_id, '') AS courierUserId, coalesce(u.name, 'Kurir') AS name, ${balanceSql} AS amount
     FROM cash_accounts a LEFT JOIN users u ON u.id = a.user_id
     WHERE a.type = 'COURIER' AND a.location_id = ? AND a.deleted_at IS NULL AND ${balanceSql} > 0 ORDER BY name`,
    [locationId],
  );
