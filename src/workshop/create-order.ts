import { writeAuditLog } from '../core/audit.ts';
import { insertRow } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { invalidError } from '../core/errors.ts';
import { currentLocationId } from '../core/location.ts';
import { nextDocumentNumber } from '../core/numbers.ts';
import type { RequestContext } from '../core/request-context.ts';
import { trimOrNull } from '../core/texts.ts';
import { nowIso } from '../core/time.ts';
import { getLiveCustomer } from '../customers/customer-view.ts';
import { insertOrderLines } from '../service_orders/change-order-lines.ts';
import { estimateTotalOfLines } from '../service_orders/line-totals.ts';
import type { WorkshopOrderDetails } from '../service_orders/order-details.ts';
import { orderKindRules } from '../service_orders/order-kinds.ts';
import { normalizeOrderLines, type OrderLineInput } from '../service_orders/order-line-input.ts';
import { addServiceOrderEvent, getServiceOrderRow, type ServiceOrder } from '../service_orders/order-records.ts';
import { newTrackCode } from '../service_orders/track-link.ts';
import { checkWorkshopDetails } from './check-details.ts';
import { requireFreeServiceAllowed } from './stamp-card.ts';
import { updateVehicleOdometer } from './vehicle-odometer.ts';

interface NewOrder {
  id: string;
  customerId: string;
  details: WorkshopOrderDetails;
  lines: readonly OrderLineInput[];
  /** When the customer may fetch the vehicle. */
  promisedAt: string | null;
  note: string | null;
}

/** Opens the order of a vehicle that has come in. */
export function createWorkshopOrder(context: RequestContext, order: NewOrder): ServiceOrder {
  const { database, session } = context;
  const { id, promisedAt } = order;
  const kind = 'WORKSHOP';
  return runInTransaction(database, () => {
    const customerId = getLiveCustomer(database, order.customerId).id;
    const details = checkWorkshopDetails(order.details);
    if (details.freeService) requireFreeServiceAllowed(database, details.vehicleId);
    const now = nowIso();
    if (promisedAt !== null && promisedAt < now) {
      throw invalidError('Tanggal janji selesai tidak boleh sebelum tanggal terima', 'promisedAt');
    }
    const locationId = currentLocationId(database);
    const lines = normalizeOrderLines(context, order.lines, { locationId });
    const number = nextDocumentNumber(database, orderKindRules(kind).prefix);
    insertRow(database, 'service_orders', {
      id,
      number,
      kind,
      customer_id: customerId,
      location_id: locationId,
      received_at: now,
      promised_at: promisedAt,
      details_json: JSON.stringify(details),
      estimate_total: estimateTotalOfLines(lines),
      note: trimOrNull(order.note),
      user_id: session.userId,
      track_code: newTrackCode(),
      created_at: now,
      updated_at: now,
    });
    insertOrderLines(database, id, lines, now);
    updateVehicleOdometer(context, id, details, null, now);
    addServiceOrderEvent(context, id, { at: now, note: 'Order diterima', status: 'RECEIVED' });
    writeAuditLog(database, session.userId, 'CREATE', 'service_orders', {
      entityId: id,
      after: { number, kind, customerId, lines: lines.length },
    });
    return getServiceOrderRow(database, id);
  });
}
