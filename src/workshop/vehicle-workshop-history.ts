import type { AppDatabase } from '../core/database/database.ts';
import { compareText } from '../core/texts.ts';
import { billableServiceOrderLines } from '../service_orders/billable-lines.ts';
import { approvalsOfOrders, latestApprovalsByLine } from '../service_orders/line-approvals.ts';
import { workshopDetails } from '../service_orders/order-details.ts';
import { linesOfOrders, ordersOfVehicle } from '../service_orders/order-records.ts';
import type { Vehicle } from '../service_orders/vehicles/vehicle-records.ts';

/** What the front desk should know before it talks to the customer. */
export interface VehicleWorkshopHistory {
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
  const last = orders.find(({ status }) => status !== 'CANCELLED');
  const services = last && billableServiceOrderLines(database, last).lines.map(({ description }) => description);
  return {
    lastVisit: last && services ? { number: last.number, at: last.received_at, services: services.join(', ') } : null,
    lastKm: vehicle.odometer ?? (last ? workshopDetails(last).odometer : null),
    nextService: { date: vehicle.next_service_date, km: vehicle.next_service_km },
    advice: vehicle.service_advice,
    declined: declinedWork(
      database,
      orders.slice(0, 20).map(({ id }) => id),
    ),
    washCount: all.filter(({ kind, status }) => kind === 'CARWASH' && status !== 'CANCELLED').length,
  };
}

/** Cancelled orders count too: what was worn then still is. */
function declinedWork(database: AppDatabase, orderIds: readonly string[]): DeclinedWork[] {
  const latest = latestApprovalsByLine(approvalsOfOrders(database, orderIds));
  return [...linesOfOrders(database, orderIds).values()]
    .flat()
    .flatMap(({ id, description }) => {
      const decided = latest.get(id);
      return decided?.decision === 'DECLINED' ? [{ lineId: id, description, at: decided.at }] : [];
    })
    .sort((a, b) => compareText(b.at, a.at))
    .slice(0, 10);
}
