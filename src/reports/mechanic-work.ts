import type { SqlPart } from '../core/access.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { compareText } from '../core/texts.ts';
import { isDeclinedSql } from '../service_orders/line-approvals.ts';
import { staffNames } from '../service_orders/staff-names.ts';

/** What somebody did on the vehicles that were fetched, and earned in the same time with whatever was sold. */
export interface WorkshopReportMechanic extends MechanicWork {
  name: string;
  commission: number;
}

export interface MechanicWork {
  /** The user's. */
  id: string;
  vehicles: number;
  serviceRevenue: number;
  /** Everybody who worked on a vehicle has its whole time. */
  totalMinutes: number;
  /** On how many of them the time is known. */
  timedOrders: number;
}

/** What each did on each order. Work that its customer declined was never done, and earns nobody anything. */
export function workOfMechanics(database: AppDatabase, { sql, params }: SqlPart): MechanicWork[] {
  const shares = database.selectAll<Pick<MechanicWork, 'id' | 'serviceRevenue'> & { orderRow: number }>(
    `SELECT o.rowid AS orderRow, l.staff_user_id AS id,
       total(round(l.unit_price * l.qty_milli / 1000.0))
         FILTER (WHERE (l.variant_id IS NULL OR l.variant_id IN (${services})) AND NOT ${isDeclinedSql}) AS serviceRevenue
     FROM service_orders o CROSS JOIN service_order_lines l ON l.order_id = o.id
     WHERE ${sql} AND +o.kind = 'WORKSHOP' AND l.staff_user_id IS NOT NULL GROUP BY o.rowid, l.staff_user_id`,
    params,
  );
  const steps = database.selectAll<WorkStep>(
    `SELECT o.rowid AS orderRow, e.status = 'READY' AS isReady, e.at
     FROM service_orders o CROSS JOIN service_order_events e ON e.order_id = o.id
     WHERE ${sql} AND +o.kind = 'WORKSHOP' AND e.status IN ('IN_PROGRESS', 'READY') ORDER BY e.at`,
    params,
  );
  const minutes = workingMinutes(steps);
  return shares.map(({ orderRow, id, serviceRevenue }) => ({
    id,
    vehicles: 1,
    serviceRevenue,
    totalMinutes: minutes.get(orderRow) ?? 0,
    timedOrders: minutes.has(orderRow) ? 1 : 0,
  }));
}

const services = "SELECT v.id FROM items i JOIN item_variants v ON v.item_id = i.id WHERE i.item_type = 'SERVICE'";

interface WorkStep {
  orderRow: number;
  isReady: boolean;
  at: string;
}

/** By order: from each beginning of the work until it is ready, also when it goes back to work. */
function workingMinutes(steps: readonly WorkStep[]): Map<number, number> {
  const minutes = new Map<number, number>();
  const begun = new Map<number, string>();
  for (const { orderRow, isReady, at } of steps) {
    const start = begun.get(orderRow);
    const isDone = isReady && start !== undefined;
    const worked = isDone ? Math.trunc((Date.parse(at) - Date.parse(start)) / 60_000) : 0;
    minutes.set(orderRow, (minutes.get(orderRow) ?? 0) + worked);
    if (isDone) begun.delete(orderRow);
    else if (!isReady && start === undefined) begun.set(orderRow, at);
  }
  return minutes;
}

/** Who brought the most comes first. Who only earned a commission, as with goods over the counter, stands there too. */
export function listMechanics(
  database: AppDatabase,
  work: ReadonlyMap<string, MechanicWork>,
  commissions: ReadonlyMap<string, { commissionTotal: number }>,
): WorkshopReportMechanic[] {
  const names = staffNames(database);
  const earners = Array.from(commissions, ([id, { commissionTotal }]) => ({ id, commissionTotal }))
    .filter(({ id, commissionTotal }) => commissionTotal > 0 && !work.has(id))
    .map(({ id }) => ({ id, vehicles: 0, serviceRevenue: 0, totalMinutes: 0, timedOrders: 0 }));
  return [...work.values(), ...earners]
    .map((done) => ({
      ...done,
      name: names.get(done.id) ?? '-',
      commission: commissions.get(done.id)?.commissionTotal ?? 0,
    }))
    .sort((a, b) => b.serviceRevenue - a.serviceRevenue || compareText(a.name, b.name));
}

/** "45 menit", "1 jam 15 menit", or "-" where no work was timed. */
export function averageTimeText({ totalMinutes, timedOrders }: WorkshopReportMechanic): string {
  if (timedOrders === 0) return '-';
  const minutes = Math.round(totalMinutes / timedOrders);
  return minutes < 60 ? `${minutes} menit` : `${Math.floor(minutes / 60)} jam ${minutes % 60} menit`;
}
