import type { RequestContext } from '../core/request-context.ts';

export interface CommissionPayoutRow {
  id: string;
  number: string;
  staffName: string;
  amount: number;
  accountName: string;
  paidAt: string;
  isVoided: boolean;
  voidReason: string | null;
}

/** The last 200, the newest first. */
export const listCommissionPayouts = ({ database }: RequestContext): CommissionPayoutRow[] =>
  database.selectAll<CommissionPayoutRow>(
    `SELECT p.id, p.number, coalesce(u.name, '-') AS staffName, p.amount, coalesce(a.name, '-') AS accountName,
       p.paid_at AS paidAt, p.voided_at IS NOT NULL AS isVoided, p.void_reason AS voidReason
     FROM commission_payouts p LEFT JOIN users u ON u.id = p.staff_user_id LEFT JOIN cash_accounts a ON a.id = p.account_id
     ORDER BY p.paid_at DESC, p.rowid DESC LIMIT 200`,
  );
