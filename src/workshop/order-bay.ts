import { runInTransaction } from '../core/database/transaction.ts';
import { invalidError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import { trimOrNull } from '../core/texts.ts';
import type { ServiceOrder } from '../service_orders/order-records.ts';
import { statusesSql, unfinishedStatuses } from '../service_orders/order-statuses.ts';
import { changeWorkshopDetails } from './change-details.ts';
import { requireWorkshopOrder } from './workshop-order.ts';

/** Puts a vehicle on a lift, or takes it down with null. Each lift of an outlet holds one. */
export function setOrderBay(context: RequestContext, orderId: string, chosenBay: string | null): void {
  runInTransaction(context.database, () => {
    const order = requireWorkshopOrder(context, orderId, ['WORKSHOP']);
    const bay = trimOrNull(chosenBay);
    const other = bay && orderOnBay(context, order, bay);
    if (other) throw invalidError(`${bay} sedang dipakai ${other.number}`);
    changeWorkshopDetails(context, orderId, { bay });
  });
}

const orderOnBay = ({ database }: RequestContext, { id, location_id }: ServiceOrder, bay: string) =>
  database.selectOne<Pick<ServiceOrder, 'number'>>(
    `SELECT number FROM service_orders WHERE kind = 'WORKSHOP' AND status IN ${statusesSql(unfinishedStatuses)}
       AND id <> ? AND location_id IS ? AND json_extract(details_json, '$.bay') = ?`,
    [id, location_id, bay],
  );
