import type { SupervisorApproval } from '../core/approval.ts';
import type { RequestContext } from '../core/request-context.ts';
import { billableServiceOrderLines } from '../service_orders/billable-lines.ts';
import { changeOrderLines } from '../service_orders/change-order-lines.ts';
import type { ServiceOrder } from '../service_orders/order-records.ts';
import { serviceOrderLines } from '../service_orders/order-records.ts';
import { isFixedPricePackage, packageLabourPrice } from '../service_orders/service-packages.ts';
import { changeVehicle } from '../service_orders/vehicles/change-vehicle.ts';
import { servicesInPlace, servicesWithoutPrice } from './service-catalog.ts';

/**
 * The vehicle of an order turns out to be of another kind. It is known as that from now on, and its work costs what it
 * does there: the customer is asked about it once more.
 */
export function followVehicleType(
  context: RequestContext,
  order: ServiceOrder,
  vehicle: { vehicleId: string | null; vehicleType: string },
  approval: SupervisorApproval | null,
): void {
  const { database } = context;
  const { vehicleId, vehicleType } = vehicle;
  if (vehicleId) changeVehicle(context, vehicleId, { type: vehicleType });
  const services = servicesInPlace(database, vehicleType);
  const withoutPrice = servicesWithoutPrice(database, vehicleType);
  const { declined } = billableServiceOrderLines(database, order).summary;
  const change = serviceOrderLines(database, order.id).flatMap((line) => {
    const { id, variant_id, package_variant_id, unit_price } = line;
    const former = package_variant_id ?? variant_id ?? '';
    // What is free, as on a claim, is so for every vehicle.
    if (unit_price === 0 || declined.includes(id)) return [];
    const description = withoutPrice.get(former);
    if (description !== undefined && variant_id === former) {
      return { id, variantId: null, description, unitPrice: 0, needsPrice: true };
    }
    const service = services.get(former);
    if (!service || service.variantId === former) return [];
    const { variantId, label, price } = service;
    const ofPackage = package_variant_id && { packageVariantId: variantId, packageName: label };
    if (variant_id !== former) return { id, ...ofPackage };
    const isRest = package_variant_id !== null && isFixedPricePackage(database, variantId);
    const unitPrice = isRest ? packageLabourPrice(database, variantId, price) : price;
    return { id, variantId, description: label, unitPrice, ...ofPackage };
  });
  if (change.length > 0) changeOrderLines(context, order.id, { change }, approval);
}
