import type { PriceQuote } from '../../catalog/pricing/quote.ts';
import { businessInfoFor } from '../../core/business-info.ts';
import { formatQtyMilli, formatRupiah } from '../../core/formats.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { billableServiceOrderLines } from '../../service_orders/billable-lines.ts';
import { quoteEstimate } from '../../service_orders/estimate-bill.ts';
import {
  isAwaitingApproval,
  latestApprovalsByLine,
  serviceOrderApprovals,
} from '../../service_orders/line-approvals.ts';
import { lineTotal } from '../../service_orders/line-totals.ts';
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
  const { summary } = billableServiceOrderLines(database, order);
  const undecided = all.filter((line) => isAwaitingApproval(order.kind, line, latest));
  const isQuestion = undecided.length > 0;
  const listed = isQuestion ? undecided : all.filter(({ id }) => summary.billed.includes(id));
  const { greeting, phone } = orderCustomer(database, order);
  const link = withLink && isQuestion && phone ? orderTrackLink(context, ensureTrackCode(database, order)) : null;

  const title = isQuestion && listed.length < all.length ? 'Tambahan pekerjaan' : 'Estimasi servis';
  const { plate } = workshopDetails(order);
  const store = businessInfoFor(database, order.location_id).name;
  const quoteOf = (lines: readonly OrderLine[]) => quoteEstimate(context, order, lines, summary, true);
  const others = quoteOf(all.filter((line) => !listed.includes(line)));
  const lines = [
    greeting,
    `${title} kendaraan${plate && ` *${plate}*`} (nomor order *${order.number}*) di ${store}:`,
    ...listed.map(estimateLine),
    totalText(quoteOf(all), others),
  ];
  if (link) {
    lines.push(
      `Lihat rincian & foto, lalu setujui atau tolak per item di sini: ${link}`,
      'Untuk keamanan, isi 4 angka terakhir nomor HP Anda saat menyetujui.',
    );
  } else if (isQuestion) lines.push('Mohon balas *SETUJU* atau sebutkan item yang tidak ingin dikerjakan.');
  return { text: [...lines, 'Terima kasih.'].join('\n'), phone, link };
}

/** What lines add to the bill: nobody agrees to less than they will pay. */
function totalText(bill: PriceQuote | null, withoutThem: PriceQuote | null): string {
  const total = (bill?.grandTotal ?? 0) - (withoutThem?.grandTotal ?? 0);
  const addsTax = bill !== null && !bill.taxInclusive && bill.taxTotal > 0;
  return `Total${addsTax ? ' (termasuk pajak)' : ''}: ${formatRupiah(total)}`;
}

function estimateLine(line: OrderLine): string {
  const quantity = line.qty_milli === 1000 ? '' : ` (${formatQtyMilli(line.qty_milli)})`;
  return `- ${line.description}${quantity}: ${formatRupiah(lineTotal(line))}`;
}
