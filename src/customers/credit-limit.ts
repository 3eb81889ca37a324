import { fail, notFoundError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import { resolveMergedCustomer } from './merged-customers.ts';

/** How much a customer may owe, and how much of that is used; all in Rupiah. */
export interface CreditLimitStatus {
  limit: number;
  outstanding: number;
  /** Null where there is no limit. */
  available: number | null;
  unlimited: boolean;
  overLimit: boolean;
}

/** Only the customer's own debts count: a merge gives the open ones to the customer that goes on. */
export function creditLimitStatus({ database }: RequestContext, customerId: string): CreditLimitStatus {
  const { limit, outstanding } =
    database.selectOne<{ limit: number; outstanding: number }>(
      `SELECT credit_limit AS "limit", (SELECT coalesce(sum(amount - paid_amount), 0) FROM receivables
         WHERE customer_id = customers.id AND status = 'OPEN') AS outstanding
       FROM customers WHERE id = ?`,
      [customerId],
    ) ?? fail(notFoundError('Pelanggan'));
  const unlimited = limit < 1;
  return {
    limit,
    outstanding,
    available: unlimited ? null : Math.max(0, limit - outstanding),
    unlimited,
    overLimit: !unlimited && limit < outstanding,
  };
}

/** What a customer may still owe; null without a limit. Whose record was merged owes as the one that goes on. */
export const debtLeft = (context: RequestContext, customerId: string): number | null =>
  creditLimitStatus(context, resolveMergedCustomer(context.database, customerId)).available;
