import type { Row } from '../../core/schema/contract.ts';
import type { OrderPaymentSummary } from '../../pos/order-payment-summary.ts';
import type { OrderLine, ServiceOrder } from '../order-records.ts';

/** What an order costs by now, and how much of that is paid. */
export interface ServiceOrderPaymentState extends OrderPaymentSummary {
  /** Nothing to pay, paid at the pickup, a deposit until then, or a sale that paid everything beforehand. */
  mode: 'NONE' | 'DONE' | 'DEPOSIT' | 'PREPAID';
  manualDiscountAmount: number;
  freeServiceAmount: number;
  /** The part of the deposit that the bill takes. */
  depositUsed: number;
  /** What packages of laundry pay, in thousandths. */
  quotaQtyMilli: number;
  /** What was added after the sale that paid beforehand. */
  extrasAmount: number;
  prepaidSale: PrepaidSaleRef | null;
  extraLines: readonly OrderLine[];
  reductions: readonly PrepaidReduction[];
}

export interface PrepaidSaleRef {
  id: string;
  number: string;
  grandTotal: number;
}

export const saleRefOf = ({ id, number, grand_total }: Row<'sales'>): PrepaidSaleRef => ({
  id,
  number,
  grandTotal: grand_total,
});

/** Something that was paid beforehand and has left the order since. */
interface PrepaidReduction {
  saleItemId: string;
  name: string;
  qtyMilli: number;
  amount: number;
}

type Figures = Pick<ServiceOrderPaymentState, 'mode' | 'billedTotal' | 'paidAmount' | 'dueAmount'> &
  Partial<ServiceOrderPaymentState>;

export function paymentStateOf({ paid_full_at }: Pick<ServiceOrder, 'paid_full_at'>, figures: Figures) {
  const state: Omit<ServiceOrderPaymentState, 'status'> = {
    hasTax: false,
    overpaidAmount: 0,
    manualDiscountAmount: 0,
    freeServiceAmount: 0,
    depositUsed: 0,
    quotaQtyMilli: 0,
    extrasAmount: 0,
    prepaidSale: null,
    extraLines: [],
    reductions: [],
    ...figures,
    paidInFull: paid_full_at !== null,
  };
  return { ...state, status: figures.status ?? statusOf(state) };
}

function statusOf({
  billedTotal,
  paidAmount,
  dueAmount,
  overpaidAmount,
}: Omit<ServiceOrderPaymentState, 'status'>): ServiceOrderPaymentState['status'] {
  if (dueAmount > 0) return paidAmount > 0 ? 'PARTIAL' : 'UNPAID';
  if (overpaidAmount > 0) return 'OVERPAID';
  return billedTotal > 0 || paidAmount > 0 ? 'PAID' : 'NONE';
}
