import type { AppDatabase } from '../core/database/database.ts';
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

/**
 * What customers paid in advance today into bank and e-wallet accounts, such as a deposit on a repair. Sales don't
 * show it yet, and the drawer never will.
 */
export function nonCashDepositsToday(database: AppDatabase): NonCashDeposit[] {
  const start = businessDayStart(currentBusinessDate(database), dayStartHour(database));
  const end = new Date(start.getTime() + 24 * 60 * 60_000);
  return database.selectAll(
    `SELECT a.id AS accountId, a.name AS accountName, sum(t.amount) AS amount, count(*) AS count
     FROM cash_accounts a JOIN account_transactions t ON t.account_id = a.id AND t.at >= ? AND t.at < ?
     WHERE ${isNoCashSql} AND t.direction = 'IN' AND t.category = 'OTHER_IN'
       AND t.ref_type <> 'customer_credit'
       AND EXISTS (SELECT 1 FROM customer_credits c WHERE c.ref_type = t.ref_type AND c.ref_id = t.ref_id
         AND c.amount > 0 AND c.kind IN ('TOPUP', 'DEPOSIT'))
       AND NOT EXISTS (SELECT 1 FROM service_orders o WHERE t.ref_type = 'service_order' AND o.id = t.ref_id
         AND coalesce(o.location_id, (SELECT id FROM locations WHERE is_default = 1)) <> ?)
     GROUP BY a.id ORDER BY amount DESC, a.name`,
    [isoUtc(start), isoUtc(end), currentLocationId(database)],
  );
}
