import { isWalkInCustomer, walkInCustomer } from '../core/config/walk-in-customer.ts';
import { formatQtyMilli, formatRupiah, groupThousands } from '../core/formats.ts';
import type { RequestContext } from '../core/request-context.ts';
import { type ReadyDocument, readyDocument } from '../printing/ready-document.ts';
import {
  formatNumericDateTime,
  type ReceiptLayout,
  type ReceiptLine,
  receiptHeading,
  receiptLayout,
} from '../printing/receipt-lines.ts';
import { billableServiceOrderLines } from '../service_orders/bill/billable-lines.ts';
import { lineTotal } from '../service_orders/bill/line-totals.ts';
import { paidRows } from '../service_orders/bill/told-bill.ts';
import { getServiceOrderDetail } from '../service_orders/order-detail.ts';
import { getServiceOrderRow, type OrderLine, type ServiceOrder } from '../service_orders/order-records.ts';
import { partsAmong } from '../service_orders/parts-among.ts';
import { serviceDueText } from '../service_orders/service-due-text.ts';
import { mechanicOfLine } from '../service_orders/take-on-work.ts';
import { workshopDetails } from '../service_orders/workshop-details.ts';
import { staffNames } from '../staff/staff-names.ts';
import { workshopSettings } from '../store/workshop-settings.ts';
import { estimateTotals } from './estimate-totals.ts';
import { orderLocationHeaderLines, queueTicketLines, trackLinkQrLines } from './order-papers.ts';
import { owedParts } from './parts/waiting-parts.ts';

/** What the customer takes home with the vehicle: what was done, what it cost, and how long it is good for. */
function serviceReceiptLines(context: RequestContext, orderId: string, columns: number): ReceiptLine[] {
  const { database } = context;
  const detail = getServiceOrderDetail(context, orderId);
  const { order, summary, pickupSale, payment } = detail;
  const { showMechanic, warrantyTerms } = workshopSettings(database);
  const { odometer, nextService } = workshopDetails(order);
  const layout = receiptLayout(columns);
  const { dashes, centered, pair, paragraph } = layout;
  const { lines: billed, summary: decisions } = billableServiceOrderLines(database, order);
  const parts = partsAmong(database, billed);
  const work = billed.filter(({ id }) => !parts.has(id));
  const goods = billed.filter(({ id }) => parts.has(id));
  const mechanics = showMechanic ? staffNames(database) : new Map<string, string>();
  const owed = owedParts(database, [orderId]).map(({ id }) => id);
  const { differences, ...totals } = estimateTotals(context, detail, { ...decisions, pending: [] }, parts);

  const lines = [
    ...orderLocationHeaderLines(context, order, layout),
    ...queueTicketLines(order, 'NOTA SERVIS', layout),
    ...pair('Pelanggan', isWalkInCustomer(summary.customerId) ? walkInCustomer.name : summary.customerName),
    ...pair('Tanggal', formatNumericDateTime(order.picked_up_at ?? order.received_at)),
  ];
  if (odometer !== null) lines.push(...pair('KM masuk', `${groupThousands(odometer)} km`));
  if (pickupSale) lines.push(...pair('No. transaksi', pickupSale.number));
  lines.push(
    ...block('JASA', work, owed, order, mechanics, layout),
    ...block('PART', goods, owed, order, new Map(), layout),
    dashes,
    ...pair('Total jasa', formatRupiah(totals.work)),
    ...pair('Total part', formatRupiah(totals.parts)),
    ...pair('Total', formatRupiah(totals.work + totals.parts), { bold: true }),
    ...differences.flatMap(({ label, amount }) => pair(label, formatRupiah(amount))),
    ...(differences.length > 0 ? pair('Total tagihan', formatRupiah(totals.total), { bold: true }) : []),
    ...paidRows(payment).flatMap(({ label, value, bold }) => pair(label, value, { bold })),
    ...(payment.prepaidSale ? pair('No. transaksi', payment.prepaidSale.number) : []),
    ...(payment.status === 'PAID' ? [dashes, ...centered('*** LUNAS ***', true, true)] : []),
    dashes,
    ...paragraph(warrantyTerms),
  );
  const due = nextService && serviceDueText(nextService.date, nextService.km);
  if (due) lines.push(...paragraph(`Servis berikutnya: ${due}`));
  if (nextService?.advice) lines.push(...paragraph(`Saran: ${nextService.advice}`));
  lines.push(...trackLinkQrLines(context, order, 'Cek garansi (scan QR):', layout), ...centered('Terima kasih.'));
  return lines;
}

function block(
  title: string,
  lines: readonly OrderLine[],
  owed: readonly string[],
  order: ServiceOrder,
  mechanics: ReadonlyMap<string, string>,
  layout: ReceiptLayout,
): ReceiptLine[] {
  if (lines.length === 0) return [];
  const { dashes, pair, paragraph } = layout;
  const printed = [dashes, receiptHeading(title)];
  for (const line of lines) {
    const mechanic = mechanics.get(mechanicOfLine(line, order.assignee_user_id) ?? '');
    const warranty = serviceDueText(line.warranty_until_date, line.warranty_until_km);
    printed.push(
      ...paragraph(line.description),
      ...pair(`  ${formatQtyMilli(line.qty_milli)} x ${formatRupiah(line.unit_price)}`, formatRupiah(lineTotal(line))),
      ...(owed.includes(line.id) ? paragraph('  Part menyusul, belum datang') : []),
      ...(mechanic ? paragraph(`  Mekanik: ${mechanic}`) : []),
      ...(warranty ? paragraph(`Garansi s.d. ${warranty}`) : []),
    );
  }
  return printed;
}

export const loadServiceReceipt = (context: RequestContext, orderId: string): ReadyDocument =>
  readyDocument(
    context,
    `Nota ${getServiceOrderRow(context.database, orderId).number}`,
    (columns) => serviceReceiptLines(context, orderId, columns),
    { forCustomer: true },
  );
