/** Of payments that nobody has seen arrive yet. */
export const isToCheck = "verification_status IN ('PENDING', 'MISMATCH')";

/**
 * Of the sale "s": the customer has all of it back by transfer, and no more than what nobody has seen arrive. So nobody
 * has to look any more whether that has come.
 */
export const isGivenBackSql = `(s.grand_total > 0 AND s.refunded_total >= s.grand_total AND NOT EXISTS (
  SELECT 1 FROM refunds WHERE sale_id = s.id AND method <> 'TRANSFER'
  GROUP BY sale_id HAVING sum(total) > sum(receivable_credit))
  AND (SELECT sum(total - receivable_credit) FROM refunds WHERE sale_id = s.id)
    <= (SELECT total(amount) FROM payments WHERE sale_id = s.id AND ${isToCheck}))`;
