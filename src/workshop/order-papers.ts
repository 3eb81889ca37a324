import { businessInfoFor } from '../core/business-info.ts';
import { groupThousands } from '../core/formats.ts';
import type { RequestContext } from '../core/request-context.ts';
import { requireBusinessProfile } from '../core/settings.ts';
import { type ReceiptLayout, type ReceiptLine, receiptQrLine } from '../printing/receipt-lines.ts';
import { showPrintedOnPage } from '../service_orders/link-status.ts';
import type { ServiceOrder } from '../service_orders/order-records.ts';
import { ensureTrackCode, orderTrackLink } from '../service_orders/track-link.ts';
import { vehicleTypeLabel } from '../service_orders/vehicles/vehicle-text.ts';
import { type WorkshopOrderDetails, workshopDetails } from '../service_orders/workshop-details.ts';
import { fuelLabels } from './fuel-labels.ts';

/** Whose paper it is. */
export function orderLocationHeaderLines(
  context: RequestContext,
  { location_id }: ServiceOrder,
  { centered }: ReceiptLayout,
): ReceiptLine[] {
  requireBusinessProfile(context);
  const { name, address, phone } = businessInfoFor(context.database, location_id);
  return [...centered(name, true, true), ...centered(address), ...centered(phone)];
}

/** What the paper is, and of which vehicle. The large lines are read from across the yard. */
export function queueTicketLines(
  order: ServiceOrder,
  title: string,
  { centered, dashes }: ReceiptLayout,
): ReceiptLine[] {
  const { queueNo, plate } = workshopDetails(order);
  return [
    dashes,
    ...centered(title, true),
    ...centered(order.number, true, true),
    ...centered(queueNo && `ANTREAN ${queueNo}`, true, true),
    ...centered(plate, true, true),
    dashes,
  ];
}

export interface VehicleFact {
  label: string;
  value: string;
}

/** What the workshop knows of the vehicle; in full for the customer who hands it over. */
export function vehicleFacts(details: WorkshopOrderDetails, full = false): VehicleFact[] {
  const { brand, model, year, color, vin, engineNo, odometer, fuel, belongings, bay, complaint, diagnosis } = details;
  const entries: [label: string, value: string | null | undefined, onlyInFull?: boolean][] = [
    ['Kendaraan', [brand, model, year].filter(Boolean).join(' ')],
    ['Jenis', vehicleTypeLabel(details.vehicleType)],
    ['Warna', color],
    ['No. rangka', vin, true],
    ['No. mesin', engineNo, true],
    ['KM masuk', odometer === null ? null : `${groupThousands(odometer)} km`],
    // No printer knows "½".
    ['BBM', fuel && (fuel.includes('/') ? fuel : (fuelLabels[fuel] ?? fuel)), true],
    ['Barang di kendaraan', belongings, true],
    ['Lift', bay],
    ['Keluhan', complaint],
    ['Diagnosa', diagnosis],
  ];
  return entries.flatMap(([label, value, onlyInFull]) => (value && (full || !onlyInFull) ? { label, value } : []));
}

export const vehicleBlockLines = (details: WorkshopOrderDetails, full = false): string[] =>
  vehicleFacts(details, full).map(({ label, value }) => `${label}: ${value}`);

/** Leads the customer to the page of the order; nothing where there is none. */
export function trackLinkQrLines(
  context: RequestContext,
  order: ServiceOrder,
  caption: string,
  { centered, dashes }: ReceiptLayout,
): ReceiptLine[] {
  const link = orderTrackLink(context, ensureTrackCode(context.database, order));
  if (link === null) return [];
  showPrintedOnPage(context, order);
  return [dashes, ...centered(caption), receiptQrLine(link), ...centered(link)];
}
