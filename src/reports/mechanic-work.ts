import type { AppDatabase } from '../core/database/database.ts';
import type { SqlPart } from '../core/database/sql-part.ts';
import { compareText } from '../core/texts.ts';
import { mechanicOfLineSql } from '../service_orders/take-on-work.ts';
import { staffNames } from '../staff/staff-names.ts';
import type { SoldOnOrder } from './picked-up-work.ts';

/** What somebody did on the vehicles that were fetched, and earned in the same time with whatever was sold. */
export interface WorkshopReportMechanic extends MechanicWork {
  name: string;
  commission: number;
}

export interface MechanicWork {
  /** The user's. */
  id: string;
  vehicles: number;
  /** Their part of what the workshop's labour brought. */
  serviceRevenue: number;
  /** Everybody who worked on a vehicle has its whole time. */
  totalMinutes: number;
  /** On how many of them the time is known. */
  timedOrders: number;
}

/** What each did on each order, and what was sold of it. */
export function workOfMechanics(
  database: AppDatabase,
  { sql, params }: SqlPart,
  sold: readonly SoldOnOrder[],
): MechanicWork[] {
  const shares = database.selectAll<{ id: string; orderRow: number }>(
    `SELECT DISTINCT o.rowid AS orderRow, ${mechanicOfLineSql} AS id
     FROM service_orders o CROSS JOIN service_order_lines l ON l.order_id = o.id
     WHERE ${sql} AND +o.kind = 'WORKSHOP' AND ${mechanicOfLineSql} IS NOT NULL`,
    params,
  );
  const steps = database.selectAll<WorkStep>(
    `SELECT o.rowid AS orderRow, e.status = 'READY' AS isReady, e.at
     FROM service_orders o CROSS JOIN service_order_events e ON e.order_id = o.id
     WHERE ${sql} AND +o.kind = 'WORKSHOP' AND e.status IN ('IN_PROGRESS', 'READY') ORDER BY e.at`,
    params,
  );
  const minutes = workingMinutes(steps);
  return [
    ...shares.map(({ orderRow, id }) => ({
      ...nothingDone(id),
      vehicles: 1,
      totalMinutes: minutes.get(orderRow) ?? 0,
      timedOrders: minutes.has(orderRow) ? 1 : 0,
    })),
    ...sold.flatMap(({ staffUserId, isLabour, revenue }) =>
      staffUserId !== null && isLabour ? [{ ...nothingDone(staffUserId), serviceRevenue: revenue }] : [],
    ),
  ];
}

const nothingDone = (id: string): MechanicWork => ({
  id,
  vehicles: 0,
  serviceRevenue: 0,
  totalMinutes: 0,
  timedOrders: 0,
});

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
    .map(({ id }) => nothingDone(id));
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
