import { columnSums, type StoredSum } from '../sync/stored-sums.ts';

/** What is still owed of a sale. One that was paid at once has no debt, and keeps its 0. */
const due = 'coalesce((SELECT max(0, amount - paid_amount) FROM receivables WHERE sale_id = sales.id), due_amount)';

/** What a sale and its lines keep of the returns, and of the debt. */
export const saleSums: readonly StoredSum[] = [
  columnSums(
    'sale_items',
    { refunded_qty_milli: '(SELECT coalesce(sum(qty_milli), 0) FROM refund_items WHERE sale_item_id = sale_items.id)' },
    { refund_items: ['sale_item_id'] },
  ),
  columnSums(
    'sales',
    {
      refunded_total: '(SELECT coalesce(sum(total), 0) FROM refunds WHERE sale_id = sales.id)',
      due_amount: due,
      payment_status: `CASE WHEN ${due} = 0 THEN 'PAID' WHEN grand_total - ${due} < 1 THEN 'UNPAID' ELSE 'PARTIAL' END`,
    },
    {
      refunds: ['sale_id'],
      receivables: ['sale_id'],
      receivable_payments: ['(SELECT sale_id FROM receivables WHERE id = receivable_id)'],
    },
  ),
];
