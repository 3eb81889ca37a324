import * as v from 'valibot';
import { hasPermission } from '../core/access.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { localDateOf } from '../core/dates.ts';
import { orNull, readJsonObject } from '../core/json.ts';
import { isClosed } from '../core/order-statuses.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { ServiceOrderPaymentState } from '../service_orders/bill/payment-state.ts';
import { standingAnswers } from '../service_orders/line-approvals.ts';
import {
  getServiceOrderDetail,
  type OrderEventView,
  type OrderSale,
  type ServiceOrderDetail,
} from '../service_orders/order-detail.ts';
import type { ServiceOrderListItem } from '../service_orders/order-list.ts';
import { type OutletChoice, transferTargets } from '../service_orders/order-transfers.ts';
import { partAfterPromise } from '../service_orders/parts-to-come.ts';
import type { OrderPhoto } from '../service_orders/photos/order-photo.ts';
import { listOrderPhotos } from '../service_orders/photos/order-photos.ts';
import { automaticNoticeAt } from '../service_orders/pickup-notice.ts';
import { type WorkshopOrderDetails, workshopDetails } from '../service_orders/workshop-details.ts';
import { mayCancelAlone } from './cancel-order.ts';
import { type OrderEstimate, orderEstimate } from './order-estimate.ts';
import { type VehicleFact, vehicleFacts } from './order-papers.ts';
import { type OrderRoad, orderRoad } from './order-road.ts';
import { type UntoldArrival, untoldArrival } from './parts/parts-arrival.ts';
import { queuePosition } from './queue.ts';
import { type VehicleStampCard, vehicleStampCard } from './stamp-card.ts';

/** An order as its screen shows it. Each section of the screen finds here what it needs. */
export interface ServiceOrderView extends ServiceOrderListItem {
  note: string | null;
  /** Something can still be changed about it, and at this outlet. */
  canChange: boolean;
  /** It takes no supervisor to cancel it. */
  mayCancelAlone: boolean;
  otherBranchNotice: string | null;
  /** On its way to another outlet, which has not taken it in yet. */
  transfer: ServiceOrderDetail['pendingTransfer'];
  /** The outlets to which it could go. */
  transferTargets: OutletChoice[];
  /** The day on which a part comes too late for what the customer was promised, such as "2026-07-01". */
  partAfterPromise: string | null;
  /** How many vehicles come before it; null when it doesn't wait. */
  queueAhead: number | null;
  vehicleFacts: VehicleFact[];
  /** Of a warranty claim; `complaint` and `odometer` stand among the details. */
  claim: WarrantyClaim | null;
  stampCard: VehicleStampCard | null;
  estimate: OrderEstimate;
  /** Null for those who speak with no customer. */
  untoldArrival: UntoldArrival | null;
  /** When the store's own number told the customer that it can be fetched; to do so again costs money. */
  automaticNoticeAt: string | null;
  road: OrderRoad;
  photos: OrderPhoto[];
  /** Null for those who take no money. */
  money: OrderMoney | null;
  /** The newest first. */
  events: OrderEventView[];
}

const claimShape = v.object({
  /** The sale in which the work was paid that the customer complains about. */
  saleNumber: orNull(v.string()),
});

type WarrantyClaim = v.InferOutput<typeof claimShape>;

interface OrderMoney {
  payment: ServiceOrderPaymentState;
  /** What paid it beforehand, and what was paid when it was fetched. */
  sales: OrderSale[];
  /** What the customer has given for it so far. */
  deposit: number;
  canAddDeposit: boolean;
}

export function loadServiceOrder(context: RequestContext, orderId: string): ServiceOrderView {
  const { database } = context;
  const detail = getServiceOrderDetail(context, orderId);
  const { order, summary, payment, events, otherBranchNotice, pendingTransfer, prepaidSale, pickupSale } = detail;
  const details = workshopDetails(order);
  const canChange = otherBranchNotice === null && pendingTransfer === null && !isClosed(order.status);
  const estimate = orderEstimate(context, detail, canChange);
  const sales = [prepaidSale, pickupSale].filter((sale) => sale !== null);
  return {
    ...summary,
    note: order.note,
    canChange,
    mayCancelAlone: mayCancelAlone(context, order),
    otherBranchNotice,
    transfer: pendingTransfer,
    transferTargets: transferTargets(context, order),
    partAfterPromise:
      order.promised_at && canChange && order.status !== 'READY'
        ? partAfterPromise(localDateOf(order.promised_at), detail.lines, standingAnswers(database, orderId))
        : null,
    queueAhead: details.queueNo === null ? null : queuePosition(database, orderId),
    vehicleFacts: vehicleFacts(details, true),
    claim: order.kind === 'WARRANTY' ? readJsonObject(order.details_json, claimShape) : null,
    stampCard: order.kind === 'WORKSHOP' ? stampCardOf(database, details) : null,
    estimate,
    untoldArrival: untoldArrival(context, orderId),
    automaticNoticeAt: automaticNoticeAt(context, order),
    road: orderRoad(context, order, estimate, canChange),
    photos: listOrderPhotos(database, orderId),
    money: hasPermission(context, 'sales.checkout')
      ? {
          payment,
          sales: sales.filter(({ id }, index) => sales.findIndex((sale) => sale.id === id) === index),
          deposit: order.deposit_amount,
          canAddDeposit: canChange && order.prepaid_sale_id === null,
        }
      : null,
    events,
  };
}

function stampCardOf(database: AppDatabase, { vehicleId }: WorkshopOrderDetails): VehicleStampCard | null {
  if (vehicleId === null) return null;
  const card = vehicleStampCard(database, vehicleId);
  return card.needed > 0 ? card : null;
}
