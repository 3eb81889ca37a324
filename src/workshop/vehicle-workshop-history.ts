import type { AppDatabase } from '../core/database/database.ts';
import { localDateOf } from '../core/dates.ts';
import { groupBy } from '../core/group-by.ts';
import { isClosed } from '../core/order-statuses.ts';
import { compareText } from '../core/texts.ts';
import { nowIso } from '../core/time.ts';
import { billableLinesOfOrders, billableServiceOrderLines } from '../service_orders/bill/billable-lines.ts';
import { allAnswers, latestApprovalsByLine } from '../service_orders/line-approvals.ts';
import { isWorkshopKind } from '../service_orders/order-kinds.ts';
import { linesOfOrders, type OrderLine, ordersOfVehicle, type ServiceOrder } from '../service_orders/order-records.ts';
import { serviceDueText } from '../service_orders/service-due-text.ts';
import type { Vehicle } from '../service_orders/vehicles/vehicle-records.ts';
import { workshopDetails } from '../service_orders/workshop-details.ts';
import { claimBlocker } from './warranty/claimable-lines.ts';

/** What the front desk should know before it talks to the customer. */
export interface VehicleWorkshopHistory {
  /** The vehicle has come already, or somebody has forgotten to close its order. */
  openOrders: Pick<ServiceOrder, 'id' | 'number' | 'status'>[];
  /** The last that is over. */
  lastVisit: { number: string; at: string; services: string } | null;
  lastKm: number | null;
  nextService: { date: string | null; km: number | null };
  advice: string | null;
  /** What is still under warranty, from the last visit back. */
  warranties: RunningWarranty[];
  /** What the customer didn't want, the last few and the newest first. */
  declined: DeclinedWork[];
  washCount: number;
}

interface RunningWarranty {
  orderId: string;
  /** What was done on that order and is good for as long. */
  work: string;
  until: string;
}

interface DeclinedWork {
  lineId: string;
  description: string;
  at: string;
  /** Why the customer doesn't want what they had agreed to. */
  reason: string | null;
}

export function vehicleWorkshopHistory(database: AppDatabase, vehicle: Vehicle): VehicleWorkshopHistory {
  const all = ordersOfVehicle(database, vehicle.id);
  const orders = all.filter(({ kind }) => kind === 'WORKSHOP');
  const last = orders.find(({ status }) => status === 'PICKED_UP');
  const lastKm = vehicle.odometer ?? (last ? workshopDetails(last).odometer : null);
  const services = last && billableServiceOrderLines(database, last).lines.map(({ description }) => description);
  return {
    openOrders: all.filter(({ status }) => !isClosed(status)).map(({ id, number, status }) => ({ id, number, status })),
    lastVisit: last && services ? { number: last.number, at: last.received_at, services: services.join(', ') } : null,
    lastKm,
    nextService: { date: vehicle.next_service_date, km: vehicle.next_service_km },
    advice: vehicle.service_advice,
    warranties: runningWarranties(database, all, lastKm),
    declined: declinedWork(database, orders.slice(0, 20)),
    washCount: all.filter(({ kind, status }) => kind === 'CARWASH' && status !== 'CANCELLED').length,
  };
}

function runningWarranties(
  database: AppDatabase,
  orders: readonly ServiceOrder[],
  km: number | null,
): RunningWarranty[] {
  // A vehicle may have been here a hundred times, and this is read with each key of its plate.
  const dated = database.selectAll<{ id: string }>(
    `SELECT DISTINCT order_id AS id FROM service_order_lines WHERE order_id IN (SELECT value FROM json_each(?))
       AND (warranty_until_date >= ? OR (warranty_until_date IS NULL AND warranty_until_km IS NOT NULL))`,
    [JSON.stringify(orders.map(({ id }) => id)), localDateOf(nowIso())],
  );
  const mayRun = new Set(dated.map(({ id }) => id));
  const fetched = orders.filter(
    ({ id, kind, status }) => mayRun.has(id) && isWorkshopKind(kind) && status === 'PICKED_UP',
  );
  const billed = [...billableLinesOfOrders(database, fetched).values()].flatMap(({ lines }) => lines);
  const blockReasonOf = claimBlocker(database, billed, km);
  const untilOf = (line: OrderLine) => serviceDueText(line.warranty_until_date, line.warranty_until_km);
  const running = groupBy(
    billed.filter((line) => blockReasonOf(line) === null),
    (line) => `${line.order_id} ${untilOf(line)}`,
  );
  return [...running.values()].map((lines) => {
    const [first] = lines as [OrderLine];
    const work = [...new Set(lines.map(({ description }) => description))];
    return { orderId: first.order_id, work: work.join(', '), until: untilOf(first) };
  });
}

/**
 * Cancelled orders count too: what was worn then still is. What was done at the same visit or a later one isn't offered
 * again. The newest order comes first.
 */
function declinedWork(database: AppDatabase, orders: readonly ServiceOrder[]): DeclinedWork[] {
  const ids = orders.map(({ id }) => id);
  const linesOf = linesOfOrders(database, ids);
  const latest = latestApprovalsByLine(allAnswers(database, ids));
  const isDeclined = ({ id }: OrderLine) => latest.get(id)?.decision === 'DECLINED';
  const done: OrderLine[] = [];
  const open: OrderLine[] = [];
  for (const { id, status } of orders) {
    const lines = linesOf.get(id) ?? [];
    if (status === 'READY' || status === 'PICKED_UP') done.push(...lines.filter((line) => !isDeclined(line)));
    open.push(...lines.filter((line) => isDeclined(line) && !done.some((other) => isSameWork(other, line))));
  }
  return open
    .map(({ id, description }) => {
      const { at = '', reason = null } = latest.get(id) ?? {};
      return { lineId: id, description, at, reason };
    })
    .sort((a, b) => compareText(b.at, a.at))
    .slice(0, 10);
}

const isSameWork = (one: OrderLine, other: OrderLine): boolean =>
  one.description === other.description || (one.variant_id !== null && one.variant_id === other.variant_id);
