import type { SqlPart } from '../core/access.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { isDeclinedSql } from '../service_orders/line-approvals.ts';

/** What somebody did on the vehicles that were fetched. */
export interface WorkshopReportMechanic {
  /** The user's. */
  id: string;
  name: string;
  vehicles: number;
  serviceRevenue: number;
  /** Everybody who worked on a vehicle has its whole time. */
  totalMinutes: number;
  /** On how many of them the time is known. */
  timedOrders: number;
}

/** Work that its customer declined was never done, and earns nobody anything. */
const sharesOfOrders = `
  SELECT l.order_id AS orderId, l.staff_user_id AS id, coalesce(u.name, '-') AS name,
    total(round(l.unit_price * l.qty_milli / 1000.0))
      FILTER (WHERE coalesce(i.item_type, 'SERVICE') = 'SERVICE' AND NOT ${isDeclinedSql}) AS serviceRevenue
  FROM o CROSS JOIN service_order_lines l ON l.order_id = o.id LEFT JOIN users u ON u.id = l.staff_user_id
    LEFT JOIN item_variants v ON v.id = l.variant_id LEFT JOIN items i ON i.id = v.item_id
  WHERE o.kind = 'WORKSHOP' AND l.staff_user_id IS NOT NULL GROUP BY l.order_id, l.staff_user_id`;

/** What each did on each order. */
export function workOfMechanics(database: AppDatabase, { sql, params }: SqlPart): WorkshopReportMechanic[] {
  const shares = database.selectAll<
    Pick<WorkshopReportMechanic, 'id' | 'name' | 'serviceRevenue'> & { orderId: string }
  >(`${sql} ${sharesOfOrders}`, params);
  const steps = database.selectAll<WorkStep>(
    `${sql} SELECT o.id AS orderId, e.status, e.at FROM o CROSS JOIN service_order_events e ON e.order_id = o.id
     WHERE e.status IN ('IN_PROGRESS', 'READY') ORDER BY e.at`,
    params,
  );
  const minutes = workingMinutes(steps);
  return shares.map(({ orderId, ...share }) => ({
    ...share,
    vehicles: 1,
    totalMinutes: minutes.get(orderId) ?? 0,
    timedOrders: minutes.has(orderId) ? 1 : 0,
  }));
}

interface WorkStep {
  orderId: string;
  status: string;
  at: string;
}

/** By order: from each beginning of the work until it is ready, also when it goes back to work. */
function workingMinutes(steps: readonly WorkStep[]): Map<string, number> {
  const minutes = new Map<string, number>();
  const begun = new Map<string, string>();
  for (const { orderId, status, at } of steps) {
    const start = begun.get(orderId);
    const isDone = status === 'READY' && start !== undefined;
    const worked = isDone ? Math.trunc((Date.parse(at) - Date.parse(start)) / 60_000) : 0;
    minutes.set(orderId, (minutes.get(orderId) ?? 0) + worked);
    if (isDone) begun.delete(orderId);
    else if (status === 'IN_PROGRESS' && start === undefined) begun.set(orderId, at);
  }
  return minutes;
}

/** "45 menit", "1 jam 15 menit", or "-" where no work was timed. */
export function averageTimeText({ totalMinutes, timedOrders }: WorkshopReportMechanic): string {
  if (timedOrders === 0) return '-';
  const minutes = Math.round(totalMinutes / timedOrders);
  return minutes < 60 ? `${minutes} menit` : `${Math.floor(minutes / 60)} jam ${minutes % 60} menit`;
}
