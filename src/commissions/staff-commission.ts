import { type PeriodSelection, periodTimes } from '../core/periods.ts';
import type { RequestContext } from '../core/request-context.ts';
import { daysAfter, millisecondsAfter } from '../core/time.ts';
import { type CommissionLine, commissionSaleItems, earnedWith, isUnpaid } from './commission-lines.ts';
import { type PaidCommission, paidCommission } from './commission-report.ts';
import { payoutsForWork } from './payout-records.ts';

export interface StaffCommissionSearch {
  staffUserId: string;
  period: PeriodSelection;
  /** How many lines the screen wants by now. */
  limit: number;
}

export interface StaffCommission extends PaidCommission {
  /** What a payout of this would be for, also when it is made after midnight. */
  periodFrom: string;
  periodTo: string;
  lines: CommissionLine[];
  lineCount: number;
  total: number;
  /** Null where nothing of it is left unpaid. */
  earlier: EarlierCommission | null;
  accounts: PayoutAccount[];
}

/** What came after payday, before the next period. It is paid apart: a payout over both periods would count in both. */
interface EarlierCommission {
  period: PeriodSelection;
  due: number;
}

/** What one person earned in a period, line by line, and what was paid for it. */
export function loadStaffCommission(context: RequestContext, wanted: StaffCommissionSearch): StaffCommission {
  const { staffUserId, period, limit } = wanted;
  const [periodFrom, periodTo] = periodTimes(period);
  const lines = commissionSaleItems(context, periodFrom, periodTo, staffUserId);
  return {
    periodFrom,
    periodTo,
    lines: lines.slice(0, limit),
    lineCount: lines.length,
    total: earnedWith(lines),
    ...paidCommission(
      payoutsForWork(context.database, staffUserId, periodFrom, periodTo),
      earnedWith(lines.filter(isUnpaid)),
      lines.flatMap(({ paidWith }) => (paidWith.length > 1 ? paidWith : [])),
    ),
    earlier: earlierCommission(context, staffUserId, periodFrom),
    accounts: listCashAccountsForPayout(context),
  };
}

/**
 * Looks at the payouts of 31 days. What was earned before the first of them, and before the end of what that was for, may have
 * been paid without the app.
 */
function earlierCommission(context: RequestContext, staffUserId: string, periodFrom: string): EarlierCommission | null {
  const { since } = context.database.selectOne(
    `SELECT min(min(paid_at, period_to)) AS since FROM commission_payouts
     WHERE voided_at IS NULL AND paid_at >= ? AND paid_at < ?`,
    [daysAfter(periodFrom, -31), periodFrom],
  ) as { since: string | null };
  if (since === null) return null;
  const unpaid = commissionSaleItems(context, since, millisecondsAfter(periodFrom, -1), staffUserId).filter(
    (line) => isUnpaid(line) && line.commission > 0,
  );
  const [first, last] = [unpaid[0], unpaid.at(-1)];
  if (!first || !last) return null;
  const period = { start: new Date(first.saleAt), end: new Date(last.saleAt), preset: null };
  return { period, due: earnedWith(unpaid) };
}

interface PayoutAccount {
  id: string;
  name: string;
  isDefault: boolean;
}

/** Whoever pays commissions may take them from every account. */
const listCashAccountsForPayout = ({ database }: RequestContext): PayoutAccount[] =>
  database.selectAll<PayoutAccount>(
    'SELECT id, name, is_default AS isDefault FROM cash_accounts WHERE deleted_at IS NULL AND active = 1 ORDER BY name',
  );
