import type { DiscountValue } from '../catalog/pricing/cart-totals.ts';
import { scaleMilli } from '../catalog/quantities.ts';
import { formatQtyMilli, formatRupiah } from '../core/formats.ts';
import { isClosed } from '../core/order-statuses.ts';
import type { Row } from '../core/schema/contract.ts';

/** What a service order costs by now and what has been paid for it. */
export interface OrderPaymentSummary {
  /** "PREPAID" when a sale paid the order beforehand, "DEPOSIT" while money is only held for it. */
  mode: string;
  status: 'PAID' | 'NONE' | 'OVERPAID' | 'UNPAID' | 'PARTIAL';
  /** With tax, if there is any. */
  billedTotal: number;
  hasTax: boolean;
  paidAmount: number;
  dueAmount: number;
  overpaidAmount: number;
  /** Nothing was due at some time, whatever has changed since. */
  paidInFull: boolean;
  prepaidSale: object | null;
  /** What the order lost and what it gained after that sale. */
  reductions: readonly { name: string; qtyMilli: number; amount: number }[];
  extraLines: readonly Pick<Row<'service_order_lines'>, 'description' | 'qty_milli' | 'unit_price'>[];
}

/** What customers can have for the money that they paid too much. */
export const excessLabels = {
  STORE_CREDIT: 'Simpan sebagai saldo pelanggan',
  CASH: 'Kembalikan tunai',
  TRANSFER: 'Kembalikan lewat transfer',
} as const;

export type ExcessMethod = keyof typeof excessLabels;

/** A discount on a whole order; without a value it takes an earlier one away. */
export interface OrderDiscount {
  discount: DiscountValue | null;
  reason: string | null;
}

/** The state of the payment in a few words, and how alarming it is; null when there is nothing to say. */
export function paymentBadge({ status, paidInFull, dueAmount, overpaidAmount }: OrderPaymentSummary) {
  // A deposit for an order that costs nothing yet leaves nothing due.
  const text = (label: string, amount: number) => (amount >= 1 ? `${label} ${formatRupiah(amount)}` : label);
  if (status === 'NONE') return null;
  if (status === 'PAID') return { text: 'LUNAS', tone: 'success' } as const;
  if (status === 'OVERPAID') return { text: text('Lebih bayar', overpaidAmount), tone: 'info' } as const;
  if (status === 'PARTIAL' && paidInFull) return { text: text('Kurang bayar', dueAmount), tone: 'owed' } as const;
  return { text: text('Belum lunas', dueAmount), tone: 'owed' } as const;
}

/** "Total (termasuk pajak)" */
export const withTax = (label: string, hasTax: boolean): string => (hasTax ? `${label} (termasuk pajak)` : label);

interface PaymentRow {
  label: string;
  value: string;
  strong?: boolean;
}

/** From the bill down to what is left of it. */
export function orderPaymentRows(payment: OrderPaymentSummary): PaymentRow[] {
  const { billedTotal, hasTax, paidAmount, dueAmount, overpaidAmount, paidInFull, reductions, extraLines } = payment;
  const rows: PaymentRow[] = [];
  if (billedTotal > 0) rows.push({ label: withTax('Tagihan', hasTax), value: formatRupiah(billedTotal) });
  if (paidAmount > 0) rows.push({ label: paidLabel(payment), value: formatRupiah(paidAmount) });
  for (const { name, qtyMilli, amount } of reductions) {
    rows.push({ label: `${name} berkurang ${formatQtyMilli(qtyMilli)}`, value: `-${formatRupiah(amount)}` });
  }
  for (const { description, qty_milli, unit_price } of extraLines) {
    rows.push({
      label: `${description} bertambah ${formatQtyMilli(qty_milli)}`,
      value: `+${formatRupiah(scaleMilli(unit_price, qty_milli))}`,
    });
  }
  if (dueAmount > 0) {
    const label = paidAmount <= 0 ? 'Belum dibayar' : paidInFull ? 'Kurang bayar' : 'Sisa bayar';
    rows.push({ label, value: formatRupiah(dueAmount), strong: true });
  }
  if (overpaidAmount > 0) rows.push({ label: 'Lebih bayar', value: formatRupiah(overpaidAmount), strong: true });
  return rows;
}

function paidLabel({ prepaidSale, mode, status }: OrderPaymentSummary): string {
  if (prepaidSale) return 'Dibayar lunas';
  return mode === 'DEPOSIT' && status !== 'PAID' ? 'Uang muka (DP)' : 'Dibayar';
}

type Order = Pick<Row<'service_orders'>, 'kind' | 'status'>;

/** Says when the difference is settled, while an order that was paid in full has one. */
export function orderDifferenceNote({ kind, status }: Order, payment: OrderPaymentSummary): string | null {
  const { dueAmount, overpaidAmount, paidInFull } = payment;
  if (isClosed(status) || !paidInFull || (dueAmount <= 0 && overpaidAmount <= 0)) return null;
  return kind === 'WORKSHOP' || kind === 'CARWASH'
    ? 'Layanan berubah setelah dibayar — selisihnya diselesaikan saat kendaraan diambil.'
    : 'Berat atau layanan berubah setelah dibayar — selisihnya diselesaikan saat cucian diambil.';
}

/** What a full stamp card gives, as the bill names it. */
export const freeServiceLabel = (kind: string): string =>
  kind === 'WORKSHOP' ? 'Servis gratis (kartu cap)' : 'Cuci gratis (kartu cuci)';
