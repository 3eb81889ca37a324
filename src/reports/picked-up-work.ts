import { allOf, locationFilterSql, type SqlPart } from '../core/access.ts';
import { isVehicleType, vehicleTypeLabels } from '../core/config/vehicle-types.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { compareText } from '../core/texts.ts';
import type { PeriodTimes } from '../sales/sales-summary.ts';
import { unnamedWorkSku } from '../service_orders/catch-all-variants.ts';

/** Begins a query on the orders "o" whose vehicles were fetched in a period. */
export function withPickedUpOrders(times: PeriodTimes, outletId: string | null): SqlPart {
  const { sql, params } = allOf(
    { sql: 'picked_up_at >= ? AND picked_up_at <= ?', params: [...times] },
    { sql: "+kind IN ('WORKSHOP', 'WARRANTY') AND +status = 'PICKED_UP'", params: [] },
    locationFilterSql('+location_id', outletId),
  );
  const columns = 'rowid AS row, id, kind, picked_up_at, sale_id, prepaid_sale_id, details_json';
  return { sql: `WITH o AS MATERIALIZED (SELECT ${columns} FROM service_orders WHERE ${sql})`, params };
}

/** Some goods or some work that was sold with an order, or all of it that was sold in a period. */
export interface SoldWork {
  id: string;
  label: string;
  isLabour: boolean;
  qtyMilli: number;
  /** Without tax. */
  revenue: number;
  cost: number;
  count: number;
}

/**
 * What customers have kept, line by line. Work is known by its service, and parts that were written down by hand by their
 * names.
 */
export const soldOnOrders = (database: AppDatabase, { sql, params }: SqlPart): (SoldWork & { orderRow: number })[] =>
  database.selectAll(
    `${sql}, kept AS (
       SELECT o.row AS order_row, l.*, l.item_type = 'SERVICE' OR l.sku IS '${unnamedWorkSku}' AS is_labour,
         l.qty_milli - l.refunded_qty_milli AS left_milli
       FROM o JOIN sales s ON s.id IN (o.sale_id, o.prepaid_sale_id) AND s.status = 'COMPLETED'
         JOIN sale_items l ON l.sale_id = s.id AND l.qty_milli > l.refunded_qty_milli)
     SELECT order_row AS orderRow, coalesce(i.id, variant_id || '|' || coalesce(note, '')) AS id,
       coalesce(i.name, note, name_snapshot) AS label, is_labour AS isLabour, left_milli AS qtyMilli, 1 AS count,
       round(1.0 * left_milli * (total - tax) / qty_milli) AS revenue, round(left_milli * cost_snapshot / 1000.0) AS cost
     FROM kept LEFT JOIN item_variants v ON is_labour AND v.id = variant_id LEFT JOIN items i ON i.id = v.item_id`,
    params,
  );

/** A vehicle that was fetched, or all of a kind. */
export interface VehicleGroup {
  id: string;
  label: string;
  revenue: number;
  count: number;
}

interface FetchedVehicle {
  orderRow: number;
  type: string | null;
  brand: string | null;
}

/** In the order in which they left. Those that had come back under warranty aren't counted again. */
export const fetchedVehicles = (database: AppDatabase, { sql, params }: SqlPart): FetchedVehicle[] =>
  database.selectAll(
    `${sql} SELECT row AS orderRow, details_json ->> 'vehicleType' AS type, details_json ->> 'brand' AS brand
     FROM o WHERE kind = 'WORKSHOP' ORDER BY picked_up_at, id`,
    params,
  );

/** "Honda" and "honda" are one brand, written as it was first. */
export const brandLabel = ({ brand }: FetchedVehicle): string => brand?.trim() || 'Tanpa merek';

export const typeLabel = ({ type }: FetchedVehicle): string =>
  vehicleTypeLabels[type && isVehicleType(type) ? type : 'OTHER'];

/** The most frequent first, with what was sold on their orders. */
export function vehicleGroups(
  vehicles: readonly FetchedVehicle[],
  revenueOf: ReadonlyMap<number, number>,
  labelOf: (vehicle: FetchedVehicle) => string,
): VehicleGroup[] {
  const labelled = vehicles.map((vehicle) => {
    const label = labelOf(vehicle);
    return { id: label.toLowerCase(), label, revenue: revenueOf.get(vehicle.orderRow) ?? 0, count: 1 };
  });
  return mostOf('count', addUp(labelled, ['count', 'revenue']));
}

/** Makes one row of all that have the same id: the first one, with the figures of all. */
export function addUp<Figure extends string, Row extends { id: string } & Record<Figure, number>>(
  rows: readonly Row[],
  figures: readonly Figure[],
): Row[] {
  const sums = new Map<string, Row>();
  for (const row of rows) {
    const sum: Record<Figure, number> | undefined = sums.get(row.id);
    if (sum) for (const figure of figures) sum[figure] += row[figure];
    else sums.set(row.id, { ...row });
  }
  return [...sums.values()];
}

export const mostOf = <Name extends string, Row extends { label: string } & Record<Name, number>>(
  figure: Name,
  rows: readonly Row[],
): Row[] => rows.toSorted((a, b) => b[figure] - a[figure] || compareText(a.label, b.label));
