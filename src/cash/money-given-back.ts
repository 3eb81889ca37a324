/**
 * Of the sale "s": the customer has all of it back, and none of that in cash. So nobody has to look any more whether its
 * transfer has come.
 */
export const isGivenBackSql = `(s.grand_total > 0 AND s.refunded_total >= s.grand_total AND NOT EXISTS (
  SELECT 1 FROM refunds WHERE sale_id = s.id AND method = 'CASH'
  GROUP BY sale_id HAVING sum(total) > sum(receivable_credit)))`;
