import type { Progress } from '../core/long-work.ts';
import { type PeriodSelection, periodTimes } from '../core/periods.ts';
import type { RequestContext } from '../core/request-context.ts';
import { sumOf } from '../core/sum-of.ts';
import { staffName } from '../staff/staff-names.ts';
import { type CommissionSum, commissionSums } from './commission-lines.ts';
import { type CommissionPayout, payoutsForWork } from './payout-records.ts';

type CommissionPayoutRef = Pick<CommissionPayout, 'id' | 'number' | 'amount'>;

/** What somebody was paid for a period, and what they still wait for. */
export interface PaidCommission {
  /** For this period or any part of it. */
  paid: number;
  payouts: CommissionPayoutRef[];
  /** What they earned with work that nobody has paid for. */
  due: number;
  isSettled: boolean;
  /** The numbers of payouts that paid for the same work: phones had not heard of each other. */
  repeated: string[];
}

export interface StaffCommissionSummary extends CommissionSum, PaidCommission {
  staffUserId: string;
  name: string;
}

export interface CommissionReport {
  /** Who earned most comes first. */
  summaries: StaffCommissionSummary[];
  totalCommission: number;
  totalBase: number;
}

/** What everybody did and earned in a period, and what they were paid for it. */
export function* loadCommissionReport(
  context: RequestContext,
  period: PeriodSelection,
): Generator<Progress, CommissionReport, void> {
  const { database } = context;
  const [from, to] = periodTimes(period);
  const sums = yield* commissionSums(context, from, to);
  const summaries = Array.from(sums, ([staffUserId, sum]) => {
    const payouts = payoutsForWork(database, staffUserId, from, to);
    const { settledTotal = 0, repeatedPayouts = [], ...earned } = sum;
    return {
      ...{ staffUserId, name: staffName(database, staffUserId) ?? '-', ...earned },
      ...paidCommission(payouts, earned.commissionTotal - settledTotal, repeatedPayouts),
    };
  });
  return {
    summaries: summaries.toSorted((a, b) => b.commissionTotal - a.commissionTotal),
    totalCommission: sumOf(summaries.map(({ commissionTotal }) => commissionTotal)),
    totalBase: sumOf(summaries.map(({ baseTotal }) => baseTotal)),
  };
}

export const paidCommission = (
  payouts: readonly CommissionPayout[],
  due: number,
  repeated: Iterable<string>,
): PaidCommission => ({
  paid: sumOf(payouts.map(({ amount }) => amount)),
  payouts: payouts.map(({ id, number, amount }) => ({ id, number, amount })),
  due,
  isSettled: payouts.length > 0 && due === 0,
  repeated: [...new Set(repeated)],
});
