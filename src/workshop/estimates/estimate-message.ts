import { businessInfoFor } from '../../core/business-info.ts';
import { formatQtyMilli, formatRupiah } from '../../core/formats.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { freeServiceLabel } from '../../pos/order-payment-summary.ts';
import { billableServiceOrderLines } from '../../service_orders/bill/billable-lines.ts';
import { billEstimate } from '../../service_orders/bill/estimate-bill.ts';
import { lineTotal } from '../../service_orders/bill/line-totals.ts';
import type { OrderBill } from '../../service_orders/bill/order-bill.ts';
import { formerAnswers, priceChangeText } from '../../service_orders/former-prices.ts';
import { allAnswers, type LineApproval } from '../../service_orders/line-approvals.ts';
import { linesToAsk } from '../../service_orders/lines-to-ask.ts';
import { answerOnPageText } from '../../service_orders/messages-of-orders.ts';
import { orderCustomer } from '../../service_orders/order-customer.ts';
import { type OrderLine, type ServiceOrder, serviceOrderLines } from '../../service_orders/order-records.ts';
import { ensureTrackCode, orderTrackLink } from '../../service_orders/track-link.ts';
import { workshopDetails } from '../../service_orders/workshop-details.ts';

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
  const answers = allAnswers(database, [order.id]);
  const { summary } = billableServiceOrderLines(database, order);
  const undecided = linesToAsk(order, all, answers);
  const isQuestion = undecided.length > 0;
  const listed = isQuestion ? undecided : all.filter(({ id }) => summary.billed.includes(id));
  const { greeting, phone } = orderCustomer(database, order);
  const link = withLink && isQuestion && phone ? orderTrackLink(context, ensureTrackCode(database, order)) : null;

  // Who has answered before knows the work: it has another price now.
  const formerly = isQuestion ? formerAnswers(order, answers) : new Map<string, LineApproval>();
  const title = isQuestion && listed.length < all.length ? laterTitle(listed, formerly) : 'Estimasi servis';
  const { plate } = workshopDetails(order);
  const store = businessInfoFor(database, order.location_id).name;
  const billOf = (lines: readonly OrderLine[]) => billEstimate(context, order, lines, summary, true);
  const others = billOf(all.filter((line) => !listed.includes(line)));
  const lines = [
    greeting,
    `${title} kendaraan${plate && ` *${plate}*`} (nomor order *${order.number}*) di ${store}:`,
    ...listed.map((line) => estimateLine(line, formerly.get(line.id))),
    ...totalTexts(order, billOf(all), others),
  ];
  if (link) {
    lines.push(`${answerOnPageText}: ${link}`, 'Untuk keamanan, isi 4 angka terakhir nomor HP Anda saat menyetujui.');
  } else if (isQuestion) lines.push('Mohon balas *SETUJU* atau sebutkan item yang tidak ingin dikerjakan.');
  return { text: [...lines, 'Terima kasih.'].join('\n'), phone, link };
}

/** What lines add to the bill, and what that comes to: nobody agrees to less than they will pay. */
function totalTexts({ kind }: ServiceOrder, bill: OrderBill | null, withoutThem: OrderBill | null): string[] {
  const total = (bill?.quote.grandTotal ?? 0) - (withoutThem?.quote.grandTotal ?? 0);
  const agreed = withoutThem?.quote.grandTotal ?? 0;
  const free = (bill?.freeAmount ?? 0) - (withoutThem?.freeAmount ?? 0);
  const addsTax = bill !== null && !bill.quote.taxInclusive && bill.quote.taxTotal > 0;
  return [
    ...(free > 0 ? [`${freeServiceLabel(kind)}: -${formatRupiah(free)}`] : []),
    `Total${addsTax ? ' (termasuk pajak)' : ''}: ${formatRupiah(total)}`,
    ...(agreed > 0 ? [`Total servis jadi: ${formatRupiah(total + agreed)}`] : []),
  ];
}

function laterTitle(listed: readonly OrderLine[], formerly: ReadonlyMap<string, LineApproval>): string {
  const changed = listed.filter(({ id }) => formerly.has(id)).length;
  if (changed === 0) return 'Tambahan pekerjaan';
  return changed === listed.length ? 'Perubahan harga' : 'Tambahan pekerjaan & perubahan harga';
}

function estimateLine(line: OrderLine, formerly: LineApproval | undefined): string {
  const quantity = line.qty_milli === 1000 ? '' : ` (${formatQtyMilli(line.qty_milli)})`;
  const change = formerly ? ` (${priceChangeText(line, formerly)})` : '';
  return `- ${line.description}${quantity}: ${formatRupiah(lineTotal(line))}${change}`;
}
