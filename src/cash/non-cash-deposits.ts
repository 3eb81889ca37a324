import type { AppDatabase } from '../core/database/database.ts';
import { hasTable } from '../core/database/rows.ts';
import { currentLocationId } from '../core/location.ts';
import { isoUtc } from '../core/time.ts';
import { businessDayStart } from './business-day.ts';
import { currentBusinessDate, dayStartHour } from './cash-settings.ts';

/** Of the account "a": what comes to it nobody can count by hand. */
export const isNoCashSql = "a.type NOT IN ('CASH_DRAWER', 'CASH', 'COURIER')";

export interface NonCashDeposit {
  accountId: string;
  accountName: string;
  amount: number;
  count: number;
}

/** What customers pay for in advance, and where it is kept. Each trade has some of them. */
const paidInAdvance = {
  service_order: 'service_orders',
  appointment: 'appointments',
  pet_stay: 'pet_stays',
  po_order: 'po_orders',
};

/**
 * What customers paid in advance today into bank and e-wallet accounts, such as a deposit on a repair. Sales don't
 * show it yet, and the drawer never will.
 */
export function nonCashDepositsToday(database: AppDatabase): NonCashDeposit[] {
  const start = businessDayStart(currentBusinessDate(database), dayStartHour(database));
  const end = new Date(start.getTime() + 24 * 60 * 60_000);
  const tables = Object.entries(paidInAdvance).filter(([, table]) => hasTable(database, table));
  const isHere = tables.map(
    ([refType, table]) =>
      `AND NOT EXISTS (SELECT 1 FROM ${table} d WHERE t.ref_type = '${refType}' AND d.id = t.ref_id
         AND coalesce(d.location_id, (SELECT id FROM locations WHERE is_default = 1)) <> ?)`,
  );
  return database.selectAll(
    `SELECT a.id AS accountId, a.name AS accountName, sum(t.amount) AS amount, count(*) AS count
     FROM cash_accounts a JOIN account_transactions t ON t.account_id = a.id AND t.at >= ? AND t.at < ?
     WHERE ${isNoCashSql} AND t.direction = 'IN' AND t.category = 'OTHER_IN'
       AND t.ref_type <> 'customer_credit'
       AND EXISTS (SELECT 1 FROM customer_credits c WHERE c.ref_type = t.ref_type AND c.ref_id = t.ref_id
         AND c.amount > 0 AND c.kind IN ('TOPUP', 'DEPOSIT'))
       ${isHere.join(' ')}
     GROUP BY a.id ORDER BY amount DESC, a.name`,
    [isoUtc(start), isoUtc(end), ...tables.map(() => currentLocationId(database))],
  );
}
