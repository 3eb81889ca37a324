import { recordAccountTransaction } from '../cash/account-transactions.ts';
import { saleHooks } from '../catalog/pricing/sale-hooks.ts';
import { requireSupervisorApproval, type SupervisorApproval } from '../core/approval.ts';
import { writeAuditLog } from '../core/audit.ts';
import { updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { requireOwnOutletDocument } from '../core/document-outlet.ts';
import { AppError, invalidError } from '../core/errors.ts';
import { voidEntryId } from '../core/ids.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { nowIso } from '../core/time.ts';
import { addCustomerCredit } from '../customers/store-credit.ts';
import { saleHasStockMovements } from '../pos/sold-goods.ts';
import { isReasonGiven } from './correction-reason.ts';
import { returnGoods } from './returned-goods.ts';
import { getSale } from './stored-sale.ts';
import { debtPaid, findVoidObstacle } from './void-obstacle.ts';

export interface SaleVoidResult {
  /** The vouchers that had paid a part of the sale; other devices may hear that they are free again. */
  voucherIds: string[];
}

/** Cancels a whole sale as if it had never been made. */
export function voidSale(
  context: RequestContext,
  saleId: string,
  reasonText: string,
  approval: SupervisorApproval | null = null,
): SaleVoidResult {
  if (!isReasonGiven(reasonText)) throw invalidError('Alasan void wajib diisi', 'reason');
  const { database, session } = context;
  const reason = reasonText.trim();
  return runInTransaction(database, () => {
    const sale = getSale(database, saleId);
    const approvedBy = approveVoid(context, sale, approval);
    const at = nowIso();
    const cancelled = { status: 'CANCELLED', note: `Void: ${reason}` };
    updateWhere(database, 'receivables', cancelled, 'sale_id = ?', [saleId]);
    const items = database.selectAll<Row<'sale_items'>>('SELECT * FROM sale_items WHERE sale_id = ? ORDER BY rowid', [
      saleId,
    ]);
    if (saleHasStockMovements(database, saleId)) {
      const goodsReturn = { locationId: sale.location_id, refType: 'sale_void', refId: saleId, reason, at } as const;
      for (const item of items) returnGoods(context, item, item.qty_milli, { type: 'VOID', ...goodsReturn });
    }
    returnStoreCredit(context, sale, at);
    returnMoney(context, sale, at);
    const vouchers = database.selectAll<{ id: string }>(
      "SELECT id FROM loyalty_vouchers WHERE used_sale_id = ? AND status = 'USED' ORDER BY rowid",
      [saleId],
    );
    const voided = { status: 'VOIDED', voided_at: at, voided_by: approvedBy, void_reason: reason };
    updateWhere(database, 'sales', voided, 'id = ?', [saleId]);
    for (const hook of saleHooks()) hook.afterSaleVoided?.(context, sale, items, at);

    writeAuditLog(database, session.userId, 'VOID', 'sales', {
      entityId: saleId,
      before: { status: sale.status },
      after: { status: 'VOIDED', approvedBy },
      note: reason,
    });
    return { voucherIds: vouchers.map(({ id }) => id) };
  });
}

/** Who answers for the void, when nothing speaks against it. */
function approveVoid(context: RequestContext, sale: Row<'sales'>, approval: SupervisorApproval | null): string {
  requireOwnOutletDocument(context, sale.location_id);
  if (sale.status !== 'COMPLETED') throw invalidError('Transaksi sudah di-void');
  const obstacle = findVoidObstacle(context.database, sale);
  // Only who may void hears of payments that came in since.
  if (obstacle && obstacle !== debtPaid) throw new AppError(obstacle.code, obstacle.refusal);
  const approvedBy = requireSupervisorApproval(context, 'sales.void', approval);
  if (obstacle) throw new AppError(obstacle.code, obstacle.refusal);
  return approvedBy;
}

function returnStoreCredit(context: RequestContext, { id, number }: Row<'sales'>, at: string): void {
  const spent = context.database.selectAll<{ customerId: string; amount: number }>(
    `SELECT customer_id AS customerId, -sum(amount) AS amount FROM customer_credits
     WHERE ref_type = 'sale' AND ref_id = ? GROUP BY customer_id HAVING sum(amount) < 0`,
    [id],
  );
  for (const { customerId, amount } of spent) {
    const note = `Void ${number}`;
    addCustomerCredit(context, {
      id: voidEntryId(id, customerId),
      customerId,
      amount,
      kind: 'ADJUST',
      refType: 'sale_void',
      refId: id,
      note,
      at,
    });
  }
}

/** Out of the accounts into which it came, whatever the payment settings say by now. */
function returnMoney({ database, session }: RequestContext, { id, number }: Row<'sales'>, at: string): void {
  const taken = database.selectAll<{ bookingId: string; accountId: string; amount: number }>(
    `SELECT id AS bookingId, account_id AS accountId, amount FROM account_transactions
     WHERE ref_type = 'sale' AND ref_id = ? AND direction = 'IN' ORDER BY rowid`,
    [id],
  );
  for (const { bookingId, accountId, amount } of taken) {
    recordAccountTransaction(database, {
      id: voidEntryId(bookingId),
      accountId,
      direction: 'OUT',
      amount,
      at,
      category: 'SALE',
      refType: 'sale_void',
      refId: id,
      userId: session.userId,
      note: `Void ${number}`,
    });
  }
}
