import { recordAccountTransaction } from '../cash/account-transactions.ts';
import { requirePayingAccount } from '../cash/cash-accounts.ts';
import { firstCashReason } from '../cash/drawer-chain.ts';
import { bookExpenseOnDrawer, outletOfDrawer } from '../cash/drawer-expenses.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { insertRow } from '../core/database/rows.ts';
import { invalidError } from '../core/errors.ts';
import { uuidV7 } from '../core/ids.ts';
import { currentLocationId } from '../core/location.ts';
import { nextDocumentNumber } from '../core/numbers.ts';
import type { RequestContext } from '../core/request-context.ts';
import { daysAgo } from '../core/time.ts';
import { hearOthers } from '../sync/catch-up.ts';
import { fieldError } from './field-error.ts';
import type { GoodsReceiptInput } from './goods-receipt-input.ts';
import { becomePayment, payPayable } from './payable-payments.ts';
import type { PostedReceipt } from './receipt-stock.ts';

export function requirePaymentAccount(database: AppDatabase, accountId: string | null): string {
  if (!accountId) throw invalidError('Pilih akun kas/bank', 'accountId');
  requirePayingAccount(database, accountId);
  return accountId;
}

const purchaseNote = ({ number, supplier }: PostedReceipt): string => `Pembelian ${number} - ${supplier.name}`;

export function payCashPurchase(
  context: RequestContext,
  receipt: PostedReceipt,
  accountId: string,
  drawerId: string | null = null,
): void {
  const { id, at, total: amount } = receipt;
  if (amount === 0) return;
  const note = purchaseNote(receipt);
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

/** Cash that somebody has taken out of the drawer by "Kas keluar". */
export interface PaidBefore {
  id: string;
  at: string;
  userName: string | null;
  reason: string;
}

/** The latest "Kas keluar" here by which a supplier may have been paid before anybody noted it; not what was brought back. */
export async function findPaidBefore(
  { database, services }: RequestContext,
  accountId: string | null,
  amount: number,
): Promise<PaidBefore | null> {
  if (accountId === null || amount <= 0) return null;
  // It may have been noted a moment ago, on the phone at the till.
  if (outletOfDrawer(database, accountId) !== null) await hearOthers(services);
  return database.selectOne(
    `SELECT t.id, t.at, u.name AS userName, t.note AS reason
     FROM account_transactions t JOIN cash_movements m ON m.id = t.id LEFT JOIN users u ON u.id = t.user_id
     WHERE t.account_id = ? AND t.at > ? AND t.amount = ? AND t.location_id = ? AND t.ref_type = 'cash_movement'
       AND t.direction = 'OUT' AND t.note <> '${firstCashReason}' AND 0 < (
         SELECT sum(iif(direction = 'OUT', 1, -1)) FROM cash_movements o CROSS JOIN account_transactions other ON other.id = o.id
         WHERE shift_id = m.shift_id AND other.amount = t.amount AND other.ref_type = t.ref_type
           AND (other.at, other.id) >= (t.at, t.id))
     ORDER BY t.at DESC, t.id DESC LIMIT 1`,
    [accountId, daysAgo(7), amount, currentLocationId(database)],
  );
}

export function becomePurchase(database: AppDatabase, entryId: string, receipt: PostedReceipt): void {
  const purchase = { category: 'PURCHASE', ref_type: 'goods_receipt', ref_id: receipt.id, note: purchaseNote(receipt) };
  becomePayment(database, entryId, receipt.total, purchase);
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
  { paidNow, accountId, drawerId = null, paidBeforeId }: GoodsReceiptInput,
  payableId: string | null,
): void {
  if (payableId === null) throw invalidError('Nominal melebihi sisa utang', 'paidNow');
  if (!accountId) throw fieldError('accountId', 'Pilih akun kas/bank');
  payPayable(context, { payableId, accountId, drawerId, paidBeforeId, amount: paidNow, note: null });
}
