import type { AppDatabase } from '../core/database/database.ts';
import { isClosed } from '../core/order-statuses.ts';
import { compareText } from '../core/texts.ts';
import { billableServiceOrderLines } from '../service_orders/bill/billable-lines.ts';
import { approvalsOfOrders, latestApprovalsByLine } from '../service_orders/line-approvals.ts';
import { linesOfOrders, type OrderLine, ordersOfVehicle, type ServiceOrder } from '../service_orders/order-records.ts';
import type { Vehicle } from '../service_orders/vehicles/vehicle-records.ts';
import { workshopDetails } from '../service_orders/workshop-details.ts';

/** What the front desk should know before it talks to the customer. */
export interface VehicleWorkshopHistory {
  /** The vehicle has come already, or somebody has forgotten to close its order. */
  openOrders: Pick<ServiceOrder, 'id' | 'number' | 'status'>[];
  /** The last that is over. */
  lastVisit: { number: string; at: string; services: string } | null;
  lastKm: number | null;
  nextService: { date: string | null; km: number | null };
  advice: string | null;
  /** What the customer didn't want, the last few and the newest first. */
  declined: DeclinedWork[];
  washCount: number;
}

interface DeclinedWork {
  lineId: string;
  description: string;
  at: string;
}

export function vehicleWorkshopHistory(database: AppDatabase, vehicle: Vehicle): VehicleWorkshopHistory {
  const all = ordersOfVehicle(database, vehicle.id);
  const orders = all.filter(({ kind }) => kind === 'WORKSHOP');
  const last = orders.find(({ status }) => status === 'PICKED_UP');
  const services = last && billableServiceOrderLines(database, last).lines.map(({ description }) => description);
  return {
    openOrders: all.filter(({ status }) => !isClosed(status)).map(({ id, number, status }) => ({ id, number, status })),
    lastVisit: last && services ? { number: last.number, at: last.received_at, services: services.join(', ') } : null,
    lastKm: vehicle.odometer ?? (last ? workshopDetails(last).odometer : null),
    nextService: { date: vehicle.next_service_date, km: vehicle.next_service_km },
    advice: vehicle.service_advice,
    declined: declinedWork(database, orders.slice(0, 20)),
    washCount: all.filter(({ kind, status }) => kind === 'CARWASH' && status !== 'CANCELLED').length,
  };
}

/**
 * Cancelled orders count too: what was worn then still is. What was done at the same visit or a later one isn't offered
 * again. The newest order comes first.
 */
function declinedWork(database: AppDatabase, orders: readonly ServiceOrder[]): DeclinedWork[] {
  const ids = orders.map(({ id }) => id);
  const linesOf = linesOfOrders(database, ids);
  const latest = latestApprovalsByLine(approvalsOfOrders(database, ids));
  const isDeclined = ({ id }: OrderLine) => latest.get(id)?.decision === 'DECLINED';
  const done: OrderLine[] = [];
  const open: OrderLine[] = [];
  for (const { id, status } of orders) {
    const lines = linesOf.get(id) ?? [];
    if (status === 'READY' || status === 'PICKED_UP') done.push(...lines.filter((line) => !isDeclined(line)));
    open.push(...lines.filter((line) => isDeclined(line) && !done.some((other) => isSameWork(other, line))));
  }
  return open
    .map(({ id, description }) => ({ lineId: id, description, at: latest.get(id)?.at ?? '' }))
    .sort((a, b) => compareText(b.at, a.at))
    .slice(0, 10);
}

const isSameWork = (one: OrderLine, other: OrderLine): boolean =>
  one.description === other.description || (one.variant_id !== null && one.variant_id === other.variant_id);
