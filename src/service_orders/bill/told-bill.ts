import * as v from 'valibot';
import type { AppDatabase } from '../../core/database/database.ts';
import { updateWhere } from '../../core/database/rows.ts';
import { formatRupiah } from '../../core/formats.ts';
import { stableTextId } from '../../core/ids.ts';
import { readJson, wholeNumber } from '../../core/json.ts';
import { freeServiceLabel } from '../../pos/order-payment-summary.ts';
import { allAnswers, type LineApproval } from '../line-approvals.ts';
import { getServiceOrderRow, type OrderLine, type ServiceOrder, serviceOrderLines } from '../order-records.ts';
import { splitLinesByApproval } from './billable-lines.ts';
import { estimateTotalOfLines } from './line-totals.ts';
import type { ServiceOrderPaymentState } from './payment-state.ts';

/** What a customer was told to pay, and why that isn't the sum of the lines. */
export interface ToldBill
  extends Pick<
    ServiceOrderPaymentState,
    | 'mode'
    | 'status'
    | 'paidInFull'
    | 'billedTotal'
    | 'paidAmount'
    | 'dueAmount'
    | 'overpaidAmount'
    | 'freeServiceAmount'
    | 'manualDiscountAmount'
  > {
  /** For what came back since. */
  returnedAmount?: number;
}

const toldBillShape = v.object({
  mode: v.picklist(['NONE', 'DONE', 'DEPOSIT', 'PREPAID']),
  status: v.picklist(['PAID', 'NONE', 'OVERPAID', 'UNPAID', 'PARTIAL']),
  paidInFull: v.boolean(),
  billedTotal: wholeNumber,
  paidAmount: wholeNumber,
  dueAmount: wholeNumber,
  overpaidAmount: wholeNumber,
  freeServiceAmount: wholeNumber,
  manualDiscountAmount: wholeNumber,
  returnedAmount: v.fallback(wholeNumber, 0),
});

/** Keeps with the order what its customer has just been told, since their page can't work out a bill. */
export function keepToldBill(database: AppDatabase, orderId: string, payment: ToldBill): void {
  const order = getServiceOrderRow(database, orderId);
  const restsOn = whatBillRestsOn(order, serviceOrderLines(database, orderId), allAnswers(database, [orderId]));
  const told_bill = JSON.stringify({ ...v.parse(toldBillShape, payment), restsOn });
  if (told_bill !== order.told_bill) updateWhere(database, 'service_orders', { told_bill }, 'id = ?', [orderId]);
}

/** Null once something has changed since. */
export function toldBill(
  order: ServiceOrder,
  lines: readonly OrderLine[],
  approvals: readonly LineApproval[],
): ToldBill | null {
  const told = readJson(order.told_bill, v.object({ ...toldBillShape.entries, restsOn: v.string() }));
  if (told?.restsOn !== whatBillRestsOn(order, lines, approvals)) return null;
  if (order.status !== 'PICKED_UP') return told;
  // Version 0.3.0 keeps of what was paid only the deposit.
  return { ...told, mode: 'DONE', paidAmount: told.paidAmount === told.billedTotal ? told.paidAmount : 0 };
}

function whatBillRestsOn(
  { kind, status, deposit_amount, paid_full_at }: ServiceOrder,
  lines: readonly OrderLine[],
  approvals: readonly LineApproval[],
): string {
  const { billed } = splitLinesByApproval(kind, lines, approvals);
  const prices = lines
    .filter(({ id }) => billed.includes(id))
    .map(({ id, qty_milli, unit_price }) => `${id} ${qty_milli} ${unit_price}`);
  return stableTextId([status, deposit_amount, paid_full_at, ...prices.sort()].join('|'));
}

interface BillRow {
  label: string;
  value: string;
  bold: boolean;
}

/** From the sum of the lines to what is left to pay. */
export function billRows(kind: string, lines: readonly OrderLine[], bill: ToldBill): BillRow[] {
  const { billedTotal, freeServiceAmount, manualDiscountAmount, returnedAmount = 0 } = bill;
  const isOtherTotal = lines.length > 0 && billedTotal !== estimateTotalOfLines(lines);
  return [
    ...row(freeServiceLabel(kind), -freeServiceAmount),
    ...row('Diskon', -manualDiscountAmount),
    ...row('Retur', -returnedAmount),
    ...(isOtherTotal ? [{ label: 'Total tagihan', value: formatRupiah(billedTotal), bold: true }] : []),
    ...paidRows(bill),
  ];
}

/** How a bill was paid, as papers and the customer's page say it. */
export function paidRows(bill: ToldBill): BillRow[] {
  const { mode, status, paidInFull, paidAmount, dueAmount, overpaidAmount } = bill;
  return [
    ...row(mode === 'DEPOSIT' && status !== 'PAID' ? 'DP' : 'Dibayar', paidAmount),
    ...(paidAmount > 0 || mode === 'DONE' ? row(paidInFull ? 'Kurang bayar' : 'Sisa bayar', dueAmount, true) : []),
    ...row('Lebih bayar', overpaidAmount, true),
  ];
}

const row = (label: string, amount: number, bold = false): BillRow[] =>
  amount === 0 ? [] : [{ label, value: formatRupiah(amount), bold }];
