import { type PeriodSelection, periodTimes } from '../core/periods.ts';
import type { RequestContext } from '../core/request-context.ts';
import { type CommissionLine, commissionSaleItems, earnedWith, isUnpaid } from './commission-lines.ts';
import { type PaidCommission, paidCommission } from './commission-report.ts';
import { overlappingPayouts } from './payout-records.ts';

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
  accounts: PayoutAccount[];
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
      overlappingPayouts(context.database, staffUserId, periodFrom, periodTo),
      earnedWith(lines.filter(isUnpaid)),
      lines.flatMap(({ paidWith }) => (paidWith.length > 1 ? paidWith : [])),
    ),
    accounts: listCashAccountsForPayout(context),
  };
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
