import type { AppDatabase } from '../core/database/database.ts';
import { findRow, insertRow, updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { stableTextId } from '../core/ids.ts';
import { writeSilently } from '../core/sync-settings.ts';
import { watchedSince } from '../sales/settle-voided-sales.ts';
import { getServiceOrderRow } from './order-records.ts';
import { orderSums } from './order-sums.ts';
import { changedDetails } from './workshop-details.ts';

/**
 * A deposit lies in one balance: that of whoever the order belongs to by now. While one phone names its customer, others
 * may name somebody else, take more money, or hand the vehicle over, and each books that on whom it knows. So what is there
 * twice goes, and what the pickup has spent is taken from who has the deposit. Each phone finds the same, and tells those
 * whose version doesn't look.
 */
export function keepDepositsWithOrders(database: AppDatabase, orderId: string | null = null): void {
  const misplaced = findMisplaced(database, orderId);
  if (misplaced.length === 0) return;
  runInTransaction(database, () => {
    for (const share of misplaced) bookShare(database, share);
    const orderIds = [...new Set(misplaced.map((share) => share.orderId))];
    writeSilently(database, () => orderSums.recount(database, orderIds));
  });
}

/**
 * The order has got another customer: from now on its deposit is kept with it. But what a former customer has spent of it
 * isn't asked back, nor what an earlier version has booked: people have gone by those balances.
 */
export function watchDeposit(database: AppDatabase, orderId: string): void {
  const note = (keepsDeposit: boolean) => {
    const details_json = changedDetails(getServiceOrderRow(database, orderId), { keepsDeposit });
    updateWhere(database, 'service_orders', { details_json }, 'id = ?', [orderId]);
  };
  note(true);
  if (findMisplaced(database, orderId).length > 0) note(false);
}

interface MisplacedShare {
  orderId: string;
  number: string;
  customerId: string;
  /** What this customer's balance lacks of the order's deposit; below 0 what it has too much of it. */
  missing: number;
  /** When something was last booked there for the order: all phones know it alike. */
  at: string;
}

const findMisplaced = (database: AppDatabase, orderId: string | null): MisplacedShare[] =>
  database.selectAll(misplacedSharesSql, [watchedSince(), orderId]);

/** Somebody and all who were merged into them are one. */
const personSql = (customerId: string): string =>
  `coalesce((SELECT merged_into FROM customers WHERE id = ${customerId}), ${customerId})`;

/**
 * The money that the store holds for an order belongs into its customer's balance, but for what somebody else's has paid at
 * the pickup. What was booked there for the order so far is taken off. Where two phones have paid it back, `held` is null:
 * nobody owes that, so it stays as people have booked it, and only corrections go.
 */
const misplacedSharesSql = `
  WITH moved AS (
    SELECT DISTINCT o.id, o.number, ${personSql('o.customer_id')} AS owner, (
        SELECT max(at) FROM customer_credits WHERE ref_type = 'service_order' AND ref_id = o.id) AS at, (
        SELECT coalesce(sum(iif(direction = 'IN', amount, -amount)), 0) AS money FROM account_transactions
        WHERE ref_type = 'service_order' AND ref_id = o.id HAVING money >= 0) AS held
    FROM customer_credits c CROSS JOIN service_orders o ON o.id = c.ref_id
    WHERE c.ref_type = 'service_order' AND c.at > ?1 AND c.customer_id <> o.customer_id
      AND o.details_json ->> 'keepsDeposit' AND o.prepaid_sale_id IS NULL AND (?2 IS NULL OR o.id = ?2)
  ), spent AS (
    SELECT m.id, m.owner, ${personSql('c.customer_id')} AS payer, min(m.held, -sum(c.amount)) AS amount
    FROM moved m CROSS JOIN sales s ON s.service_order_id = m.id AND s.status = 'COMPLETED'
    CROSS JOIN customer_credits c ON c.ref_type = 'sale' AND c.ref_id = s.id GROUP BY m.id, payer
  ), shares AS (
    SELECT id, owner AS customer, held AS amount FROM moved
    UNION ALL SELECT id, owner, -amount FROM spent
    UNION ALL SELECT id, payer, amount FROM spent
    UNION ALL SELECT m.id, ${personSql('c.customer_id')}, -c.amount
    FROM moved m CROSS JOIN customer_credits c ON c.ref_type = 'service_order' AND c.ref_id = m.id
    WHERE m.held IS NOT NULL OR c.user_id IS NULL
  )
  SELECT m.id AS orderId, m.number, s.customer AS customerId, sum(s.amount) AS missing, m.at
  FROM shares s JOIN moved m USING (id) GROUP BY m.id, s.customer HAVING missing <> 0 ORDER BY m.id, s.customer`;

/** One entry for each of them, which changes with what is known: if each phone added its own, they would never end. */
function bookShare(database: AppDatabase, { orderId, number, customerId, missing, at }: MisplacedShare): void {
  const id = stableTextId(`order-deposit|${orderId}|${customerId}`);
  const booked = findRow(database, 'customer_credits', id);
  if (booked) {
    updateWhere(database, 'customer_credits', { amount: booked.amount + missing }, 'id = ?', [id]);
    return;
  }
  insertRow(database, 'customer_credits', {
    id,
    customer_id: customerId,
    at,
    amount: missing,
    kind: 'ADJUST',
    ref_type: 'service_order',
    ref_id: orderId,
    note: `DP ${number} ganti pelanggan`,
    created_at: at,
  });
}
