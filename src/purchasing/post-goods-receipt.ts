import { requirePermission } from '../core/access.ts';
import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { insertRow } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { isoDatePlusDays } from '../core/due-dates.ts';
import { invalidError } from '../core/errors.ts';
import { currentLocationId } from '../core/location.ts';
import { nextDocumentNumber } from '../core/numbers.ts';
import type { RequestContext } from '../core/request-context.ts';
import { trimOrNull } from '../core/texts.ts';
import { nowIso } from '../core/time.ts';
import { fieldError } from './field-error.ts';
import { type PartsArrivedNotice, tellOfArrival } from './goods-arrival.ts';
import { computeGoodsReceiptCosts, goodMilli } from './goods-receipt-costs.ts';
import { type GoodsReceiptInput, validateGoodsReceiptInput } from './goods-receipt-input.ts';
import {
  becomePurchase,
  openPurchasePayable,
  payCashPurchase,
  payPartNow,
  requirePaymentAccount,
} from './receipt-money.ts';
import { deliveredGoods, stockGoods } from './receipt-stock.ts';
import { requireSupplier } from './supplier-records.ts';

interface StoredResult {
  receiptId: string;
  number: string;
  total: number;
  taxTotal: number;
  paidNow: number;
  /** What is still owed for it. */
  outstanding: number;
}

export interface GoodsReceiptPostResult extends StoredResult {
  partsArrived: PartsArrivedNotice[];
}

/** Takes a delivery in: goods into the stock, their costs into the averages, and its money out of an account or owed. */
export function postGoodsReceipt(context: RequestContext, input: GoodsReceiptInput): GoodsReceiptPostResult {
  const { database } = context;
  const { id, paidNow, paymentType } = input;
  if (paidNow !== 0) requirePermission(context, 'finance.manage');
  validateGoodsReceiptInput(input);
  if (paidNow < 0) throw fieldError('amount', 'Nominal harus lebih dari 0');
  if (paidNow > 0 && paymentType !== 'CREDIT') throw invalidError('Bayar sebagian hanya untuk pembelian utang');
  return runInTransaction(database, () => {
    const partsArrived = findPosted(database, id) ? [] : post(context, input);
    return { ...(findPosted(database, id) as StoredResult), partsArrived };
  });
}

/** Asked by a form that comes back after its page was lost, maybe while the answer to its posting was on the way. */
export const isReceiptPosted = ({ database }: RequestContext, receiptId: string): boolean =>
  findPosted(database, receiptId) !== null;

export interface ReceiptOfBill {
  number: string;
  at: string;
}

/** The newest delivery that came on the same bill. It may come in parts, so that only who enters it can tell. */
export function findReceiptOfBill(
  { database }: RequestContext,
  { id, supplierId, supplierInvoiceNo }: GoodsReceiptInput,
): ReceiptOfBill | null {
  return database.selectOne(
    `SELECT number, at FROM goods_receipts
     WHERE supplier_id = ? AND supplier_invoice_no = ? COLLATE NOCASE AND id <> ? ORDER BY at DESC LIMIT 1`,
    [supplierId, trimOrNull(supplierInvoiceNo), id],
  );
}

const findPosted = (database: AppDatabase, receiptId: string): StoredResult | null =>
  database.selectOne(
    `SELECT g.id AS receiptId, g.number, g.total, g.tax_total AS taxTotal, coalesce(p.paid_amount, 0) AS paidNow,
       coalesce(p.amount - p.paid_amount, 0) AS outstanding
     FROM goods_receipts g LEFT JOIN payables p ON p.receipt_id = g.id WHERE g.id = ?`,
    [receiptId],
  );

function post(context: RequestContext, input: GoodsReceiptInput): PartsArrivedNotice[] {
  const { database, session } = context;
  const { id, lines, discount, extraCost, paymentType, tax } = input;
  const supplier = requireSupplier(database, input.supplierId);
  const at = nowIso();
  const locationId = currentLocationId(database);
  const goods = lines.map((line) => deliveredGoods(database, line));
  const costing = computeGoodsReceiptCosts(goods, input);
  const isCredit = paymentType === 'CREDIT';
  const accountId = isCredit ? null : requirePaymentAccount(database, input.accountId);
  const dueDate = isCredit ? input.dueDate || isoDatePlusDays(at, supplier.payment_term_days) : null;
  const supplierInvoiceNo = trimOrNull(input.supplierInvoiceNo);
  const { subtotal, total, taxTotal } = costing;
  const receipt = { id, number: nextDocumentNumber(database, 'GR'), at, locationId, supplier, total };
  const { number } = receipt;
  insertRow(database, 'goods_receipts', {
    id,
    number,
    supplier_id: supplier.id,
    location_id: locationId,
    at,
    supplier_invoice_no: supplierInvoiceNo,
    subtotal,
    discount,
    extra_cost: extraCost,
    tax_total: taxTotal,
    total,
    payment_type: paymentType,
    account_id: accountId,
    due_date: dueDate,
    note: trimOrNull(input.note),
    user_id: session.userId,
    created_at: at,
    updated_at: at,
  });
  stockGoods(context, receipt, costing, lines);
  if (accountId !== null && input.paidBeforeId) becomePurchase(database, input.paidBeforeId, receipt);
  else if (accountId !== null) payCashPurchase(context, receipt, accountId, input.drawerId);
  const payableId = isCredit ? openPurchasePayable(database, receipt, dueDate, supplierInvoiceNo) : null;
  const summary = { subtotal, discount, extraCost, taxTotal, tax, total, paymentType, accountId, dueDate };
  writeAuditLog(database, session.userId, 'CREATE', 'goods_receipts', {
    entityId: id,
    after: {
      number,
      supplier: supplier.name,
      poId: null,
      ...summary,
      lines: lines.map(({ lots, ...line }) => line),
      invoiceTotal: null,
      invoiceDiff: null,
      poTotal: null,
    },
  });
  const stocked = costing.lines
    .map((line, index) => ({ variantId: lines[index]?.variantId as string, qtyMilli: goodMilli(line) }))
    .filter(({ qtyMilli }) => qtyMilli > 0);
  const arrival = { receiptId: id, receiptNumber: number, locationId, at, goods: stocked };
  const partsArrived = tellOfArrival(context, arrival);
  if (input.paidNow > 0) payPartNow(context, input, payableId);
  return partsArrived;
}
