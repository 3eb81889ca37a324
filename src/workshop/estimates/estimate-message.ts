import { businessInfoFor } from '../../core/business-info.ts';
import { formatQtyMilli, formatRupiah } from '../../core/formats.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { billableServiceOrderLines } from '../../service_orders/billable-lines.ts';
import {
  isAwaitingApproval,
  latestApprovalsByLine,
  serviceOrderApprovals,
} from '../../service_orders/line-approvals.ts';
import { estimateTotalOfLines, lineTotal } from '../../service_orders/line-totals.ts';
import { orderCustomer } from '../../service_orders/order-customer.ts';
import { workshopDetails } from '../../service_orders/order-details.ts';
import { type OrderLine, type ServiceOrder, serviceOrderLines } from '../../service_orders/order-records.ts';
import { ensureTrackCode, orderTrackLink } from '../../service_orders/track-link.ts';

interface EstimateMessage {
  text: string;
  phone: string | null;
  /** The page on which the customer can answer. */
  link: string | null;
}

/** Asks the customer about what has no answer yet, or tells what was agreed. */
export function buildEstimateMessage(context: RequestContext, order: ServiceOrder, withLink: boolean): EstimateMessage {
  const { database } = context;
  const all = serviceOrderLines(database, order.id);
  const latest = latestApprovalsByLine(serviceOrderApprovals(database, order.id));
  const undecided = all.filter((line) => isAwaitingApproval(order.kind, line, latest));
  const isQuestion = undecided.length > 0;
  const listed = isQuestion ? undecided : billableServiceOrderLines(database, order).lines;
  const { greeting, phone } = orderCustomer(database, order);
  const link = withLink && isQuestion && phone ? orderTrackLink(context, ensureTrackCode(database, order)) : null;

  const title = isQuestion && listed.length < all.length ? 'Tambahan pekerjaan' : 'Estimasi servis';
  const { plate } = workshopDetails(order);
  const store = businessInfoFor(database, order.location_id).name;
  const lines = [
    greeting,
    `${title} kendaraan${plate && ` *${plate}*`} (nomor order *${order.number}*) di ${store}:`,
    ...listed.map(estimateLine),
    `Total: ${formatRupiah(estimateTotalOfLines(listed))}`,
  ];
  if (link) {
    lines.push(
      `Lihat rincian & foto, lalu setujui atau tolak per item di sini: ${link}`,
      'Untuk keamanan, isi 4 angka terakhir nomor HP Anda saat menyetujui.',
    );
  } else if (isQuestion) lines.push('Mohon balas *SETUJU* atau sebutkan item yang tidak ingin dikerjakan.');
  return { text: [...lines, 'Terima kasih.'].join('\n'), phone, link };
}

function estimateLine(line: OrderLine): string {
  const quantity = line.qty_milli === 1000 ? '' : ` (${formatQtyMilli(line.qty_milli)})`;
  return `- ${line.description}${quantity}: ${formatRupiah(lineTotal(line))}`;
}
