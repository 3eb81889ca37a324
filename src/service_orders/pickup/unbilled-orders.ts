import { hasPermission, locationFilterSql } from '../../core/access.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { allOf } from '../../core/database/sql-part.ts';
import { currentLocationId } from '../../core/location.ts';
import { hasMultipleStores } from '../../core/outlets.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { daysAgo } from '../../core/time.ts';
import { estimateTotalOfLines } from '../bill/line-totals.ts';
import { catchAllVariantIds } from '../catch-all-variants.ts';
import { soldAs } from '../kept-lines.ts';
import { allAnswers, isDeclinedSql, latestApprovalsByLine } from '../line-approvals.ts';
import { workshopKindsSql } from '../order-kinds.ts';
import { linesOfOrders, type OrderLine, type ServiceOrder } from '../order-records.ts';

/** An order that was paid and fetched before the phone at the counter heard of all that was done for it. */
export interface UnbilledOrder {
  id: string;
  number: string;
  plate: string | null;
  /** What isn't on its bill. What a mechanic has noted without a price was done, or only seen. */
  names: string[];
  amount: number;
}

/** For two days after the pickup. The home menu asks often, so most orders are told apart by their sums alone. */
export function unbilledOrders(context: RequestContext): UnbilledOrder[] {
  const { database } = context;
  if (!hasPermission(context, 'sales.checkout')) return [];
  const { sql, params } = allOf(
    // A clock that stood far ahead must not keep it there for as long.
    { sql: 'o.picked_up_at > ? AND o.picked_up_at < ?', params: [daysAgo(2), daysAgo(-1)] },
    { sql: `+o.status = 'PICKED_UP' AND +o.kind IN ${workshopKindsSql}`, params: [] },
    locationFilterSql('+o.location_id', hasMultipleStores(database) ? currentLocationId(database) : null),
  );
  const orders = database.selectAll<ServiceOrder & { plate: string | null; isShort: boolean }>(
    `SELECT o.*, o.details_json ->> 'plate' AS plate, o.prepaid_sale_id IS NULL AND 1000 * coalesce(s.subtotal, 0) < (
       SELECT total(unit_price * qty_milli) FROM service_order_lines l
       WHERE order_id = o.id AND needs_price = 0 AND NOT ${isDeclinedSql}) AS isShort
     FROM service_orders o LEFT JOIN sales s ON s.id = o.sale_id
     WHERE ${sql} AND (o.sale_id IS NULL OR s.status = 'COMPLETED')
       AND (isShort OR EXISTS (SELECT 1 FROM service_order_lines WHERE order_id = o.id AND needs_price = 1))
     ORDER BY o.picked_up_at, o.id`,
    params,
  );
  const ids = orders.map(({ id }) => id);
  const linesOf = linesOfOrders(database, ids);
  const answers = latestApprovalsByLine(allAnswers(database, ids));
  return orders.flatMap((order) => {
    const wanted = (linesOf.get(order.id) ?? []).filter(({ id }) => answers.get(id)?.decision !== 'DECLINED');
    // No vehicle leaves before its findings have a price, and each price an answer: what lacks one came later.
    const findings = wanted.filter(({ needs_price }) => order.kind === 'WORKSHOP' && needs_price === 1);
    const lines = [...(order.isShort ? unsoldLines(database, order, wanted) : []), ...findings];
    if (lines.length === 0) return [];
    const { id, number, plate } = order;
    return {
      id,
      number,
      plate,
      names: lines.map(({ description }) => description),
      amount: estimateTotalOfLines(lines),
    };
  });
}

/** What of those with a price its sale doesn't have. */
function unsoldLines(database: AppDatabase, { sale_id }: ServiceOrder, lines: readonly OrderLine[]): OrderLine[] {
  const sold = database.selectAll<{ what: string; milli: number }>(
    'SELECT coalesce(note, variant_id) AS what, sum(qty_milli) AS milli FROM sale_items WHERE sale_id = ? GROUP BY what',
    [sale_id],
  );
  const left = new Map(sold.map(({ what, milli }) => [what, milli]));
  const catchAlls = catchAllVariantIds(database);
  return lines.flatMap((line) => {
    const what = String(soldAs(line, catchAlls));
    const leftMilli = left.get(what) ?? 0;
    left.set(what, Math.max(0, leftMilli - line.qty_milli));
    const qty_milli = line.qty_milli - leftMilli;
    return qty_milli > 0 && line.unit_price > 0 ? [{ ...line, qty_milli }] : [];
  });
}
