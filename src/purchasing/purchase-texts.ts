import { formatLongDate } from '../core/due-dates.ts';
import type { PayableRow } from './payable-rows.ts';

const paymentTypeLabels: Readonly<Record<string, string>> = {
  CASH: 'Lunas',
  CREDIT: 'Utang (tempo)',
  INVOICE: 'Tunggu faktur',
};

/** How a delivery is paid. What another version of the app wrote is shown as it is, here and below. */
export const paymentTypeLabel = (type: string): string => paymentTypeLabels[type] ?? type;

const payableStatusWords: Readonly<Record<string, string>> = {
  OPEN: 'Belum lunas',
  PAID: 'Lunas',
  CANCELLED: 'Dibatalkan',
};

export const payableStatusWord = (status: string): string => payableStatusWords[status] ?? status;

/** "Jatuh tempo 5 Januari 2024", "Lewat 4 hari" or "Lunas" */
export function payableStatusLabel({ status, dueDate, daysOverdue }: PayableRow): string {
  if (status !== 'OPEN') return payableStatusWord(status);
  if (!dueDate) return 'Tanpa jatuh tempo';
  return daysOverdue > 0 ? `Lewat ${daysOverdue} hari` : `Jatuh tempo ${formatLongDate(dueDate)}`;
}

const accountTypeLabels: Readonly<Record<string, string>> = {
  CASH_DRAWER: 'Laci kasir',
  CASH: 'Kas',
  BANK: 'Bank',
  EWALLET: 'Dompet digital',
};

/** "BCA (Bank)" */
export const accountLabel = ({ name, type }: { name: string; type: string }): string =>
  `${name} (${accountTypeLabels[type] ?? type})`;
