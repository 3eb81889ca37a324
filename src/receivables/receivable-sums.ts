import { columnSums } from '../sync/stored-sums.ts';

const paid = '(SELECT coalesce(sum(amount), 0) FROM receivable_payments WHERE receivable_id = receivables.id)';
/** The debt of a sale is what was not paid at once, less what came back. Other debts are what somebody wrote down. */
const owed = `coalesce((
  SELECT grand_total - paid_total
    - (SELECT coalesce(sum(receivable_credit), 0) FROM refunds WHERE sale_id = receivables.sale_id)
  FROM sales WHERE id = receivables.sale_id), amount)`;
const isCancelled = `status = 'CANCELLED' OR EXISTS (
  SELECT 1 FROM sales WHERE id = receivables.sale_id AND status = 'VOIDED')`;

/** What a customer owes, and has paid of it. */
export const receivableSums = columnSums(
  'receivables',
  {
    amount: owed,
    paid_amount: paid,
    status: `CASE WHEN ${isCancelled} THEN 'CANCELLED' WHEN ${paid} < ${owed} THEN 'OPEN' ELSE 'PAID' END`,
  },
  {
    receivable_payments: ['receivable_id'],
    refunds: ['(SELECT r.id FROM receivables r WHERE r.sale_id = refunds.sale_id)'],
    sales: ['(SELECT r.id FROM receivables r WHERE r.sale_id = sales.id)'],
  },
);
