import { daysOverdue, formatLongDate } from './due-dates.ts';
import { formatRupiah } from './formats.ts';

/** What a customer owes the store, or the store a supplier. */
export interface Debt {
  number: string;
  at: string;
  amount: number;
  paidAmount: number;
  /** "OPEN" until all is paid, "PAID" from then on, and "CANCELLED" when nothing is owed any more. */
  status: string;
  dueDate: string | null;
  /** 0 also for what is no longer owed. */
  daysOverdue: number;
}

/** What was paid of a debt at one time. */
export interface DebtPayment {
  id: string;
  at: string;
  amount: number;
  note: string | null;
  accountName: string | null;
  userName: string | null;
}

export const withDaysOverdue = <Stored extends Omit<Debt, 'daysOverdue'>>(debt: Stored): Stored & Debt => ({
  ...debt,
  daysOverdue: debt.status === 'OPEN' ? Math.max(0, daysOverdue(debt.dueDate)) : 0,
});

/** What lists of debts can be narrowed to. */
export const debtTabs = {
  OPEN: 'Belum lunas',
  OVERDUE: 'Lewat jatuh tempo',
  PAID: 'Lunas',
  ALL: 'Semua',
} as const;

export type DebtTab = keyof typeof debtTabs;

const statusWords: Readonly<Record<string, string>> = {
  OPEN: 'Belum lunas',
  PAID: 'Lunas',
  CANCELLED: 'Dibatalkan',
};

/** What another version of the app wrote is shown as it is. */
export const debtStatusWord = (status: string): string => statusWords[status] ?? status;

/** "Jatuh tempo 5 Januari 2024", "Lewat 4 hari" or "Lunas" */
export function debtStatusLabel({ status, dueDate, daysOverdue: days }: Debt): string {
  if (status !== 'OPEN') return debtStatusWord(status);
  if (!dueDate) return 'Tanpa jatuh tempo';
  return days > 0 ? `Lewat ${days} hari` : `Jatuh tempo ${formatLongDate(dueDate)}`;
}

/** What stands below the amount while somebody types a payment; `debtWord` names what is paid off. */
export function debtPaymentHint(entered: number, rest: number, debtWord: 'piutang' | 'utang'): string | undefined {
  if (entered > rest) return `Melebihi sisa ${debtWord}`;
  return entered > 0 && entered < rest ? `Sisa setelah ini ${formatRupiah(rest - entered)}` : undefined;
}
