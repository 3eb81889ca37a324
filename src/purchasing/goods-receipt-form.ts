import { isoDatePlusDays } from '../core/due-dates.ts';
import { AppError, errorMessageText } from '../core/errors.ts';
import { amountFromField } from '../core/formats.ts';
import { percentTextToBps } from '../core/percent-text.ts';
import { sumOf } from '../core/sum-of.ts';
import { nowIso } from '../core/time.ts';
import { computeGoodsReceiptCosts, type GoodsReceiptCosting } from './goods-receipt-costs.ts';
import {
  type GoodsReceiptInput,
  type PurchasePayment,
  type PurchaseTax,
  validateGoodsReceiptInput,
} from './goods-receipt-input.ts';
import { deliveredGoodsOf, type GoodsReceiptFormLine, lineAmount, lineInputFromForm } from './goods-receipt-line.ts';

/** What is filled in while goods are unpacked. Texts are as they were typed. */
export interface GoodsReceiptForm {
  /** The receipt will have it. */
  id: string;
  supplier: FormSupplier | null;
  lines: GoodsReceiptFormLine[];
  discount: string;
  extraCost: string;
  taxMode: PurchaseTax['mode'];
  taxRate: string;
  supplierInvoiceNo: string;
  note: string;
  paymentType: PurchasePayment;
  /** What somebody has said of the payment stays, whoever turns out to deliver. */
  paymentSetByHand?: boolean;
  accountId: string | null;
  drawerId?: string | null;
  /** Null follows the supplier's term. */
  dueDate: string | null;
  paysPartNow: boolean;
  paidNow: string;
}

export interface FormSupplier {
  id: string;
  code: string | null;
  name: string;
  paymentTermDays: number;
}

export function goodsReceiptInputFromForm(form: GoodsReceiptForm): GoodsReceiptInput {
  const { id, supplier, lines, taxMode, taxRate, supplierInvoiceNo, note, paymentType, accountId, dueDate } = form;
  const isCredit = paymentType === 'CREDIT';
  return {
    id,
    supplierId: supplier?.id ?? '',
    paymentType,
    lines: lines.map(lineInputFromForm),
    accountId: !isCredit || form.paysPartNow ? accountId : null,
    drawerId: form.drawerId,
    dueDate: isCredit ? dueDate : null,
    supplierInvoiceNo,
    discount: amountFromField(form.discount),
    extraCost: amountFromField(form.extraCost),
    note,
    tax: taxMode === 'NONE' ? null : { mode: taxMode, rateBps: percentTextToBps(taxRate) ?? -1 },
    paidNow: isCredit && form.paysPartNow ? amountFromField(form.paidNow) : 0,
  };
}

export interface GoodsReceiptPreview {
  /** Null until there is enough to work with, and while something is wrong. */
  costing: GoodsReceiptCosting | null;
  problem: string | null;
  subtotal: number;
  total: number;
}

/** What the delivery will cost as it stands now. Works it out on the spot, so that it keeps up with every key. */
export function previewGoodsReceipt(form: GoodsReceiptForm): GoodsReceiptPreview {
  const { supplier, lines } = form;
  const subtotal = sumOf(lines.map(lineAmount));
  const unfinished = { costing: null, problem: null, subtotal, total: subtotal };
  if (!supplier || lines.length === 0) return unfinished;
  try {
    const input = goodsReceiptInputFromForm(form);
    validateGoodsReceiptInput(input);
    const costing = computeGoodsReceiptCosts(lines.map(deliveredGoodsOf), input);
    return { costing, problem: null, subtotal: costing.subtotal, total: costing.total };
  } catch (error) {
    if (error instanceof AppError) return { ...unfinished, problem: errorMessageText(error) };
    throw error;
  }
}

/** When a credit purchase is due; null while nobody knows. */
export const dueDateOf = ({ dueDate, supplier }: GoodsReceiptForm): string | null =>
  dueDate ?? (supplier && isoDatePlusDays(nowIso(), supplier.paymentTermDays));
