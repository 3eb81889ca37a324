import type { RequestContext } from '../core/request-context.ts';
import { type ReadyDocument, readyDocument } from '../printing/ready-document.ts';
import { formatNumericDateTime, type ReceiptLine, receiptLayout } from '../printing/receipt-lines.ts';
import { getServiceOrderDetail } from '../service_orders/order-detail.ts';
import type { ServiceOrder } from '../service_orders/order-records.ts';
import { workshopDetails } from '../service_orders/workshop-details.ts';

/** What hangs on the key of a vehicle that stays here. */
export function loadKeyTag(context: RequestContext, orderId: string): ReadyDocument {
  const { order } = getServiceOrderDetail(context, orderId);
  return readyDocument(context, `Label ${order.number}`, (columns) => keyTagLines(order, columns));
}

function keyTagLines(order: ServiceOrder, columns: number): ReceiptLine[] {
  const { centered } = receiptLayout(columns);
  const { queueNo, plate } = workshopDetails(order);
  return [
    ...centered(queueNo, true, true),
    ...centered(order.number, true, !queueNo),
    ...centered(plate, true, true),
    ...centered(`Masuk ${formatNumericDateTime(order.received_at)}`),
  ];
}
