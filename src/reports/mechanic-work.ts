import type { SqlPart } from '../core/access.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { compareText } from '../core/texts.ts';
import { isDeclinedSql } from '../service_orders/line-approvals.ts';
import { staffNames } from '../service_orders/staff-names.ts';
import { addUp } from './picked-up-work.ts';

/** What somebody did on the vehicles that were fetched, and earned in the same time with whatever was sold. */
export interface WorkshopReportMechanic extends MechanicWork {
  name: string;
  commission: number;
}

interface MechanicWork {
  /** The user's. */
  id: string;
  vehicles: number;
  serviceRevenue: number;
  /** Everybody who worked on a vehicle has its whole time. */
  totalMinutes: number;
  /** On how many of them the time is known. */
  timedOrders: number;
}

/** Work that its customer declined was never done, and earns nobody anything. */
const sharesOfOrders = `
  SELECT o.row AS orderRow, l.staff_user_id AS id,
    total(round(l.unit_price * l.qty_milli / 1000.0))
      FILTER (WHERE coalesce(i.item_type, 'SERVICE') = 'SERVICE' AND NOT ${isDeclinedSql}) AS serviceRevenue
  FROM o CROSS JOIN service_order_lines l ON l.order_id = o.id
    LEFT JOIN item_variants v ON v.id = l.variant_id LEFT JOIN items i ON i.id = v.item_id
  WHERE o.kind = 'WORKSHOP' AND l.staff_user_id IS NOT NULL GROUP BY o.row, l.staff_user_id`;

/** What each did on each order. */
export function workOfMechanics(database: AppDatabase, { sql, params }: SqlPart): MechanicWork[] {
  const shares = database.selectAll<Pick<MechanicWork, 'id' | 'serviceRevenue'> & { orderRow: number }>(
    `${sql} ${sharesOfOrders}`,
    params,
  );
  const steps = database.selectAll<WorkStep>(
    `${sql} SELECT o.row AS orderRow, e.status, e.at FROM o CROSS JOIN service_order_events e ON e.order_id = o.id
     WHERE e.status IN ('IN_PROGRESS', 'READY') ORDER BY e.at`,
    params,
  );
  const minutes = workingMinutes(steps);
  return shares.map(({ orderRow, ...share }) => ({
    ...share,
    vehicles: 1,
    totalMinutes: minutes.get(orderRow) ?? 0,
    timedOrders: minutes.has(orderRow) ? 1 : 0,
  }));
}

interface WorkStep {
  orderRow: number;
  status: string;
  at: string;
}

/** By order: from each beginning of the work until it is ready, also when it goes back to work. */
function workingMinutes(steps: readonly WorkStep[]): Map<number, number> {
  const minutes = new Map<number, number>();
  const begun = new Map<number, string>();
  for (const { orderRow, status, at } of steps) {
    const start = begun.get(orderRow);
    const isDone = status === 'READY' && start !== undefined;
    const worked = isDone ? Math.trunc((Date.parse(at) - Date.parse(start)) / 60_000) : 0;
    minutes.set(orderRow, (minutes.get(orderRow) ?? 0) + worked);
    if (isDone) begun.delete(orderRow);
    else if (status === 'IN_PROGRESS' && start === undefined) begun.set(orderRow, at);
  }
  return minutes;
}

const workFigures = ['vehicles', 'serviceRevenue', 'totalMinutes', 'timedOrders'] as const;

/** Who brought the most comes first. Who only earned a commission, as with goods over the counter, stands there too. */
export function listMechanics(
  database: AppDatabase,
  work: readonly MechanicWork[],
  commissions: ReadonlyMap<string, { commissionTotal: number }>,
): WorkshopReportMechanic[] {
  const names = staffNames(database);
  const earners = Array.from(commissions, ([id, { commissionTotal }]) => ({ id, commissionTotal }))
    .filter(({ commissionTotal }) => commissionTotal > 0)
    .map(({ id }) => ({ id, vehicles: 0, serviceRevenue: 0, totalMinutes: 0, timedOrders: 0 }));
  return addUp([...work, ...earners], workFigures)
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
