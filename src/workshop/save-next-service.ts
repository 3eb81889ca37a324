import { updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { invalidError } from '../core/errors.ts';
import { groupThousands } from '../core/formats.ts';
import type { RequestContext } from '../core/request-context.ts';
import { trimOrNull } from '../core/texts.ts';
import { nowIso } from '../core/time.ts';
import { saveNextServiceAtReady } from '../service_orders/next-service.ts';
import { addServiceOrderEvent } from '../service_orders/order-records.ts';
import { serviceDueText } from '../service_orders/service-due-text.ts';
import { findVehicleRow } from '../service_orders/vehicles/vehicle-records.ts';
import { changedDetails, type NextService, workshopDetails } from '../service_orders/workshop-details.ts';
import { highestKm } from './odometer.ts';
import { requireWorkshopOrder } from './workshop-order.ts';

/** Notes when the vehicle should come again. The vehicle itself learns of it once the work is done. */
export function saveNextService(context: RequestContext, orderId: string, { date, km, advice }: NextService): void {
  if (date !== null && !/^\d{4}-\d\d-\d\d$/.test(date)) {
    throw invalidError('Tanggal servis berikutnya tidak valid', 'date');
  }
  if (km !== null && (km < 0 || km > highestKm)) throw invalidError('KM servis berikutnya tidak valid', 'km');
  const nextService = { date, km, advice: trimOrNull(advice), asked: true } as const;
  if ((nextService.advice?.length ?? 0) > 500) throw invalidError('Saran servis maksimal 500 karakter', 'advice');
  const { database } = context;
  runInTransaction(database, () => {
    const order = requireWorkshopOrder(context, orderId, ['WORKSHOP']);
    const details = workshopDetails(order);
    const odometer = details.odometer ?? findVehicleRow(database, details.vehicleId ?? '')?.odometer ?? 0;
    if (km !== null && km <= odometer) {
      // "2.000" is how far it may go until then.
      throw invalidError(`KM servis berikutnya harus di atas ${groupThousands(odometer)} km`, 'km');
    }
    const now = nowIso();
    const details_json = changedDetails(order, { nextService });
    updateWhere(database, 'service_orders', { details_json }, 'id = ?', [orderId]);
    const due = serviceDueText(date, km) || '-';
    const advised = nextService.advice ? ` · Saran: ${nextService.advice}` : '';
    addServiceOrderEvent(context, orderId, { at: now, note: `Servis berikutnya: ${due}${advised}` });
    if (order.status === 'READY') saveNextServiceAtReady(database, { ...order, details_json }, now);
  });
}
