import { isGivenBackSql } from '../cash/money-given-back.ts';
import { scopedSalesSource } from '../core/access.ts';
import type { PeriodTimes } from '../core/periods.ts';
import type { RequestContext } from '../core/request-context.ts';
import { sumOf } from '../core/sum-of.ts';

/** Money that came or went in one way. */
export interface MethodTotal {
  method: string;
  amount: number;
  count: number;
}

export interface PaymentTotal extends MethodTotal {
  /** How many sales were paid so, each perhaps with several payments. */
  transactions: number;
  /** The amount is what arrived, what nobody has seen arrive yet, and what came with another amount. */
  verified: number;
  pending: number;
  mismatch: number;
  /** What somebody still has to look for of both. */
  toCheck: number;
}

export interface PaymentTotals {
  /** The largest first. Cash is less the change that was given back. */
  byMethod: PaymentTotal[];
  /** Transfers and the like that nobody has seen arrive, or that came with another amount. */
  toCheck: number;
}

/** How customers paid for the sales of a period, gift cards included. */
export function paymentsByMethod(
  context: RequestContext,
  times: PeriodTimes,
  locationId: string | null,
): PaymentTotals {
  const { database } = context;
  const { sql, params } = scopedSalesSource(context, locationId);
  const completed = `${sql} AS s WHERE s.at >= ? AND s.at <= ? AND s.status = 'COMPLETED'`;
  const found = database.selectAll<PaymentTotal>(
    `SELECT p.method, sum(p.amount) AS amount, count(*) AS count, count(DISTINCT s.id) AS transactions,
       total(p.amount) FILTER (WHERE coalesce(p.verification_status, '') NOT IN ('PENDING', 'MISMATCH')) AS verified,
       total(p.amount) FILTER (WHERE p.verification_status = 'PENDING') AS pending,
       total(p.amount) FILTER (WHERE p.verification_status = 'MISMATCH') AS mismatch,
       total(p.amount) FILTER (WHERE p.verification_status IN ('PENDING', 'MISMATCH') AND NOT s.isGivenBack) AS toCheck
     FROM (SELECT s.id, ${isGivenBackSql} AS isGivenBack FROM ${completed}) AS s
       JOIN payments p ON p.sale_id = s.id GROUP BY p.method`,
    [...params, ...times],
  );
  const { change } = database.selectOne(`SELECT total(s.change_amount) AS change FROM ${completed}`, [
    ...params,
    ...times,
  ]) as { change: number };
  return {
    byMethod: found
      .map((total) =>
        total.method === 'CASH'
          ? { ...total, amount: total.amount - change, verified: total.verified - change }
          : total,
      )
      .sort((a, b) => b.amount - a.amount),
    toCheck: sumOf(found.map(({ toCheck }) => toCheck)),
  };
}

/** What went back to customers in a period, by the way it went. Returns that only made a debt smaller took no money. */
export function refundsByMethod(context: RequestContext, times: PeriodTimes): MethodTotal[] {
  const { sql, params } = scopedSalesSource(context, null);
  return context.database.selectAll(
    `SELECT r.method, sum(r.total - r.receivable_credit) AS amount, count(*) AS count
     FROM refunds r CROSS JOIN ${sql} AS s ON s.id = r.sale_id
     WHERE r.at >= ? AND r.at <= ? AND r.total <> r.receivable_credit GROUP BY r.method ORDER BY r.method`,
    [...params, ...times],
  );
}
