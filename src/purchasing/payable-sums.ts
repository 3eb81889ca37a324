import { columnSums } from '../sync/stored-sums.ts';

const paid = '(SELECT coalesce(sum(amount), 0) FROM payable_payments WHERE payable_id = payables.id)';

/** What has been paid on a debt to a supplier. */
export const payableSums = columnSums(
  'payables',
  {
    paid_amount: paid,
    status: `CASE WHEN status = 'CANCELLED' THEN status WHEN ${paid} < amount THEN 'OPEN' ELSE 'PAID' END`,
  },
  { payable_payments: ['payable_id'] },
);
