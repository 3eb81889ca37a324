import { recordAccountTransaction } from '../cash/account-transactions.ts';
import { currentCashShift, requireOpenShift } from '../cash/booking-shift.ts';
import { accountForPaymentMethod } from '../cash/cash-accounts.ts';
import { timeInDrawer } from '../cash/drawer-time.ts';
import { type PostedRefund, saleHooks } from '../catalog/pricing/sale-hooks.ts';
import { requireSupervisorApproval, type SupervisorApproval } from '../core/approval.ts';
import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { insertRow, updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { requireOwnOutletDocument } from '../core/document-outlet.ts';
import { invalidError } from '../core/errors.ts';
import { followingEntryId, uuidV7, voidEntryId } from '../core/ids.ts';
import { currentLocationId } from '../core/location.ts';
import { nextDocumentNumber } from '../core/numbers.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { nowIso } from '../core/time.ts';
import { balanceHolder } from '../customers/erased-customers.ts';
import { addCustomerCredit } from '../customers/store-credit.ts';
import { saleHasStockMovements } from '../pos/sold-goods.ts';
import { creditReceivable, refreshSalePaymentState } from '../receivables/sale-receivable.ts';
import { isReasonGiven } from './correction-reason.ts';
import { returnGoods } from './returned-goods.ts';
import { checkSaleReturn, type ReturnLine, type ValuedReturnLine } from './sale-return-check.ts';
import { getSale, requireReturnableSale } from './stored-sale.ts';

/** How money can go back to a customer. */
const refundMethods = ['CASH', 'TRANSFER', 'STORE_CREDIT'] as const;
export type RefundMethod = (typeof refundMethods)[number];

export interface RefundRequest {
  saleId: string;
  items: readonly ReturnLine[];
  method: RefundMethod;
  reason: string;
  /** Names this attempt: one key is one return, however often it is sent. */
  idempotencyKey: string;
  /** For a user who can't take goods back alone. */
  supervisorCredentials?: SupervisorApproval | null;
}

export interface RefundResult {
  refundId: string;
  number: string;
  method: string;
  /** What the returned goods are worth. */
  total: number;
  /** The part of it that made the customer's debt smaller. */
  receivableCredit: number;
  /** The rest, which went back by the method. */
  refundedAmount: number;
}

/** Takes goods of a sale back, with all that follows for stock, debt and money: all of it is written or nothing. */
export const refundSale = (context: RequestContext, request: RefundRequest): RefundResult =>
  postRefund(context, request, null);

/** The same as a step of something that is allowed already. Nobody is asked again, so screens must not call this. */
export function postRefund(context: RequestContext, request: RefundRequest, approvedBy: string | null): RefundResult {
  const { items, method, reason, idempotencyKey } = request;
  if (!isReasonGiven(reason)) throw invalidError('Alasan retur wajib diisi', 'reason');
  if (items.length === 0) throw invalidError('Pilih barang yang dikembalikan');
  if (!refundMethods.includes(method)) throw invalidError('Cara pengembalian uang tidak valid');
  if (idempotencyKey.length < 8 || idempotencyKey.length > 100) throw invalidError('Kunci retur tidak valid');
  const { database } = context;
  return runInTransaction(
    database,
    () => findPostedRefund(database, request) ?? postNewRefund(context, request, approvedBy),
  );
}

function findPostedRefund(database: AppDatabase, { idempotencyKey, saleId }: RefundRequest): RefundResult | null {
  const refund = database.selectOne<RefundResult & { saleId: string }>(
    `SELECT sale_id AS saleId, id AS refundId, number, method, total, receivable_credit AS receivableCredit,
       total - receivable_credit AS refundedAmount
     FROM refunds WHERE idempotency_key = ?`,
    [idempotencyKey],
  );
  if (!refund) return null;
  const { saleId: refundedSaleId, ...result } = refund;
  if (refundedSaleId !== saleId) throw invalidError('Kunci retur sudah dipakai untuk transaksi lain');
  return result;
}

function postNewRefund(context: RequestContext, request: RefundRequest, approvedBefore: string | null): RefundResult {
  const { database, session } = context;
  const { saleId, method } = request;
  const reason = request.reason.trim();
  const sale = getSale(database, saleId);
  requireOwnOutletDocument(context, sale.location_id);
  requireReturnableSale(sale);
  const approvedBy =
    approvedBefore ?? requireSupervisorApproval(context, 'sales.void', request.supervisorCredentials ?? null);
  const { lines, takesAll, total, openReceivable, receivableCredit } = checkSaleReturn(database, saleId, request.items);
  const refundedAmount = total - receivableCredit;
  const shift =
    method === 'CASH' && refundedAmount > 0
      ? requireOpenShift(context, 'Refund tunai memerlukan shift yang terbuka')
      : currentCashShift(context);
  // All who gave no name share one balance: only who pays the money out again at once may book it there.
  const holder = approvedBefore === null ? balanceHolder(database, sale.customer_id) : sale.customer_id;
  if (method === 'STORE_CREDIT' && holder === null) {
    throw invalidError('Refund ke saldo pelanggan hanya untuk transaksi yang memiliki pelanggan');
  }

  // The rest of a sale comes back once, though two phones take it. Paid in two ways, these are two returns.
  const id = takesAll ? followingEntryId(`refund-rest|${saleId}|${method}`, refundsOf(database, saleId)) : uuidV7();
  const number = nextDocumentNumber(database, 'RFD');
  // Goods and money are handed over here, wherever the goods were sold.
  const refund: PostedRefund = {
    id,
    number,
    at: shift ? timeInDrawer(database, shift.id) : nowIso(),
    locationId: currentLocationId(database),
  };
  const { id: refundId, at } = refund;
  insertRow(database, 'refunds', {
    id: refundId,
    number,
    sale_id: saleId,
    at,
    user_id: session.userId,
    approved_by: approvedBy,
    reason,
    method,
    total,
    receivable_credit: receivableCredit,
    shift_id: shift?.id,
    idempotency_key: request.idempotencyKey,
    created_at: at,
  });
  // Before the hooks: a customer's tier follows from what the sales are worth after their returns.
  updateWhere(database, 'sales', { refunded_total: sale.refunded_total + total }, 'id = ?', [saleId]);
  if (openReceivable && receivableCredit > 0) {
    const note = `Dikurangi retur ${number} sebesar ${receivableCredit}`;
    creditReceivable(context, openReceivable, receivableCredit, at, note);
    refreshSalePaymentState(database, saleId);
  }
  const movesStock = saleHasStockMovements(database, saleId);
  const returned = lines.map((line) => ({ ...line, restock: line.restock && movesStock }));
  for (const line of returned) postReturnedLine(context, refund, line, reason, sale);
  if (refundedAmount > 0) payBack(context, refund, method, refundedAmount, sale);

  writeAuditLog(database, session.userId, 'REFUND', 'sales', {
    entityId: saleId,
    after: {
      refundId,
      number,
      total,
      receivableCredit,
      payout: refundedAmount,
      method,
      approvedBy,
      lines: returned.map(({ item, qtyMilli, restock, amount }) => ({
        saleItemId: item.id,
        qtyMilli,
        restock,
        amount,
      })),
    },
    note: reason,
  });
  return { refundId, number, method, total, receivableCredit, refundedAmount };
}

const refundsOf = (database: AppDatabase, saleId: string): Row<'refunds'>[] =>
  database.selectAll('SELECT * FROM refunds WHERE sale_id = ?', [saleId]);

/** What a return does with one line, after its own row and the sums of the sale. */
export function postReturnedLine(
  context: RequestContext,
  refund: PostedRefund,
  line: ValuedReturnLine,
  reason: string,
  sale: Row<'sales'>,
): void {
  const { database } = context;
  const { item, qtyMilli, restock, amount } = line;
  insertRow(database, 'refund_items', {
    id: voidEntryId(refund.id, item.id),
    refund_id: refund.id,
    sale_item_id: item.id,
    variant_id: item.variant_id,
    qty_milli: qtyMilli,
    amount,
    restock,
  });
  const refunded = { refunded_qty_milli: item.refunded_qty_milli + qtyMilli };
  updateWhere(database, 'sale_items', refunded, 'id = ?', [item.id]);
  if (restock) {
    returnGoods(context, item, qtyMilli, {
      type: 'REFUND',
      locationId: refund.locationId,
      refType: 'refund',
      refId: refund.id,
      reason,
      at: refund.at,
    });
  }
  for (const hook of saleHooks()) hook.afterRefundLine?.(context, refund, line, sale);
}

function payBack(
  context: RequestContext,
  refund: PostedRefund,
  method: RefundMethod,
  amount: number,
  sale: Row<'sales'>,
): void {
  const { database, session } = context;
  const booking = {
    id: voidEntryId(refund.id),
    amount,
    at: refund.at,
    refType: 'refund',
    refId: refund.id,
    note: `${refund.number} retur ${sale.number}`,
  };
  if (method === 'STORE_CREDIT') {
    addCustomerCredit(context, { ...booking, customerId: sale.customer_id as string, kind: 'REFUND' });
  } else {
    const accountId = accountForPaymentMethod(database, method);
    const { userId } = session;
    recordAccountTransaction(database, { ...booking, accountId, direction: 'OUT', category: 'REFUND', userId });
  }
}
