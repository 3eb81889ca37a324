import { hasPermission, locationFilterSql, locationScopeFor } from '../../core/access.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { updateWhere } from '../../core/database/rows.ts';
import { allOf } from '../../core/database/sql-part.ts';
import { runInTransaction } from '../../core/database/transaction.ts';
import type { RequestContext } from '../../core/request-context.ts';
import type { Row } from '../../core/schema/contract.ts';
import { daysAgo } from '../../core/time.ts';
import { watchedSince } from '../../sales/settle-voided-sales.ts';
import { getSale } from '../../sales/stored-sale.ts';
import { cancelSale } from '../../sales/void-sale.ts';

/** Why the other payment was voided. Phones tell each other of it by these words. */
const paidAlready = 'Order sudah dibayar dengan';

/**
 * Phones that don't hear of each other may hand over the same order, each with a sale. The vehicle left once and was paid
 * once: the latest payment stays, and any other is voided. Until all phones have met, the order may name another payment on
 * each of them: if each kept its own, they would void all.
 */
export function keepOnePayment(context: RequestContext): void {
  const { database, session } = context;
  runInTransaction(database, () => {
    const unnamed = database.selectAll<Row<'sales'>>(
      // By a clock that was wrong, one of them may have happened long ago.
      `SELECT s.* FROM sales s JOIN service_orders o ON o.id = s.service_order_id
       WHERE s.service_order_id IN (
           SELECT service_order_id FROM sales WHERE service_order_id IS NOT NULL AND status = 'COMPLETED' AND at > ?)
         AND s.service_order_id IS NOT NULL AND s.status = 'COMPLETED' AND s.id IS NOT o.sale_id
         AND (o.sale_id IS NULL OR o.sale_id IN (SELECT id FROM sales WHERE id = o.sale_id)) ORDER BY s.id`,
      [watchedSince()],
    );
    for (const sale of unnamed) {
      const named = database.selectOne<Row<'sales'>>(
        `SELECT * FROM sales WHERE id = (SELECT sale_id FROM service_orders WHERE id = ?) AND status = 'COMPLETED'`,
        [sale.service_order_id],
      );
      const [kept, double] = named && named.id > sale.id ? [named, sale] : [sale, named];
      if (kept === sale) {
        const paid = { status: 'PICKED_UP', sale_id: sale.id, picked_up_at: sale.at };
        updateWhere(database, 'service_orders', paid, 'id = ?', [sale.service_order_id]);
      }
      if (double) {
        cancelSale(context, double, {
          reason: `${paidAlready} ${kept.number}`,
          approvedBy: session.userId,
        });
      }
    }
  });
}

/** An order that two phones have handed over, each for money: somebody has to see which of it is there. */
export interface PaidTwice {
  orderNumber: string;
  /** The payment that counts. */
  kept: OrderPayment;
  voided: OrderPayment;
}

interface OrderPayment {
  saleId: string;
  number: string;
  amount: number;
  /** Of each part of it. */
  methods: string[];
}

/** For two days, to who took the money that was voided and to who may void sales: nobody else hears of it. */
export function ordersPaidTwice(context: RequestContext): PaidTwice[] {
  const { database, session } = context;
  if (!hasPermission(context, 'sales.view')) return [];
  const { sql, params } = allOf(
    // A clock that stood far ahead must not keep it there for as long.
    { sql: "v.status = 'VOIDED' AND v.voided_at > ? AND v.voided_at < ?", params: [daysAgo(2), daysAgo(-1)] },
    { sql: 'v.void_reason LIKE ?', params: [`${paidAlready} %`] },
    // What came from the balance went back there by itself.
    { sql: "EXISTS (SELECT 1 FROM payments WHERE sale_id = v.id AND method <> 'STORE_CREDIT')", params: [] },
    hasPermission(context, 'sales.void') ? null : { sql: 'v.user_id = ?', params: [session.userId] },
    locationFilterSql('+v.location_id', locationScopeFor(database, session.userId, null)),
  );
  return database
    .selectAll<{ orderNumber: string; keptId: string; voidedId: string }>(
      `SELECT o.number AS orderNumber, k.id AS keptId, v.id AS voidedId
       FROM sales v JOIN service_orders o ON o.id = v.service_order_id
         JOIN sales k ON k.id = o.sale_id AND k.status = 'COMPLETED'
       WHERE ${sql} ORDER BY v.voided_at DESC, v.id`,
      params,
    )
    .map(({ orderNumber, keptId, voidedId }) => ({
      orderNumber,
      kept: paymentBy(database, keptId),
      voided: paymentBy(database, voidedId),
    }));
}

function paymentBy(database: AppDatabase, saleId: string): OrderPayment {
  const { number, grand_total: amount } = getSale(database, saleId);
  const payments = database.selectAll<{ method: string }>(
    'SELECT method FROM payments WHERE sale_id = ? ORDER BY rowid',
    [saleId],
  );
  return { saleId, number, amount, methods: payments.map(({ method }) => method) };
}
