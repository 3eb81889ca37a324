import { hasPermission } from '../core/access.ts';
import { isWalkInCustomer } from '../core/config/walk-in-customer.ts';
import { localDateOf } from '../core/dates.ts';
import type { RequestContext } from '../core/request-context.ts';
import { loadSyncSettings, syncEnabled } from '../core/sync-settings.ts';
import { nowIso } from '../core/time.ts';
import { nextServiceFormDefaults, settledNextService } from '../service_orders/next-service.ts';
import { orderCustomer } from '../service_orders/order-customer.ts';
import type { ServiceOrder } from '../service_orders/order-records.ts';
import { isToldReady } from '../service_orders/pickup-notice.ts';
import { orderTrackLink } from '../service_orders/track-link.ts';
import { findVehicleRow } from '../service_orders/vehicles/vehicle-records.ts';
import { type NextService, workshopDetails } from '../service_orders/workshop-details.ts';
import { workshopBays, workshopSettings } from '../store/workshop-settings.ts';
import { serviceOrderChecks } from './inspection/inspection-checks.ts';
import { inspectionSummary } from './inspection/inspection-grades.ts';
import type { OrderEstimate } from './order-estimate.ts';

/** Where an order can go from here, and what is looked after on its way. */
export interface OrderRoad {
  /** The main one first. */
  steps: OrderStep[];
  /** Those to choose from; none where the vehicle stays on the floor. */
  lifts: string[];
  /** What was found so far, empty before the inspection begins; null where there is none. */
  inspection: string | null;
  /** What the form for the next service begins with; null where there is no vehicle to come again. */
  nextService: NextService | null;
  /** What the mechanic said at an earlier visit and nobody has answered yet. */
  openAdvice: string | null;
  customerPage: CustomerPage | null;
  /** The customer was told that the vehicle can be fetched, and may be on the way. */
  isTold: boolean;
}

export type OrderStep = 'start' | 'ready' | 'parts' | 'resume' | 'pickup' | 'remind' | 'rework';

/** Where the customer follows the order. */
export interface CustomerPage {
  /** Null until the device has heard where the store's pages are. */
  link: string | null;
}

/** `canChange` says whether the order can be changed at all, and here. */
export function orderRoad(
  context: RequestContext,
  order: ServiceOrder,
  { isAgreed }: OrderEstimate,
  canChange: boolean,
): OrderRoad {
  const { database } = context;
  const details = workshopDetails(order);
  const settings = workshopSettings(database);
  const today = localDateOf(nowIso());
  const isWorkshop = order.kind === 'WORKSHOP';
  const vehicle = findVehicleRow(database, details.vehicleId ?? '');
  const isAnswered = details.nextService?.asked || vehicle?.service_advice_order_id === order.id;
  const openAdvice = isWorkshop && vehicle && !isAnswered ? vehicle.service_advice : null;
  const inspected = isWorkshop && order.status !== 'CANCELLED';
  return {
    steps: canChange ? stepsFrom(order, isAgreed, hasPermission(context, 'sales.checkout')) : [],
    lifts: isWorkshop && canChange ? workshopBays(settings) : [],
    inspection: inspected ? inspectionSummary(serviceOrderChecks(database, order.id)) : null,
    nextService:
      isWorkshop && details.vehicleId
        ? nextServiceFormDefaults(
            { ...details, nextService: settledNextService(database, order, today) },
            settings,
            today,
            openAdvice,
          )
        : null,
    openAdvice,
    customerPage: isWorkshop ? customerPage(context, order) : null,
    isTold: isToldReady(database, order) && orderCustomer(database, order).phone !== null,
  };
}

/** Mechanics neither speak for the customer nor take money. */
function stepsFrom({ status, kind }: ServiceOrder, isAgreed: boolean, takesMoney: boolean): OrderStep[] {
  switch (status) {
    case 'RECEIVED':
    case 'ESTIMATE':
      // What comes back under its warranty needs nobody's consent.
      return kind === 'WARRANTY' || isAgreed ? ['start'] : [];
    case 'APPROVED':
      return ['start'];
    case 'IN_PROGRESS':
      return ['ready', 'parts'];
    case 'WAITING_PARTS':
      return ['ready', 'resume'];
    case 'READY':
      return takesMoney ? ['pickup', 'remind', 'rework'] : ['rework'];
    default:
      return [];
  }
}

/** Null for who can't be written to, and for those who speak with no customer. */
export function customerPage(context: RequestContext, { customer_id, track_code }: ServiceOrder): CustomerPage | null {
  const hasPage =
    track_code !== null &&
    hasPermission(context, 'sales.checkout') &&
    !isWalkInCustomer(customer_id) &&
    syncEnabled(loadSyncSettings(context.database));
  return hasPage ? { link: orderTrackLink(context, track_code) } : null;
}
