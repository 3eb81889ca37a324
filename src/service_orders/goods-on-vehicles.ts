import { scaleMilli } from '../catalog/quantities.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { nowIso } from '../core/time.ts';
import { componentCostLines } from '../inventory/ledger.ts';
import type { TakenGoods } from '../inventory/shelf-stock.ts';
import { billableLinesOfOrders } from './billable-lines.ts';
import type { ServiceOrder } from './order-records.ts';

type ReadyOrder = Pick<ServiceOrder, 'id' | 'kind' | 'ready_at' | 'picked_up_at'>;

/** What an order needs is on the vehicle once that stands ready; the books take it when its owner pays. */
export function goodsOnVehicles(database: AppDatabase, locationId: string, since: string): TakenGoods[] {
  const orders = database.selectAll<ReadyOrder>(
    `SELECT id, kind, ready_at, iif(status = 'READY', NULL, picked_up_at) AS picked_up_at FROM service_orders
     WHERE (status = 'READY' OR picked_up_at > ?1) AND coalesce(location_id, ?2) = ?2 AND prepaid_sale_id IS NULL`,
    [since, locationId],
  );
  const lines = billableLinesOfOrders(database, orders);
  const now = nowIso();
  /** What is known lies behind, also when a clock that was ahead has dated it. */
  const happened = (at: string | null) => (at && at > now ? '' : at);
  return orders.flatMap(({ id, ready_at, picked_up_at }) => {
    const sold = lines.get(id)?.lines ?? [];
    const packages = componentCostLines(
      database,
      sold.flatMap(({ variant_id }) => variant_id ?? []),
    );
    return sold.flatMap(({ variant_id, qty_milli }) =>
      (packages.get(String(variant_id)) ?? [{ variantId: String(variant_id), qtyMilli: 1000 }]).map((part) => ({
        variantId: part.variantId,
        qtyMilli: scaleMilli(part.qtyMilli, qty_milli),
        takenAt: happened(ready_at) ?? '',
        bookedAt: happened(picked_up_at),
      })),
    );
  });
}
