import { runInTransaction } from '../core/database/transaction.ts';
import type { RequestContext } from '../core/request-context.ts';
import { changeWorkshopDetails } from './change-details.ts';
import { requireWorkshopOrder } from './workshop-order.ts';

/** Puts a vehicle on a lift, or takes it down with null. */
export function setOrderBay(context: RequestContext, orderId: string, bay: string | null): void {
  runInTransaction(context.database, () => {
    requireWorkshopOrder(context, orderId, ['WORKSHOP']);
    changeWorkshopDetails(context, orderId, { bay });
  });
}
