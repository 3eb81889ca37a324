import { scaleMilli } from '../catalog/quantities.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { nowIso } from '../core/time.ts';
import { componentCostLines } from '../inventory/ledger.ts';
import type { TakenGoods } from '../inventory/shelf-stock.ts';
import { billableLinesOfOrders } from './bill/billable-lines.ts';
import { keptLines } from './kept-lines.ts';
import type { OrderLine, ServiceOrder } from './order-records.ts';

type ReadyOrder = Pick<ServiceOrder, 'id' | 'kind' | 'status' | 'ready_at' | 'picked_up_at'>;

/**
 * What an order needs goes on the vehicle while somebody works on it, and is there once that stands ready; the books take it
 * when its owner pays. What was ordered for it follows when it comes, and is put aside where the owner has paid by then.
 */
export function goodsOnVehicles(database: AppDatabase, locationId: string, since: string): TakenGoods[] {
  const orders = database.selectAll<ReadyOrder>(
    `SELECT id, kind, status, ready_at, iif(status IN ('IN_PROGRESS', 'READY'), NULL, picked_up_at) AS picked_up_at
     FROM service_orders
     WHERE (status IN ('IN_PROGRESS', 'READY') OR picked_up_at > ?1 OR (status = 'PICKED_UP' AND id IN (
         SELECT order_id FROM service_order_lines WHERE part_owed = 1 AND coalesce(part_arrived_at, '~') > ?1)))
       AND coalesce(location_id, ?2) = ?2 AND prepaid_sale_id IS NULL`,
    [since, locationId],
  );
  const lines = billableLinesOfOrders(database, orders);
  // For what was given back instead, the books are right again.
  const owed = keptLines(
    database,
    [...lines.values()].flatMap((ofOrder) => ofOrder.lines.filter(isOwed)),
  );
  const now = nowIso();
  /** What is known lies behind, also when a clock that was ahead has dated it. */
  const happened = (at: string | null) => (at && at > now ? '' : at);
  return orders.flatMap(({ id, status, ready_at, picked_up_at }) => {
    const isWorkedOn = status === 'IN_PROGRESS';
    const readyAt = happened(ready_at) ?? '';
    // Of what was fetched with earlier versions nobody may have said that it came.
    const isAwaited = (line: OrderLine) => line.special_order === 1 && (isOwed(line) || picked_up_at === null);
    const sold = (lines.get(id)?.lines ?? []).filter((line) => !isOwed(line) || owed.includes(line));
    const packages = componentCostLines(
      database,
      sold.flatMap(({ variant_id }) => variant_id ?? []),
    );
    return sold.flatMap((line) => {
      const hereSince = isAwaited(line) ? happened(line.part_arrived_at) : '';
      const parts = packages.get(String(line.variant_id)) ?? [{ variantId: String(line.variant_id), qtyMilli: 1000 }];
      return parts.map((part) => ({
        variantId: part.variantId,
        qtyMilli: scaleMilli(part.qtyMilli, line.qty_milli),
        takenAt: isWorkedOn || hereSince === null ? null : (hereSince > readyAt && hereSince) || readyAt,
        bookedAt: happened(picked_up_at),
        isInWork: isWorkedOn && hereSince !== null,
      }));
    });
  });
}

const isOwed = ({ part_owed }: OrderLine): boolean => part_owed === 1;
