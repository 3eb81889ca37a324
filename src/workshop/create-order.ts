import { writeAuditLog } from '../core/audit.ts';
import { insertRow } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { currentLocationId } from '../core/location.ts';
import { nextDocumentNumber } from '../core/numbers.ts';
import type { RequestContext } from '../core/request-context.ts';
import { trimOrNull } from '../core/texts.ts';
import { nowIso } from '../core/time.ts';
import { getLiveCustomer } from '../customers/customer-view.ts';
import { estimateTotalOfLines } from '../service_orders/bill/line-totals.ts';
import { insertOrderLines } from '../service_orders/change-order-lines.ts';
import { requireFreeLift } from '../service_orders/lifts.ts';
import { orderKindRules } from '../service_orders/order-kinds.ts';
import { normalizeOrderLines, type OrderLineInput } from '../service_orders/order-line-input.ts';
import { addServiceOrderEvent, getServiceOrderRow, type ServiceOrder } from '../service_orders/order-records.ts';
import { newTrackCode } from '../service_orders/track-link.ts';
import type { WorkshopOrderDetails } from '../service_orders/workshop-details.ts';
import { checkPromise, checkWorkshopDetails } from './check-details.ts';
import { requireFreeServiceAllowed } from './stamp-card.ts';
import { type Reading, updateVehicleOdometer } from './vehicle-odometer.ts';

interface NewOrder {
  id: string;
  customerId: string;
  lines: readonly OrderLineInput[];
  /** When the customer may fetch the vehicle. */
  promisedAt?: string | null;
  note?: string | null;
}

/** Opens the order of a vehicle that has come in. */
export function createWorkshopOrder(
  context: RequestContext,
  order: NewOrder & { details: WorkshopOrderDetails },
): ServiceOrder {
  return runInTransaction(context.database, () => {
    const details = checkWorkshopDetails(order.details);
    const { database } = context;
    requireFreeLift(database, { id: order.id, location_id: currentLocationId(database) }, details.bay);
    if (details.freeService) requireFreeServiceAllowed(database, details.vehicleId);
    return insertServiceOrder(context, { ...order, kind: 'WORKSHOP', details });
  });
}

interface OrderRecord extends NewOrder {
  kind: 'WORKSHOP' | 'WARRANTY';
  /** Checked by the caller. */
  details: Reading & Record<string, unknown>;
  /** The caller answers for the prices. */
  trusted?: boolean;
}

/** Writes an order with its number and its lines, and tells the vehicle what its odometer showed. */
export function insertServiceOrder(
  context: RequestContext,
  { id, kind, customerId, details, lines: inputs, promisedAt = null, note = null, trusted }: OrderRecord,
): ServiceOrder {
  const { database, session } = context;
  const customer = getLiveCustomer(database, customerId);
  const now = nowIso();
  checkPromise(promisedAt, now);
  const locationId = currentLocationId(database);
  const lines = normalizeOrderLines(context, inputs, { locationId, trusted });
  const { prefix, isTracked } = orderKindRules(kind);
  const number = nextDocumentNumber(database, prefix);
  insertRow(database, 'service_orders', {
    id,
    number,
    kind,
    customer_id: customer.id,
    location_id: locationId,
    received_at: now,
    promised_at: promisedAt,
    details_json: JSON.stringify(details),
    estimate_total: estimateTotalOfLines(lines),
    note: trimOrNull(note),
    user_id: session.userId,
    track_code: isTracked ? newTrackCode() : null,
    created_at: now,
    updated_at: now,
  });
  insertOrderLines(database, id, lines, now);
  updateVehicleOdometer(context, id, { odometerReset: null, ...details }, null);
  addServiceOrderEvent(context, id, { at: now, note: 'Order diterima', status: 'RECEIVED' });
  writeAuditLog(database, session.userId, 'CREATE', 'service_orders', {
    entityId: id,
    after: { number, kind, customerId: customer.id, lines: lines.length },
  });
  return getServiceOrderRow(database, id);
}
