import type { AppDatabase } from '../core/database/database.ts';
import type { PeriodTimes } from '../core/periods.ts';
import { sumOf } from '../core/sum-of.ts';
import { compareText } from '../core/texts.ts';
import { claimedMilliSql } from '../service_orders/claimed-goods.ts';
import { mechanicOfLineSql } from '../service_orders/take-on-work.ts';

/** Work that was done once more for nothing. */
export interface WarrantyReport {
  claimedOrders: number;
  totalValue: number;
  /** By who had done it the first time; the dearest first. */
  perStaff: WarrantyStaffRow[];
}

interface WarrantyStaffRow {
  staffUserId: string | null;
  name: string;
  count: number;
  value: number;
}

/** Of the claims that came in, at all outlets. */
export function warrantyOrderReport(database: AppDatabase, times: PeriodTimes): WarrantyReport {
  const claims = `FROM service_orders o, json_each(o.details_json, '$.claimLineIds') claimed
    WHERE o.kind = 'WARRANTY' AND o.status <> 'CANCELLED' AND +o.received_at >= ? AND +o.received_at <= ?`;
  const { claimedOrders } = database.selectOne(`SELECT count(DISTINCT o.id) AS claimedOrders ${claims}`, [
    ...times,
  ]) as { claimedOrders: number };
  const perStaff = database
    .selectAll<WarrantyStaffRow>(
      `SELECT u.id AS staffUserId, coalesce(u.name, 'Belum ditentukan') AS name, count(*) AS count,
         sum(round(l.unit_price * ${claimedMilliSql} / 1000.0)) AS value
       FROM (SELECT claimed.value AS line_id, o.id ${claims}) c JOIN service_order_lines l ON l.id = line_id
         JOIN service_orders o ON o.id = l.order_id LEFT JOIN users u ON u.id = ${mechanicOfLineSql}
       GROUP BY u.id`,
      [...times],
    )
    .sort((a, b) => b.value - a.value || compareText(a.name.toLowerCase(), b.name.toLowerCase()));
  return { claimedOrders, totalValue: sumOf(perStaff.map(({ value }) => value)), perStaff };
}
