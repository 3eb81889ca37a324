import { columnSums } from '../../sync/stored-sums.ts';

/** A customer's points, those of merged customers included. Who was merged keeps the points of that day. */
export const pointsSum = columnSums(
  'customers',
  {
    points: `iif(merged_into IS NULL, (
      SELECT coalesce(sum(points), 0) FROM loyalty_ledger
      WHERE customer_id = customers.id OR customer_id IN (SELECT id FROM customers m WHERE m.merged_into = customers.id)
    ), points)`,
  },
  {
    customers: ['merged_into'],
    loyalty_ledger: ['customer_id', '(SELECT merged_into FROM customers WHERE id = customer_id)'],
  },
);
