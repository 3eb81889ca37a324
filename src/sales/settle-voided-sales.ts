import { recordAccountTransaction } from '../cash/account-transactions.ts';
import { writeAuditLog } from '../core/audit.ts';
import { hasRow } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { voidEntryId } from '../core/ids.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { nowIso } from '../core/time.ts';
import { addLoyaltyPoints } from '../customers/loyalty/loyalty-points.ts';
import { mergedCustomerIds } from '../customers/merged-customers.ts';
import { addCustomerCredit } from '../customers/store-credit.ts';
import { returnToDrawer } from '../finance/void-expense.ts';
import { recordStockMovement } from '../inventory/ledger.ts';

/**
 * One phone may void a sale while others, not knowing of that, take its goods back or a payment of its debt. The void has
 * given everything back, as if there had been no sale. So such returns are undone, and the payments are the customer's.
 */
export function settleVoidedSales(context: RequestContext): void {
  const { database } = context;
  runInTransaction(database, () => {
    const refunds = database.selectAll<VoidedRefund>(
      `SELECT r.*, s.customer_id AS customerId FROM refunds r JOIN sales s ON s.id = r.sale_id
       WHERE s.status = 'VOIDED' ORDER BY r.id`,
    );
    for (const refund of refunds) undoRefund(context, refund);
    const payments = database.selectAll<{ id: string; customerId: string; amount: number; saleId: string }>(
      `SELECT p.id, r.customer_id AS customerId, p.amount, s.id AS saleId
       FROM sales s JOIN receivables r ON r.sale_id = s.id JOIN receivable_payments p ON p.receivable_id = r.id
       WHERE r.status = 'CANCELLED' AND s.status = 'VOIDED' ORDER BY p.id`,
    );
    for (const { id, customerId, amount, saleId } of payments) {
      const note = 'Pembayaran piutang dari transaksi yang di-void';
      const booking = { id: voidEntryId(id), customerId, amount, refType: 'sale_void', refId: saleId, note };
      addCustomerCredit(context, { ...booking, kind: 'REFUND' });
    }
  });
}

interface VoidedRefund extends Row<'refunds'> {
  /** Of the sale. */
  customerId: string | null;
}

function undoRefund(context: RequestContext, refund: VoidedRefund): void {
  const { database } = context;
  const { id: refundId, number, sale_id: saleId, user_id: userId } = refund;
  const entriesOf = <Name extends 'account_transactions' | 'customer_credits' | 'stock_movements'>(table: Name) =>
    database.selectAll<Row<Name>>(`SELECT * FROM ${table} WHERE ref_type = 'refund' AND ref_id = ? ORDER BY id`, [
      refundId,
    ]);
  const at = nowIso();
  const note = `Batal ${number}: transaksi sudah di-void`;
  writeAuditLog(database, null, 'VOID', 'refunds', { id: voidEntryId(refundId), entityId: refundId, at, note });
  const cause = { refType: 'sale_void', refId: saleId, note, at } as const;
  for (const { id, account_id: accountId, amount } of entriesOf('account_transactions')) {
    const booking = { id: voidEntryId(id), accountId, amount, userId, ...cause };
    if (hasRow(database, 'account_transactions', booking.id)) continue;
    recordAccountTransaction(database, { ...booking, direction: 'IN', category: 'REFUND' });
    returnToDrawer(context, { ...refund, account_id: accountId, amount }, at);
  }
  for (const { id, customer_id: customerId, amount } of entriesOf('customer_credits')) {
    addCustomerCredit(context, { id: voidEntryId(id), customerId, amount: -amount, kind: 'REFUND', ...cause });
  }
  for (const { id, variant_id: variantId, location_id: locationId, ...moved } of entriesOf('stock_movements')) {
    const movement = { id: voidEntryId(id), variantId, locationId, type: 'VOID', userId, reason: note } as const;
    const [qtyMilli, unitCost] = [-moved.qty_milli, moved.unit_cost];
    recordStockMovement(database, { ...movement, qtyMilli, unitCost, ...cause });
  }
  if (refund.customerId === null) return;
  const points = database.selectAll<Row<'loyalty_ledger'>>(
    `SELECT * FROM loyalty_ledger WHERE customer_id IN (SELECT value FROM json_each(?2))
       AND (ref_type = 'sale_refund' AND ref_id = ?1 OR ref_type = 'reward_redemption_refund'
         AND ref_id IN (SELECT id FROM reward_redemptions WHERE sale_id = ?1)) ORDER BY id`,
    [saleId, JSON.stringify(mergedCustomerIds(database, refund.customerId))],
  );
  for (const { id, customer_id: customerId, points: booked } of points) {
    addLoyaltyPoints(context, { id: voidEntryId(id), customerId, points: -booked, kind: 'REVERSAL', ...cause });
  }
}
