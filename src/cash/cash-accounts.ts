import * as v from 'valibot';
import { liveAllowedLocationIds } from '../core/access.ts';
import { balanceSql } from '../core/account-balance.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { findRow, hasRow, insertRow, updateWhere } from '../core/database/rows.ts';
import { AppError, fail, invalidError, notFoundError } from '../core/errors.ts';
import { orNull } from '../core/json.ts';
import { currentLocationId } from '../core/location.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { readSetting } from '../core/settings.ts';
import { nowIso } from '../core/time.ts';

const accountByMethod = v.record(v.string(), orNull(v.string()));

/** The account that receives what is paid with a method. */
export function accountForPaymentMethod(database: AppDatabase, method: string): string {
  if (method === 'STORE_CREDIT') throw invalidError('Saldo pelanggan tidak masuk ke akun kas/bank');
  if (method === 'GIFT_CARD') throw invalidError('Gift card tidak masuk ke akun kas/bank');
  const chosen = readSetting(database, 'finance.paymentAccounts', accountByMethod)[method] ?? null;
  if (method === 'CASH') return cashAccount(database, chosen);
  // Money must not land where no list shows it, so a deleted account is only the last resort.
  const account = database.selectOne<{ id: string }>(
    `SELECT id FROM cash_accounts WHERE id = ? OR type = 'BANK'
     ORDER BY deleted_at IS NULL DESC, id = ? DESC, active DESC, is_default DESC, rowid LIMIT 1`,
    [chosen, chosen],
  );
  return account?.id ?? fail(new AppError('SETUP_REQUIRED', `Akun kas untuk metode ${method} belum diatur`));
}

/** Cash lies in the drawer of the outlet that takes it, unless the store keeps its cash outside of drawers. */
function cashAccount(database: AppDatabase, chosen: string | null): string {
  const elsewhere = database.selectOne<{ id: string }>(
    "SELECT id FROM cash_accounts WHERE id = ? AND type <> 'CASH_DRAWER' AND deleted_at IS NULL",
    [chosen],
  );
  return elsewhere?.id ?? ensureOutletDrawerAccount(database, currentLocationId(database));
}

/** The drawer account of an outlet. The main outlet takes over the one from before there were outlets. */
export function ensureOutletDrawerAccount(database: AppDatabase, locationId: string): string {
  const account = database.selectOne<Pick<Row<'cash_accounts'>, 'id' | 'location_id'>>(
    `SELECT id, location_id FROM cash_accounts
     WHERE type = 'CASH_DRAWER' AND deleted_at IS NULL AND (location_id = ?
       OR location_id IS NULL AND EXISTS (SELECT 1 FROM locations WHERE id = ? AND is_default = 1))
     ORDER BY location_id IS NULL, is_default DESC, created_at, id LIMIT 1`,
    [locationId, locationId],
  );
  if (!account) {
    const outlet = database.selectOne('SELECT name FROM locations WHERE id = ?', [locationId]) as { name: string };
    const name = `Kas outlet ${outlet.name.trim()}`;
    return ensureCashAccount(database, { id: `drawer-${locationId}`, name, type: 'CASH_DRAWER', locationId });
  }
  if (account.location_id === null) {
    updateWhere(database, 'cash_accounts', { location_id: locationId }, 'id = ?', [account.id]);
  }
  return account.id;
}

/** Makes an account with a fixed id, which is the same on every device, unless it is there. */
export function ensureCashAccount(
  database: AppDatabase,
  { id, name, type, locationId = null }: { id: string; name: string; type: string; locationId?: string | null },
): string {
  if (hasRow(database, 'cash_accounts', id)) return id;
  const now = nowIso();
  insertRow(database, 'cash_accounts', { id, name, type, location_id: locationId, created_at: now, updated_at: now });
  return id;
}

export function accountBalance(database: AppDatabase, accountId: string): number {
  const account = database.selectOne<{ balance: number }>(
    `SELECT ${balanceSql} AS balance FROM cash_accounts a WHERE a.id = ?`,
    [accountId],
  );
  return account?.balance ?? fail(notFoundError('Akun'));
}

/** For whoever moves money from or to an account that somebody chose. */
export function requireActiveAccount(database: AppDatabase, accountId: string): Row<'cash_accounts'> {
  const account = findRow(database, 'cash_accounts', accountId);
  if (!account || account.deleted_at !== null) throw notFoundError('Akun kas/bank');
  if (account.active !== 1) throw invalidError(`Akun "${account.name}" nonaktif`);
  return account;
}

/** The same for a form in which somebody pays: the refusal stands at its field. */
export function requirePayingAccount(database: AppDatabase, accountId: string): void {
  const usable = 'SELECT 1 FROM cash_accounts WHERE id = ? AND active = 1 AND deleted_at IS NULL';
  if (database.selectOne(usable, [accountId])) return;
  throw invalidError('Akun kas/bank tidak ditemukan atau nonaktif', 'accountId');
}

export interface CashAccountOption {
  id: string;
  name: string;
  type: string;
  balance: number;
}

/** The accounts that the user can choose from. A courier is one of them while holding money of the store. */
export function listCashAccounts({ database, session }: RequestContext): CashAccountOption[] {
  const allowed = liveAllowedLocationIds(database, session.userId);
  return database
    .selectAll<CashAccountOption & { locationId: string | null }>(
      `SELECT a.id, a.name, a.type, a.location_id AS locationId, ${balanceSql} AS balance FROM cash_accounts a
       WHERE a.deleted_at IS NULL AND a.active = 1
       ORDER BY CASE a.type WHEN 'CASH_DRAWER' THEN 0 WHEN 'CASH' THEN 1 WHEN 'BANK' THEN 2 WHEN 'EWALLET' THEN 3 ELSE 4 END, a.name`,
    )
    .filter(({ type, balance }) => type !== 'COURIER' || balance > 0)
    .filter(({ locationId }) => allowed === null || (locationId !== null && allowed.includes(locationId)))
    .map(({ id, name, type, balance }) => ({ id, name, type, balance }));
}
