import { paymentMethodLabel } from '../cash/payment-methods.ts';
import { formatDayMonthTime } from '../core/dates.ts';
import { formatQtyMilli, formatRupiah } from '../core/formats.ts';
import type { SaleRefund } from './sale-detail.ts';
import type { TransactionRow } from './transaction-list.ts';

export const voidAsked = 'minta dibatalkan';

/** "5 Jan 08:02 · Budi · Tunai + Transfer · perlu cek", below the number of a listed sale. */
export function transactionDetails(sale: TransactionRow): string {
  const { at, name, methods, needsCheck, isVoidRequested, isVoided, refundedTotal } = sale;
  const labels = new Set(methods.map(paymentMethodLabel));
  const parts = [formatDayMonthTime(at), name ?? '-', [...labels].join(' + ')];
  if (needsCheck) parts.push('perlu cek');
  if (isVoidRequested) parts.push(voidAsked);
  if (isVoided) parts.push('dibatalkan');
  else if (refundedTotal > 0) parts.push(`diretur ${formatRupiah(refundedTotal)}`);
  return parts.filter((part) => part !== '').join(' · ');
}

/** Nobody looks at more of them at once, and in a shop that never did there may be thousands. */
export const mostThatWait = 100;

/** "12", or "99+" */
export const waitingCountText = (count: number): string => (count < mostThatWait ? `${count}` : `${mostThatWait - 1}+`);

/** What stands below the number and the amount of a return. */
export function refundDetails({ at, method, receivableCredit, reason, items }: SaleRefund): string {
  const parts = [formatDayMonthTime(at), paymentMethodLabel(method)];
  if (receivableCredit > 0) parts.push(`memotong piutang ${formatRupiah(receivableCredit)}`);
  parts.push(reason);
  for (const { name, qtyMilli, restock } of items) {
    parts.push(`${name} ×${formatQtyMilli(qtyMilli)}${restock ? '' : ' (tidak kembali ke stok)'}`);
  }
  return parts.join(' · ');
}
