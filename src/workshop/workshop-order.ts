import { invalidError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import { requireChangeableOrder } from '../service_orders/order-guards.ts';
import { workshopKinds } from '../service_orders/order-kinds.ts';
import { getServiceOrderRow, type ServiceOrder } from '../service_orders/order-records.ts';

/** An order on which the workshop still works, here. A warranty claim is one too. */
export function requireWorkshopOrder(context: RequestContext, orderId: string, kinds = workshopKinds): ServiceOrder {
  const order = getServiceOrderRow(context.database, orderId);
  if (!kinds.includes(order.kind)) throw invalidError('Hanya untuk order bengkel');
  requireChangeableOrder(context, order);
  return order;
}
