import { recordAccountTransaction } from '../cash/account-transactions.ts';
import { requirePayingAccount } from '../cash/cash-accounts.ts';
import { bookExpenseOnDrawer } from '../cash/drawer-expenses.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { insertRow } from '../core/database/rows.ts';
import { invalidError } from '../core/errors.ts';
import { uuidV7 } from '../core/ids.ts';
import { nextDocumentNumber } from '../core/numbers.ts';
import type { RequestContext } from '../core/request-context.ts';
import { fieldError } from './field-error.ts';
import type { GoodsReceiptInput } from './goods-receipt-input.ts';
import { payPayable } from './payable-payments.ts';
import type { PostedReceipt } from './receipt-stock.ts';

export function requirePaymentAccount(database: AppDatabase, accountId: string | null): string {
  if (!accountId) throw invalidError('Pilih akun kas/bank', 'accountId');
  requirePayingAccount(database, accountId);
  return accountId;
}

export function payCashPurchase(
  context: RequestContext,
  receipt: PostedReceipt,
  accountId: string,
  drawerId: string | null = null,
): void {
  const { id, number, at, supplier, total: amount } = receipt;
  if (amount === 0) return;
  const note = `Pembelian ${number} - ${supplier.name}`;
  const entryId = uuidV7();
  recordAccountTransaction(context.database, {
    id: entryId,
    accountId,
    direction: 'OUT',
    amount,
    at,
    category: 'PURCHASE',
    refType: 'goods_receipt',
    refId: id,
    userId: context.session.userId,
    note,
  });
  const otherWay = '. Pilih akun lain, atau "Utang (tempo)" bila belum dibayar.';
  bookExpenseOnDrawer(context, { id: entryId, accountId, drawerId, amount, at, reason: note }, otherWay);
}

/** Notes what the store owes for a delivery, and gives the payable's id; null when it was free. */
export function openPurchasePayable(
  database: AppDatabase,
  { id: receiptId, number, at, supplier, total }: PostedReceipt,
  dueDate: string | null,
  supplierInvoiceNo: string | null,
): string | null {
  if (total === 0) return null;
  const id = uuidV7();
  insertRow(database, 'payables', {
    id,
    number: nextDocumentNumber(database, 'AP'),
    supplier_id: supplier.id,
    receipt_id: receiptId,
    at,
    due_date: dueDate,
    amount: total,
    note: `Pembelian ${number}${supplierInvoiceNo ? ` (faktur ${supplierInvoiceNo})` : ''}`,
    created_at: at,
    updated_at: at,
  });
  return id;
}

/** A down payment on what has just become owed. */
export function payPartNow(
  context: RequestContext,
  { paidNow, accountId, drawerId = null }: GoodsReceiptInput,
  payableId: string | null,
): void {
  if (payableId === null) throw invalidError('Nominal melebihi sisa utang', 'paidNow');
  if (!accountId) throw fieldError('accountId', 'Pilih akun kas/bank');
  payPayable(context, { payableId, accountId, drawerId, amount: paidNow, note: null });
}
