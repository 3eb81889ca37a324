import { isWalkInCustomer, walkInCustomer } from '../core/config/walk-in-customer.ts';
import { formatQtyMilli, formatRupiah } from '../core/formats.ts';
import { isInEstimate, orderStatusLabel } from '../core/order-statuses.ts';
import type { RequestContext } from '../core/request-context.ts';
import { type ReadyDocument, readyDocument } from '../printing/ready-document.ts';
import {
  emptyReceiptLine,
  formatNumericDateTime,
  type ReceiptLayout,
  type ReceiptLine,
  receiptHeading,
  receiptLayout,
  receiptLine,
} from '../printing/receipt-lines.ts';
import { type ApprovalSummary, billableServiceOrderLines } from '../service_orders/bill/billable-lines.ts';
import { lineTotal } from '../service_orders/bill/line-totals.ts';
import { getServiceOrderDetail, type ServiceOrderDetail } from '../service_orders/order-detail.ts';
import { getServiceOrderRow, type OrderLine, type ServiceOrder } from '../service_orders/order-records.ts';
import { partsAmong } from '../service_orders/parts-among.ts';
import { mechanicOfLine } from '../service_orders/take-on-work.ts';
import { staffNames } from '../staff/staff-names.ts';
import { workshopSettings } from '../store/workshop-settings.ts';
import { estimateTotals } from './estimate-totals.ts';
import { orderLocationHeaderLines, queueTicketLines, trackLinkQrLines, vehicleBlockLines } from './order-papers.ts';

/** What the customer signs and takes along when the vehicle stays here. */
function printWorkOrder(context: RequestContext, orderId: string, columns: number): ReceiptLine[] {
  const detail = getServiceOrderDetail(context, orderId);
  const { order, summary } = detail;
  const { customerId, customerName, customerPhone } = summary;
  const isNamed = !isWalkInCustomer(customerId);
  const layout = receiptLayout(columns);
  const { dashes, centered, pair, paragraph } = layout;
  const vehicle = vehicleBlockLines(summary.details, true);

  const lines = [
    ...orderLocationHeaderLines(context, order, layout),
    ...queueTicketLines(order, 'SPK / ESTIMASI SERVIS', layout),
    ...pair('Pelanggan', isNamed ? customerName : walkInCustomer.name),
  ];
  if (isNamed && customerPhone) lines.push(...pair('HP', customerPhone));
  lines.push(...pair('Diterima', formatNumericDateTime(order.received_at)));
  if (order.promised_at) lines.push(...pair('Janji selesai', formatNumericDateTime(order.promised_at), { bold: true }));
  lines.push(...pair('Status', orderStatusLabel(order.status)));
  if (vehicle.length > 0) lines.push(dashes, ...vehicle.flatMap((fact) => paragraph(fact)));
  if (detail.lines.length > 0) lines.push(...workLines(context, detail, layout));
  if (order.deposit_amount > 0) lines.push(...pair('DP', formatRupiah(order.deposit_amount)));
  if (order.note) lines.push(dashes, ...paragraph(`Catatan: ${order.note}`));
  lines.push(
    dashes,
    ...paragraph('Pekerjaan di luar estimasi dikonfirmasi dulu ke pelanggan.'),
    emptyReceiptLine,
    receiptLine('Tanda tangan pelanggan:'),
    emptyReceiptLine,
    emptyReceiptLine,
    ...centered('(____________________)'),
    ...trackLinkQrLines(context, order, 'Setujui estimasi & cek status (scan QR):', layout),
  );
  return lines;
}

/** Work, then parts, and what they come to. */
function workLines(context: RequestContext, detail: ServiceOrderDetail, layout: ReceiptLayout): ReceiptLine[] {
  const { database } = context;
  const { order, lines } = detail;
  const { dashes, pair } = layout;
  const { summary } = billableServiceOrderLines(database, order);
  const partIds = partsAmong(database, lines);
  const mechanics = workshopSettings(database).showMechanic ? staffNames(database) : new Map<string, string>();
  const block = (title: string, own: readonly OrderLine[]) =>
    own.length === 0
      ? []
      : [dashes, receiptHeading(title), ...own.flatMap((line) => workLine(order, line, summary, mechanics, layout))];
  const { work, parts, differences, total } = estimateTotals(context, detail, summary, partIds);
  return [
    ...block(
      'JASA',
      lines.filter(({ id }) => !partIds.has(id)),
    ),
    ...block(
      'PART',
      lines.filter(({ id }) => partIds.has(id)),
    ),
    dashes,
    ...pair('Total jasa', formatRupiah(work)),
    ...pair('Total part', formatRupiah(parts)),
    ...differences.flatMap(({ label, amount }) => pair(label, formatRupiah(amount))),
    ...pair(isInEstimate(order.status) ? 'Estimasi' : 'Total', formatRupiah(total), { bold: true }),
  ];
}

function workLine(
  order: ServiceOrder,
  line: OrderLine,
  { declined, unpriced }: ApprovalSummary,
  mechanics: ReadonlyMap<string, string>,
  { pair, paragraph }: ReceiptLayout,
): ReceiptLine[] {
  const isDeclined = declined.includes(line.id);
  const quantity = `  ${formatQtyMilli(line.qty_milli)} x`;
  const mechanic = mechanics.get(mechanicOfLine(line, order.assignee_user_id) ?? '');
  return [
    ...paragraph(`${line.description}${isDeclined ? ' (DITOLAK)' : ''}`),
    ...(unpriced.includes(line.id)
      ? pair(quantity, 'perlu harga')
      : pair(`${quantity} ${formatRupiah(line.unit_price)}`, isDeclined ? '-' : formatRupiah(lineTotal(line)))),
    ...(mechanic ? paragraph(`  Mekanik: ${mechanic}`) : []),
  ];
}

export const loadWorkOrder = (context: RequestContext, orderId: string): ReadyDocument =>
  readyDocument(
    context,
    `SPK ${getServiceOrderRow(context.database, orderId).number}`,
    (columns) => printWorkOrder(context, orderId, columns),
    { forCustomer: true },
  );
