import type { AppDatabase } from '../core/database/database.ts';
import { invalidError } from '../core/errors.ts';
import { groupBy } from '../core/group-by.ts';
import { isClosed } from '../core/order-statuses.ts';
import { type StampProgress, stampProgress, washCardProgressText } from '../core/stamp-progress.ts';
import { billableLinesOfOrders } from '../service_orders/bill/billable-lines.ts';
import { freeServiceGiven, stampedLines } from '../service_orders/bill/free-service.ts';
import { keptLines } from '../service_orders/kept-lines.ts';
import { type OrderLine, ordersOfVehicle, pickedUpOrders, type ServiceOrder } from '../service_orders/order-records.ts';
import { workshopDetails } from '../service_orders/workshop-details.ts';
import { workshopSettings } from '../store/workshop-settings.ts';

/** How far a vehicle's card is: each finished visit with a service that counts earns a stamp. */
export function serviceStampCardStatus(database: AppDatabase, vehicleId: string): StampProgress {
  const { stampCard } = workshopSettings(database);
  if (stampCard.every < 1) return stampProgress([], 0);
  const visits = pickedUpOrders(ordersOfVehicle(database, vehicleId), 'WORKSHOP');
  const billed = [...billableLinesOfOrders(database, visits).values()].flatMap(({ lines }) => lines);
  const kept = groupBy(keptLines(database, billed), ({ order_id }) => order_id);
  const linesOf = ({ id }: ServiceOrder) => kept.get(id) ?? [];
  const counted = new Set(stampedLines(database, stampCard, visits.flatMap(linesOf)).map(({ order_id }) => order_id));
  return stampProgress(
    visits.map((visit) => ({
      counted: counted.has(visit.id),
      free: gaveFreeService(database, visit, linesOf(visit)),
    })),
    stampCard.every,
  );
}

/**
 * Who has declined the service that would have been free, or brought it back, keeps the full card. What the card would give
 * by now doesn't count: its services may have been others.
 */
function gaveFreeService(database: AppDatabase, visit: ServiceOrder, kept: readonly OrderLine[]): boolean {
  if (!workshopDetails(visit).freeService || stampedLines(database, { itemIds: [] }, kept).length === 0) return false;
  const given = freeServiceGiven(visit);
  if (given !== null) return given > 0;
  const sales = [visit.sale_id, visit.prepaid_sale_id];
  return database.selectOne('SELECT 1 FROM sales WHERE id IN (?, ?) AND discount_total > 0', sales) !== null;
}

/** The one in work that uses the card. */
export const orderWithFreeService = (database: AppDatabase, vehicleId: string): ServiceOrder | undefined =>
  ordersOfVehicle(database, vehicleId).find(
    (order) => order.kind === 'WORKSHOP' && !isClosed(order.status) && workshopDetails(order).freeService,
  );

/** Only who brings a vehicle in may use its card. */
export interface VehicleStampCard extends StampProgress {
  /** It is full, and gives the next visit its service. */
  isUnused: boolean;
}

export function vehicleStampCard(database: AppDatabase, vehicleId: string): VehicleStampCard {
  const card = serviceStampCardStatus(database, vehicleId);
  return { ...card, isUnused: card.full && !orderWithFreeService(database, vehicleId) };
}

/** A full card gives one service, and not a second one while the first is still in work. */
export function requireFreeServiceAllowed(database: AppDatabase, vehicleId: string | null): void {
  if (!vehicleId) throw invalidError('Servis gratis butuh kendaraan (plat nomor)');
  const taken = orderWithFreeService(database, vehicleId);
  if (taken) throw invalidError(`Servis gratis kendaraan ini sudah dipakai di order ${taken.number}`);
  const card = serviceStampCardStatus(database, vehicleId);
  if (card.full) return;
  const progress = washCardProgressText(card) || 'kartu cap tidak aktif';
  throw invalidError(`Kartu cap kendaraan ini belum penuh (${progress})`);
}
