import type { PaymentMethod } from '../cash/payment-methods.ts';
import { sumOf } from '../core/sum-of.ts';

/** Money that a customer hands over, change included. */
export interface PaymentInput {
  method: PaymentMethod;
  amount: number;
  /** Such as the number of a transfer. */
  reference?: string | null;
  /** VERIFIED when the cashier has seen the money arrive; without it the store's settings decide. */
  verificationStatus?: 'VERIFIED' | 'PENDING' | null;
}

type Tendered = Pick<PaymentInput, 'method' | 'amount'>;

export interface TenderSummary {
  tendered: number;
  /** What the sale keeps; above its total only when too much came in without cash. */
  applied: number;
  change: number;
  due: number;
}

/** Change is paid out of cash alone. */
export function computeTender(total: number, payments: readonly Tendered[]): TenderSummary {
  const tendered = amountOf(payments);
  const cash = amountOf(payments.filter(({ method }) => method === 'CASH'));
  const change = Math.min(Math.max(0, tendered - total), cash);
  const applied = tendered - change;
  return { tendered, applied, change, due: Math.max(0, total - applied) };
}

/** Adds to each payment what the store keeps of it: the cash that came first pays the change. */
export function withoutChange<Payment extends Tendered>(
  payments: readonly Payment[],
  change: number,
): (Payment & { kept: number })[] {
  let left = change;
  return payments.map((payment) => {
    const returned = payment.method === 'CASH' ? Math.min(left, payment.amount) : 0;
    left -= returned;
    return { ...payment, kept: payment.amount - returned };
  });
}

export const storeCreditUsed = (payments: readonly Tendered[]): number =>
  amountOf(payments.filter(({ method }) => method === 'STORE_CREDIT'));

const amountOf = (payments: readonly Tendered[]): number => sumOf(payments.map(({ amount }) => amount));
