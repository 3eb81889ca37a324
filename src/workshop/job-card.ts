import { formatQtyMilli } from '../core/formats.ts';
import type { RequestContext } from '../core/request-context.ts';
import { type ReadyDocument, readyDocument } from '../printing/ready-document.ts';
import { formatNumericDateTime, type ReceiptLine, receiptLayout, receiptLine } from '../printing/receipt-lines.ts';
import { billableServiceOrderLines } from '../service_orders/bill/billable-lines.ts';
import { getServiceOrderDetail, type ServiceOrderDetail } from '../service_orders/order-detail.ts';
import { mechanicOfLine } from '../service_orders/take-on-work.ts';
import { staffNames } from '../staff/staff-names.ts';
import { orderLocationHeaderLines, queueTicketLines, vehicleBlockLines } from './order-papers.ts';

/** What lies on the vehicle while somebody works on it: what to do, with room for what is found. */
export function loadJobCard(context: RequestContext, orderId: string): ReadyDocument {
  const detail = getServiceOrderDetail(context, orderId);
  return readyDocument(context, `Jobcard ${detail.order.number}`, (columns) => jobCardLines(context, detail, columns));
}

function jobCardLines(context: RequestContext, detail: ServiceOrderDetail, columns: number): ReceiptLine[] {
  const { order, summary, lines } = detail;
  const { database } = context;
  const layout = receiptLayout(columns);
  const { dashes, pair, paragraph } = layout;
  const vehicle = vehicleBlockLines(summary.details);
  const { declined } = billableServiceOrderLines(database, order).summary;
  const jobs = lines.filter(({ id }) => !declined.includes(id));
  const mechanics = staffNames(database);

  const card = [
    ...orderLocationHeaderLines(context, order, layout),
    ...queueTicketLines(order, 'PERINTAH KERJA (JOBCARD)', layout),
    ...pair('Diterima', formatNumericDateTime(order.received_at)),
  ];
  if (order.promised_at) card.push(...pair('Janji selesai', formatNumericDateTime(order.promised_at), { bold: true }));
  if (vehicle.length > 0) card.push(dashes, ...vehicle.flatMap((fact) => paragraph(fact)));
  if (jobs.length > 0) card.push(dashes);
  for (const job of jobs) {
    const { description, qty_milli } = job;
    const mechanic = mechanics.get(mechanicOfLine(job, order.assignee_user_id) ?? '');
    const quantity = qty_milli === 1000 ? '' : ` x${formatQtyMilli(qty_milli)}`;
    card.push(...paragraph(`[ ] ${description}${quantity}`));
    if (mechanic) card.push(...paragraph(`    Mekanik: ${mechanic}`));
  }
  const dots = receiptLine('.'.repeat(columns));
  return [...card, dashes, receiptLine('Catatan temuan:'), dots, dots, dots];
}
