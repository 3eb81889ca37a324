import { updateWhere } from '../../core/database/rows.ts';
import { runInTransaction } from '../../core/database/transaction.ts';
import type { RequestContext } from '../../core/request-context.ts';
import type { Row } from '../../core/schema/contract.ts';
import { watchedSince } from '../../sales/settle-voided-sales.ts';
import { cancelSale } from '../../sales/void-sale.ts';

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
          reason: `Order sudah dibayar dengan ${kept.number}`,
          approvedBy: session.userId,
        });
      }
    }
  });
}
