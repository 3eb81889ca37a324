import type { AppDatabase, SqlValue } from '../core/database/database.ts';
import { formatQtyMilliText } from '../core/formats.ts';
import { groupBy } from '../core/group-by.ts';
import { currentLocationId } from '../core/location.ts';
import { openStatuses, statusesSql } from '../core/order-statuses.ts';
import { sumOf } from '../core/sum-of.ts';
import { isDeclinedSql } from './line-approvals.ts';
import type { OrderLine, ServiceOrder } from './order-records.ts';

/** A part that an order needs, and what there is of it. Nothing is reserved: whoever comes first takes it. */
export interface StockAllocation {
  name: string;
  usedMilli: number;
  onHandMilli: number;
  /** What other open orders need of the same. */
  allocatedMilli: number;
}

export function stockAllocationForOrder(
  database: AppDatabase,
  { id, location_id }: Pick<ServiceOrder, 'id' | 'location_id'>,
): StockAllocation[] {
  // What came for this order is here. Where somebody only said so, it may not be in the books yet.
  const inBooks = 'o.id = ? AND (l.part_arrived_at IS NULL OR l.part_receipt_id IS NOT NULL)';
  const parts = groupBy(stockedLines(database, inBooks, [id]), ({ variant_id }) => variant_id);
  for (const [variantId, lines] of parts) {
    if (lines.every(({ part_arrived_at }) => part_arrived_at !== null)) parts.delete(variantId);
  }
  if (parts.size === 0) return [];
  const outlet = location_id ?? currentLocationId(database);
  const variants = JSON.stringify([...parts.keys()]);
  const others = stockedLines(
    database,
    `o.status IN ${statusesSql(openStatuses)} AND l.variant_id IN (SELECT value FROM json_each(?))
     AND coalesce(o.location_id, ?) = ? AND o.id <> ?`,
    [variants, outlet, outlet, id],
  );
  const levels = database.selectAll<{ variant_id: string; onHandMilli: number }>(
    `SELECT variant_id, on_hand_milli AS onHandMilli FROM stock_levels
     WHERE variant_id IN (SELECT value FROM json_each(?)) AND location_id = ?`,
    [variants, outlet],
  );
  return [...parts].map(([variantId, lines]) => ({
    name: lines[0]?.description ?? '',
    usedMilli: quantityOf(lines),
    onHandMilli: levels.find(({ variant_id }) => variant_id === variantId)?.onHandMilli ?? 0,
    allocatedMilli: quantityOf(others.filter(({ variant_id }) => variant_id === variantId)),
  }));
}

type StockedLine = Pick<OrderLine, 'variant_id' | 'qty_milli' | 'description' | 'part_arrived_at'>;

/** Lines whose goods lie in the stock. What a workshop's customer has declined stays there. */
const stockedLines = (database: AppDatabase, where: string, params: readonly SqlValue[]): StockedLine[] =>
  database.selectAll(
    `SELECT l.variant_id, l.qty_milli, l.description, l.part_arrived_at
     FROM service_orders o JOIN service_order_lines l ON l.order_id = o.id
       JOIN item_variants v ON v.id = l.variant_id JOIN items i ON i.id = v.item_id
     WHERE ${where} AND i.item_type = 'STOCKED_GOOD' AND NOT (o.kind = 'WORKSHOP' AND ${isDeclinedSql})
     ORDER BY l.created_at, l.id`,
    params,
  );

const quantityOf = (lines: readonly StockedLine[]): number => sumOf(lines.map(({ qty_milli }) => qty_milli));

/** One sentence for each part of which there is too little. */
export const stockWarningTexts = (allocations: readonly StockAllocation[]): string[] =>
  allocations.flatMap(({ name, usedMilli, onHandMilli, allocatedMilli }) => {
    const free = onHandMilli - allocatedMilli;
    if (free >= usedMilli) return [];
    const [used, available, stock, elsewhere] = [usedMilli, Math.max(0, free), onHandMilli, allocatedMilli].map(
      formatQtyMilliText,
    );
    const allocated = allocatedMilli === 0 ? '' : `, ${elsewhere} sudah dialokasikan ke order lain`;
    return [`${name}: dipakai ${used}, tersedia ${available} (stok ${stock}${allocated})`];
  });
