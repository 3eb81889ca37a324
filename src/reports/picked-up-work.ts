import { locationFilterSql } from '../core/access.ts';
import { isVehicleType, vehicleTypeLabels } from '../core/config/vehicle-types.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { allOf, type SqlPart } from '../core/database/sql-part.ts';
import type { PeriodTimes } from '../core/periods.ts';
import { compareText } from '../core/texts.ts';
import { isLabourSql } from '../service_orders/catch-all-variants.ts';
import { workshopKindsSql } from '../service_orders/order-kinds.ts';

/** The condition for orders "o" whose vehicles were fetched in a period. */
export const ordersPickedUpIn = (times: PeriodTimes, outletId: string | null): SqlPart =>
  allOf(
    { sql: 'o.picked_up_at >= ? AND o.picked_up_at <= ?', params: [...times] },
    { sql: `+o.kind IN ${workshopKindsSql} AND +o.status = 'PICKED_UP'`, params: [] },
    locationFilterSql('+o.location_id', outletId),
  );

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

export interface SoldOnOrder extends SoldWork {
  orderRow: number;
  /** Who did the work, or fitted the part. */
  staffUserId: string | null;
}

/**
 * What customers have kept, line by line. Work is known by its service, and parts that were written down by hand by their
 * names.
 */
export const soldOnOrders = (database: AppDatabase, { sql, params }: SqlPart): SoldOnOrder[] =>
  database.selectAll(
    `SELECT o.rowid AS orderRow, l.staff_user_id AS staffUserId, coalesce(i.id, l.variant_id || '|' || coalesce(l.note, '')) AS id,
       coalesce(i.name, l.note, l.name_snapshot) AS label, i.id IS NOT NULL AS isLabour, 1 AS count,
       ${leftMilli} AS qtyMilli, round(1.0 * ${leftMilli} * (l.total - l.tax) / l.qty_milli) AS revenue,
       round(${leftMilli} * l.cost_snapshot / 1000.0) AS cost
     FROM service_orders o CROSS JOIN sales s ON s.id IN (o.sale_id, o.prepaid_sale_id) AND s.status = 'COMPLETED'
       CROSS JOIN sale_items l ON l.sale_id = s.id AND ${leftMilli} > 0
       LEFT JOIN item_variants v ON v.id = iif(${isLabourSql}, l.variant_id, NULL) LEFT JOIN items i ON i.id = v.item_id
     WHERE ${sql}`,
    params,
  );

const leftMilli = '(l.qty_milli - l.refunded_qty_milli)';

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
    `SELECT o.rowid AS orderRow, o.details_json ->> 'vehicleType' AS type, o.details_json ->> 'brand' AS brand
     FROM service_orders o WHERE ${sql} AND +o.kind = 'WORKSHOP' ORDER BY o.picked_up_at, o.id`,
    params,
  );

/** "Honda" and "honda" are one brand, written as it was first. */
export const brandLabel = ({ brand }: FetchedVehicle): string => brand?.trim() || 'Tanpa merek';

export const typeLabel = ({ type }: FetchedVehicle): string =>
  vehicleTypeLabels[type && isVehicleType(type) ? type : 'OTHER'];

/** Each vehicle as a group of its own, with what was sold on its order: to be added up. */
export const groupedBy = (
  labelOf: (vehicle: FetchedVehicle) => string,
  vehicles: readonly FetchedVehicle[],
  revenueOf: ReadonlyMap<number, number>,
): VehicleGroup[] =>
  vehicles.map((vehicle) => {
    const label = labelOf(vehicle);
    return { id: label.toLowerCase(), label, revenue: revenueOf.get(vehicle.orderRow) ?? 0, count: 1 };
  });

/** Adds rows to the sums of those before them. The first row of an id becomes its sum: a copy of each takes long. */
export function addUp<Figure extends string, Row extends { id: string } & Record<Figure, number>>(
  sums: Map<string, Row>,
  rows: readonly Row[],
  figures: readonly Figure[],
): void {
  for (const row of rows) {
    const sum: Record<Figure, number> | undefined = sums.get(row.id);
    if (sum) for (const figure of figures) sum[figure] += row[figure];
    else sums.set(row.id, row);
  }
}

export const mostOf = <Name extends string, Row extends { label: string } & Record<Name, number>>(
  figure: Name,
  sums: ReadonlyMap<string, Row>,
): Row[] => [...sums.values()].sort((a, b) => b[figure] - a[figure] || compareText(a.label, b.label));
