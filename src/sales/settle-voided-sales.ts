import { recordAccountTransaction } from '../cash/account-transactions.ts';
import { recordCashMovement } from '../cash/cash-movements.ts';
import { returnToDrawer } from '../cash/drawer-expenses.ts';
import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { hasRow } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { voidEntryId } from '../core/ids.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { daysAgo, nowIso } from '../core/time.ts';
import { addLoyaltyPoints } from '../customers/loyalty/loyalty-points.ts';
import { mergedCustomerIds } from '../customers/merged-customers.ts';
import { addCustomerCredit } from '../customers/store-credit.ts';
import { recordStockMovement } from '../inventory/ledger.ts';
import { giveBackSale } from './give-back-sale.ts';

/**
 * One phone may void a sale while others, not knowing of that, take its goods back or a payment of its debt. The void has
 * given everything back, as if there had been no sale. So such returns are undone, and the payments are the customer's.
 * And what the phone that voided it hadn't heard of yet goes back now.
 */
export function settleVoidedSales(context: RequestContext): void {
  const { database } = context;
  runInTransaction(database, () => {
    for (const sale of halfVoidedSales(database)) giveBackSale(context, sale, sale.voided_at ?? nowIso());
    const refunds = database.selectAll<VoidedRefund>(
      `SELECT r.*, s.customer_id AS customerId, s.voided_at AS voidedAt FROM refunds r JOIN sales s ON s.id = r.sale_id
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

/** What is older is whole: its phones have been in reach since. */
export const watchedSince = (): string => daysAgo(90);

/** Voided sales of which something is still there: money in an account, or goods, balance and points that were taken. */
const halfVoidedSales = (database: AppDatabase): Row<'sales'>[] =>
  database.selectAll(
    `SELECT * FROM sales s WHERE status = 'VOIDED' AND voided_at > ? AND EXISTS (
       SELECT 1 FROM (
         SELECT account_id AS place, iif(direction = 'IN', amount, -amount) AS kept
         FROM account_transactions WHERE ref_type IN ('sale', 'sale_void') AND ref_id = s.id
         UNION ALL SELECT variant_id, -qty_milli
         FROM stock_movements WHERE ref_type IN ('sale', 'sale_void') AND ref_id = s.id
         UNION ALL SELECT 'balance', -amount
         FROM customer_credits WHERE customer_id = s.customer_id AND ref_type IN ('sale', 'sale_void') AND ref_id = s.id
         UNION ALL SELECT 'points', points
         FROM loyalty_ledger WHERE customer_id = s.customer_id AND ref_type IN ('sale', 'sale_void') AND ref_id = s.id
         UNION ALL SELECT 'reward', 1 FROM reward_redemptions WHERE sale_id = s.id AND status = 'COMPLETED'
         UNION ALL SELECT 'voucher', 1
         FROM loyalty_vouchers WHERE s.coupon_code IS NOT NULL AND used_sale_id = s.id AND status = 'USED'
       ) GROUP BY place HAVING sum(kept) > 0)
     ORDER BY id`,
    [watchedSince()],
  );

interface VoidedRefund extends Row<'refunds'> {
  /** Of the sale. */
  customerId: string | null;
  voidedAt: string | null;
}

/** What is booked by the same document that undoes it. */
interface Cause {
  refType: 'sale_void';
  refId: string;
  note: string;
  at: string;
}

type EntryTable = 'account_transactions' | 'customer_credits' | 'stock_movements';

const entriesOf = <Name extends EntryTable>(database: AppDatabase, table: Name, refund: VoidedRefund): Row<Name>[] =>
  database.selectAll(`SELECT * FROM ${table} WHERE ref_type = 'refund' AND ref_id = ? ORDER BY id`, [refund.id]);

function undoRefund(context: RequestContext, refund: VoidedRefund): void {
  const { database } = context;
  const { id, number, sale_id: saleId } = refund;
  const at = nowIso();
  const note = `Batal ${number}: transaksi sudah di-void`;
  writeAuditLog(database, null, 'VOID', 'refunds', { id: voidEntryId(id), entityId: id, at, note });
  const cause = { refType: 'sale_void', refId: saleId, note, at } as const;
  takeMoneyBack(context, refund, cause);
  for (const { id: entryId, customer_id: customerId, amount } of entriesOf(database, 'customer_credits', refund)) {
    addCustomerCredit(context, { id: voidEntryId(entryId), customerId, amount: -amount, kind: 'REFUND', ...cause });
  }
  takeGoodsOut(database, refund, cause);
  if (refund.customerId !== null) takePointsBack(context, saleId, refund.customerId, cause);
}

function takeMoneyBack(context: RequestContext, refund: VoidedRefund, cause: Cause): void {
  const { database } = context;
  const { id: refundId, user_id: userId, shift_id: shiftId, method } = refund;
  for (const entry of entriesOf(database, 'account_transactions', refund)) {
    const { account_id: accountId, amount, location_id: locationId } = entry;
    const booking = { id: voidEntryId(entry.id), accountId, amount, userId, locationId, ...cause };
    if (hasRow(database, 'account_transactions', booking.id)) continue;
    const direction = entry.direction === 'OUT' ? 'IN' : 'OUT';
    recordAccountTransaction(database, { ...booking, direction, category: 'REFUND' });
    // A return by transfer names the drawer of its time, too.
    if (method !== 'CASH') continue;
    if (direction === 'IN') returnToDrawer(context, { ...refund, account_id: accountId, amount });
    // What undid a surplus is undone with it.
    else if (shiftId !== null) {
      const cash = { id: voidEntryId(refundId, 'drawer'), shiftId, amount, reason: cause.note };
      recordCashMovement(context, { ...cash, type: 'OUT' });
    }
  }
}

/** They came back once. Who has counted them since has found them so. */
function takeGoodsOut(database: AppDatabase, refund: VoidedRefund, cause: Cause): void {
  const at = refund.voidedAt && refund.voidedAt > refund.at ? refund.voidedAt : refund.at;
  for (const moved of entriesOf(database, 'stock_movements', refund)) {
    recordStockMovement(database, {
      ...cause,
      id: voidEntryId(moved.id),
      variantId: moved.variant_id,
      locationId: moved.location_id,
      type: 'VOID',
      qtyMilli: -moved.qty_milli,
      unitCost: moved.unit_cost,
      userId: refund.user_id,
      reason: cause.note,
      at,
    });
  }
}

function takePointsBack(context: RequestContext, saleId: string, customerId: string, cause: Cause): void {
  const { database } = context;
  const points = database.selectAll<Row<'loyalty_ledger'>>(
    `SELECT * FROM loyalty_ledger WHERE customer_id IN (SELECT value FROM json_each(?2))
       AND (ref_type = 'sale_refund' AND ref_id = ?1 OR ref_type = 'reward_redemption_refund'
         AND ref_id IN (SELECT id FROM reward_redemptions WHERE sale_id = ?1)) ORDER BY id`,
    [saleId, JSON.stringify(mergedCustomerIds(database, customerId))],
  );
  for (const { id, customer_id, points: booked } of points) {
    const entry = { id: voidEntryId(id), customerId: customer_id, points: -booked, kind: 'REVERSAL' } as const;
    addLoyaltyPoints(context, { ...entry, ...cause });
  }
}
