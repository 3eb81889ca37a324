import { businessInfoFor } from '../core/business-info.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { updateWhere } from '../core/database/rows.ts';
import { formatRupiah } from '../core/formats.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { billableServiceOrderLines } from './bill/billable-lines.ts';
import type { ServiceOrderPaymentState } from './bill/payment-state.ts';
import { serviceOrderPaymentState } from './bill/read-payment-state.ts';
import { keepToldBill } from './bill/told-bill.ts';
import { allAnswers } from './line-approvals.ts';
import { pricingBlockerMessage } from './order-guards.ts';
import { orderKindRules } from './order-kinds.ts';
import { type ServiceOrder, serviceOrderLines } from './order-records.ts';
import { isFreeWash } from './other-trades/free-wash.ts';
import { tripServiceSettings } from './other-trades/trip-fees.ts';
import { partsToComeText } from './parts-to-come.ts';
import { ensureTrackCode, orderTrackLink } from './track-link.ts';
import { changedDetails, workshopDetails } from './workshop-details.ts';

/** Tells the customer that an order can be fetched, what is still to pay, and where to look it up. */
export function readyNoticeText(context: RequestContext, order: ServiceOrder): { text: string; phone: string | null } {
  const { database } = context;
  const customer = database.selectOne<Pick<Row<'customers'>, 'name' | 'phone'>>(
    'SELECT name, phone FROM customers WHERE id = ?',
    [order.customer_id],
  );
  const { name, addressToVisit } = businessInfoFor(database, order.location_id);
  const link = orderTrackLink(context, ensureTrackCode(database, order));
  const payment = serviceOrderPaymentState(context, order, { forLater: true });
  keepToldBill(database, order.id, payment);
  // What was fitted and isn't decided yet would be missing in the sum.
  const isDecided = pricingBlockerMessage(billableServiceOrderLines(database, order).summary) === null;
  const lines = [
    `Halo ${customer?.name ?? ''},`,
    readySentence(context, order, name),
    partsToComeText(order.kind, serviceOrderLines(database, order.id), allAnswers(database, [order.id])),
    isDecided && moneyLine(order, payment),
    addressToVisit && `Alamat: ${addressToVisit}`,
    link && `Cek status ${whatIsFetched(order)}: ${link}`,
    'Terima kasih.',
  ];
  return { text: lines.filter(Boolean).join('\n'), phone: customer?.phone ?? null };
}

/**
 * Notes whether somebody still has to tell the customer: that the order stands ready, or of parts that came later. What a
 * phone finds out by itself is given the order's time: it must not undo that somebody has told them meanwhile.
 */
export function markUntold(
  database: AppDatabase,
  order: Pick<ServiceOrder, 'id' | 'details_json'>,
  untold: boolean,
  updated_at?: string,
): void {
  // Each part says so for itself: another may just have come on another phone.
  const isUntold = 'order_id = ? AND part_untold = 1';
  if (!untold) updateWhere(database, 'service_order_lines', { part_untold: false }, isUntold, [order.id]);
  if (workshopDetails(order).untold === untold) return;
  const details_json = changedDetails(order, { untold });
  updateWhere(database, 'service_orders', { details_json, updated_at }, 'id = ?', [order.id]);
}

function whatIsFetched(order: ServiceOrder): string {
  if (isVehicle(order)) return 'kendaraan';
  return order.kind === 'WORKSHOP' ? 'servis' : 'cucian';
}

const isVehicle = (order: ServiceOrder): boolean =>
  order.kind === 'CARWASH' || (order.kind === 'WORKSHOP' && !!workshopDetails(order).vehicleId);

function readySentence({ database }: RequestContext, order: ServiceOrder, store: string): string {
  if (isVehicle(order)) {
    const { plate } = workshopDetails(order);
    const done = order.kind === 'CARWASH' ? 'dicuci' : 'diservis';
    return `Kendaraan Anda${plate && ` *${plate}*`} (nomor order *${order.number}*) sudah selesai ${done} dan SIAP DIAMBIL di ${store}.`;
  }
  const what = `${orderKindRules(order.kind).label} Anda dengan nomor order *${order.number}*`;
  const brings = ['DELIVERY', 'BOTH'].includes(tripServiceSettings(database).mode);
  return brings
    ? `${what} sudah SIAP DIAMBIL di ${store}.`
    : `${what} sudah selesai dan SIAP DIAMBIL. Silakan diambil di toko ${store}.`;
}

/** What the customer will read on the bill, tax and discounts included. */
export function moneyLine(
  order: Pick<ServiceOrder, 'kind' | 'details_json' | 'paid_full_at' | 'prepaid_sale_id'>,
  payment: Pick<ServiceOrderPaymentState, 'status' | 'billedTotal' | 'paidAmount' | 'dueAmount' | 'overpaidAmount'>,
): string | null {
  const { status, billedTotal, paidAmount, dueAmount, overpaidAmount } = payment;
  const total = `Total: ${formatRupiah(billedTotal)}`;
  if (order.paid_full_at !== null || order.prepaid_sale_id !== null) {
    const paid = `${total} | Sudah dibayar: ${formatRupiah(paidAmount)}`;
    if (status === 'PAID') return `${total} | LUNAS`;
    if (dueAmount > 0) return `${paid} | Kurang bayar: ${formatRupiah(dueAmount)}`;
    if (overpaidAmount > 0) return `${paid} | Lebih bayar: ${formatRupiah(overpaidAmount)}`;
  }
  const free = freeText(order);
  if (billedTotal === 0 && free === '') return null;
  const deposit = paidAmount > 0 ? ` | DP: ${formatRupiah(paidAmount)} | Sisa: ${formatRupiah(dueAmount)}` : '';
  return `${total}${free}${deposit}`;
}

function freeText(order: Pick<ServiceOrder, 'kind' | 'details_json'>): string {
  if (order.kind === 'WORKSHOP' && workshopDetails(order).freeService) return ' (servis gratis)';
  return order.kind === 'CARWASH' && isFreeWash(order) ? ' (cuci gratis)' : '';
}
