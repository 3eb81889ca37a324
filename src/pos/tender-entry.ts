import type { PaymentMethod } from '../cash/payment-methods.ts';
import { amountFromField } from '../core/formats.ts';
import { sumOf } from '../core/sum-of.ts';
import type { CartBill } from './cart-payment.ts';
import { computeTender, type PaymentInput } from './tender.ts';

/** One way in which a customer pays, as the cashier enters it. */
export interface PaymentTender {
  method: PaymentMethod;
  /** The text of a money field. */
  amount: string;
}

/** In Rupiah. */
const largestNote = 100_000;

/** Nobody hands over a note too many: what gives so much change is a code that a slow scanner has typed. */
export const isLikelyChange = (change: number): boolean => change < largestNote;

/** The exact amount, and the round ones with which people are likely to pay it. */
export function quickCashAmounts(due: number): number[] {
  const roundedUp = (unit: number) => Math.ceil(due / unit) * unit;
  return [...new Set([due, roundedUp(10_000), roundedUp(50_000), largestNote])].filter((amount) => amount >= due);
}

/** What the tenders pay. An empty last one takes the rest; an empty one before it pays nothing, nor does a typed 0. */
function paymentsFromTenders(tenders: readonly PaymentTender[], due: number, received: boolean): PaymentInput[] {
  const payments: PaymentInput[] = [];
  let remaining = due;
  for (const [index, { method, amount: text }] of tenders.entries()) {
    const amount = text === '' && index === tenders.length - 1 ? remaining : amountFromField(text);
    if (amount < 1) continue;
    const verificationStatus = method === 'CASH' ? null : received ? 'VERIFIED' : 'PENDING';
    payments.push({ method, amount, verificationStatus });
    remaining -= amount;
  }
  return payments;
}

export interface PaymentEntry {
  tenders: readonly PaymentTender[];
  /** Null until somebody has decided it. */
  usesCredit: boolean | null;
  /** The money that isn't cash has arrived. */
  received: boolean;
  /** What is missing becomes a debt. */
  paysLater: boolean;
}

/** Before anything is entered. */
export const emptyPayment = ({ checksLater }: Pick<CartBill, 'checksLater'>): PaymentEntry => ({
  tenders: [{ method: 'CASH', amount: '' }],
  usesCredit: null,
  received: !checksLater,
  paysLater: false,
});

/** Nobody has said how the customer pays: cash is only what the fields begin with. */
const isUntouched = ({ tenders, paysLater }: PaymentEntry): boolean =>
  !paysLater && tenders.every(({ method, amount }) => method === 'CASH' && amount === '');

/** The balance would pay most of it and nobody has thought of that, or somebody would owe money beside a balance. */
export function overlooksCredit(bill: PayableBill, entry: PaymentEntry): boolean {
  const { total, credit } = bill;
  if (total === 0 || credit === 0 || entry.usesCredit !== null) return false;
  return entry.paysLater ? enteredPayment(bill, entry).missing > 0 : 2 * credit >= total && isUntouched(entry);
}

/** With the balance. Of a rest somebody has to say how it is paid: an empty field would call it cash. */
export const withCredit = (
  { total, credit }: Pick<CartBill, 'total' | 'credit'>,
  entry: PaymentEntry,
): PaymentEntry => ({
  ...entry,
  usesCredit: true,
  ...(credit < total && isUntouched(entry) && { tenders: [{ method: 'CASH', amount: '0' }] }),
});

export type EnteredPayment = ReturnType<typeof enteredPayment>;

type PayableBill = Pick<CartBill, 'total' | 'credit' | 'mayPayLater'>;

/** What the cashier's entries come to. */
export function enteredPayment(
  { total, credit, mayPayLater }: PayableBill,
  { tenders, usesCredit, received, paysLater }: PaymentEntry,
) {
  const becomesDebt = mayPayLater && paysLater;
  // Whoever pays later leaves the field empty, and that must not count as the rest in cash.
  const filled = becomesDebt ? tenders.filter(({ amount }) => amountFromField(amount) > 0) : tenders;
  const creditUsed = usesCredit ? Math.min(credit, total) : 0;
  const due = total - creditUsed;
  // What was typed before the balance paid everything is no longer asked for.
  const payments = due > 0 ? paymentsFromTenders(filled, due, received) : [];
  const { change, due: missing } = computeTender(due, payments);
  if (creditUsed > 0) payments.unshift({ method: 'STORE_CREDIT', amount: creditUsed });
  return { creditUsed, due, payments, change, missing, becomesDebt, isEnough: missing === 0 || becomesDebt };
}

/** Nothing is missing beside the balance, and nothing that was handed over has to go back first. */
export function isPaidWithCredit(bill: PayableBill, entry: PaymentEntry): boolean {
  const { due, isEnough } = enteredPayment(bill, entry);
  return isEnough && sumOf(entry.tenders.map(({ amount }) => amountFromField(amount))) <= due;
}
