/*
 * Looks for documents whose entries don't add up. `findUnsettled` puts `moved` before each rule,
 * so a rule can read `entries` and `of_sales` like tables; `of_sales` leads refunds, receivables
 * and their payments back to the sale. A rule selects only what breaks it, so an empty list means
 * that all hold. Each must select an `id`; its other columns become the figures in the message.
 * For a sale of 50,000 with 20,000 still owed, `due` is 30,000: if 35,000 came in and 5,000 went
 * to the balance, `paid` is 30,000 too, and the sale isn't reported.
 */
import type { AppDatabase } from '../core/database/database.ts';

/** All that was moved: money, the balances of customers, and goods by variant. */
const moved = `
  WITH entries AS (
    SELECT 'money' AS what, ref_type, ref_id, '' AS place, iif(direction = 'IN', amount, -amount) AS moved
    FROM account_transactions
    UNION ALL SELECT 'balance', ref_type, ref_id, '', amount FROM customer_credits
    UNION ALL SELECT 'goods', ref_type, ref_id, variant_id, qty_milli FROM stock_movements
  ), of_sales AS (
    SELECT ref_id AS id, what, place, moved FROM entries WHERE ref_type IN ('sale', 'sale_void')
    UNION ALL SELECT sale_id, what, place, moved FROM entries JOIN refunds r ON r.id = ref_id WHERE ref_type = 'refund'
    UNION ALL SELECT sale_id, what, place, moved FROM entries JOIN receivables r ON r.id = ref_id WHERE ref_type = 'receivable'
    UNION ALL SELECT sale_id, what, place, moved FROM entries JOIN receivable_payments p ON p.id = ref_id
      JOIN receivables r ON r.id = receivable_id WHERE ref_type = 'receivable_payment'
  )`;

/**
 * A condition for the last rule, which uses it once for each of three tables. `customer_id` has no
 * prefix, so it means the column of whichever table the query reads; in a join where two tables
 * have that column it would be ambiguous. If customer A has been merged into B, an order of A that
 * is `PICKED_UP` may keep A, but one that is still open must name B, or it is reported. A row
 * without a customer is never found, since NULL is in no list.
 */
const isMerged = 'customer_id IN (SELECT id FROM customers WHERE merged_into IS NOT NULL)';

/** What holds for each document, however many phones had a hand in it: SQL that finds those for which it doesn't. */
const rules = {
  'customers have paid what they keep of a sale, or owe it, or what is over is in their balance': `
    SELECT id, worth - owed AS due, total(iif(what = 'money', moved, -moved)) AS paid
    FROM (SELECT id, iif(status = 'VOIDED', 0, grand_total - refunded_total) AS worth,
        (SELECT total(amount - paid_amount) FROM receivables WHERE sale_id = sales.id AND status = 'OPEN') AS owed
      FROM sales) LEFT JOIN of_sales USING (id)
    WHERE what IS NOT 'goods' GROUP BY id HAVING paid <> due`,
  'no more comes back than was sold, and all of it when the sale is voided': `
    SELECT id, status, place, sum(moved) AS milli FROM sales JOIN of_sales USING (id)
    WHERE what = 'goods' GROUP BY id, place HAVING milli > 0 OR (status = 'VOIDED' AND milli <> 0)`,
  'an order is paid once, and has left then': `
    SELECT o.id, o.status, s.number AS sale, o.sale_id AS known FROM sales s JOIN service_orders o ON o.id = service_order_id
    WHERE s.status = 'COMPLETED' AND (o.sale_id IS NOT s.id OR o.status <> 'PICKED_UP')`,
  'a deposit is in the customer’s balance until it is spent or paid back': `
    SELECT o.id, total(iif(what = 'money', moved, 0)) AS held, total(iif(what = 'balance', moved, 0)) AS balance
    FROM service_orders o JOIN entries ON ref_type = 'service_order' AND ref_id = o.id GROUP BY o.id HAVING held <> balance`,
  'a voided expense has left its money where it was': `
    SELECT x.id, total(moved) AS missing FROM expenses x JOIN entries ON ref_type IN ('expense', 'expense_void') AND ref_id = x.id
    GROUP BY x.id HAVING iif(voided_at IS NULL, max(ref_type) = 'expense_void', missing <> 0)`,
  'goods are in one place, or on their way': `
    SELECT t.id, status, total(moved) AS milli FROM stock_transfers t
    LEFT JOIN entries ON ref_type = 'transfer' AND ref_id = t.id AND what = 'goods'
    GROUP BY t.id HAVING milli <>
      iif(status = 'SENT', -(SELECT sum(qty_milli) FROM stock_transfer_items WHERE transfer_id = t.id), 0)`,
  'the vehicle of an order is there, under its plate': `
    SELECT o.id, details_json ->> 'plate' AS plate, v.plate AS known, v.deleted_at
    FROM service_orders o LEFT JOIN vehicles v ON v.id = details_json ->> 'vehicleId'
    WHERE details_json ->> 'vehicleId' IS NOT NULL
      AND (v.id IS NULL OR v.deleted_at IS NOT NULL OR v.plate <> details_json ->> 'plate')`,
  'what is open belongs to the customer that goes on': `
    SELECT id, customer_id FROM service_orders WHERE status NOT IN ('PICKED_UP', 'CANCELLED') AND ${isMerged}
    UNION ALL SELECT id, customer_id FROM receivables WHERE status = 'OPEN' AND ${isMerged}
    UNION ALL SELECT id, customer_id FROM vehicles WHERE deleted_at IS NULL AND ${isMerged}`,
} as const;

/** Documents of which something was counted twice, or not at all, or has got lost. */
export const findUnsettled = (database: AppDatabase): string[] =>
  Object.entries(rules).flatMap(([rule, sql]) =>
    database
      .selectAll(moved + sql)
      .map(({ id, ...figures }) => `document ${id} breaks the rule that ${rule}: ${JSON.stringify(figures)}`),
  );
