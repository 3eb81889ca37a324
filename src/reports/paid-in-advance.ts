import { isNoCashSql } from '../cash/non-cash-deposits.ts';
import { locationFilterSql, locationScopeFor } from '../core/access.ts';
import { hasTable } from '../core/database/rows.ts';
import { allOf } from '../core/database/sql-part.ts';
import type { PeriodTimes } from '../core/periods.ts';
import type { RequestContext } from '../core/request-context.ts';

/** A deposit or top-up by transfer and the like, which no sale shows yet. */
export interface PaidInAdvance {
  id: string;
  amount: number;
  customer: string | null;
  takenBy: string | null;
}

/** For who looks in the bank account whether it arrived: no drawer will ever miss it. */
export function paidInAdvance({ database, session }: RequestContext, times: PeriodTimes): PaidInAdvance[] {
  const { sql, params } = allOf(
    { sql: `t.at >= ? AND t.at <= ? AND t.direction = 'IN' AND ${isNoCashSql}`, params: [...times] },
    { sql: "+t.ref_type IN ('customer_credit', 'service_order')", params: [] },
    locationFilterSql('+t.location_id', locationScopeFor(database, session.userId, null)),
  );
  const customerOfOrder = hasTable(database, 'service_orders')
    ? '(SELECT customer_id FROM service_orders WHERE id = t.ref_id)'
    : 'NULL';
  return database.selectAll(
    `SELECT t.id, t.amount, u.name AS takenBy, (SELECT name FROM customers WHERE id = iif(t.ref_type = 'service_order',
         ${customerOfOrder},
         (SELECT customer_id FROM customer_credits WHERE ref_type = 'customer_credit' AND ref_id = t.ref_id))) AS customer
     FROM account_transactions t JOIN cash_accounts a ON a.id = t.account_id LEFT JOIN users u ON u.id = t.user_id
     WHERE ${sql} ORDER BY t.at, t.id`,
    params,
  );
}

export const paidInAdvanceTitle = 'Top up & DP bukan tunai';

/** "Tono · diterima Dewi" */
export const paidInAdvanceLabel = ({ customer, takenBy }: PaidInAdvance): string =>
  [customer ?? '-', takenBy && `diterima ${takenBy}`].filter(Boolean).join(' · ');
