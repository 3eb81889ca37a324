import { hasPermission } from '../core/access.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { mayAccessOutlet } from '../core/document-outlet.ts';
import type { RequestContext } from '../core/request-context.ts';
import { loadMobilePrinterSettings } from '../printing/printer-service.ts';
import { receiptColumns } from '../printing/printer-settings.ts';
import { receiptLinesToText } from '../printing/receipt-lines.ts';
import { type PaymentToCheck, paymentsToCheck } from './payments-to-check.ts';
import { buildSaleReceipt } from './sale-receipt.ts';
import { findSale } from './stored-sale.ts';
import { findVoidObstacle } from './void-obstacle.ts';
import { findVoidRequest, type VoidRequest } from './void-request.ts';

/** A sale on its own page, with what the signed-in user may still do to it. */
export interface SaleDetail {
  number: string;
  isVoided: boolean;
  voidReason: string | null;
  voidRequest: VoidRequest | null;
  /** The receipt as text, in lines of equal width. */
  receipt: string;
  paymentsToCheck: PaymentToCheck[];
  /** The oldest first. */
  refunds: SaleRefund[];
  canRefund: boolean;
  canVoid: boolean;
  /** Why a sale that was not voided yet can't be; for users who could void it otherwise. */
  voidBlockedReason: string | null;
}

export interface SaleRefund {
  id: string;
  number: string;
  at: string;
  method: string;
  total: number;
  receivableCredit: number;
  reason: string;
  items: RefundedItem[];
}

interface RefundedItem {
  name: string;
  /** In base units. */
  qtyMilli: number;
  restock: boolean;
}

/** A sale that can't be shown gives the sentence that stands in its place. */
export function loadSaleDetail(context: RequestContext, saleId: string): SaleDetail | { unavailable: string } {
  const { database } = context;
  const sale = findSale(database, saleId);
  if (!sale) return { unavailable: 'Transaksi tidak ditemukan' };
  if (!mayAccessOutlet(context, sale.location_id)) {
    return { unavailable: 'Transaksi ini milik cabang lain — di luar akses Anda' };
  }
  const columns = receiptColumns(loadMobilePrinterSettings(context));
  const isVoided = sale.status === 'VOIDED';
  const mayChange = !isVoided && hasPermission(context, 'sales.checkout');
  const obstacle = mayChange ? findVoidObstacle(database, sale) : null;
  return {
    number: sale.number,
    isVoided,
    voidReason: sale.void_reason,
    voidRequest: findVoidRequest(database, sale),
    receipt: receiptLinesToText(buildSaleReceipt(context, saleId, columns, { deviceLine: true }), columns),
    paymentsToCheck: isVoided ? [] : paymentsToCheck(database, saleId),
    refunds: loadSaleRefunds(database, saleId),
    canRefund: mayChange && hasGoodsLeft(database, saleId),
    canVoid: mayChange && obstacle === null,
    voidBlockedReason: obstacle?.explanation ?? null,
  };
}

const hasGoodsLeft = (database: AppDatabase, saleId: string): boolean =>
  database.selectOne('SELECT 1 FROM sale_items WHERE sale_id = ? AND qty_milli > refunded_qty_milli', [saleId]) !==
  null;

function loadSaleRefunds(database: AppDatabase, saleId: string): SaleRefund[] {
  const refunds = database.selectAll<Omit<SaleRefund, 'items'>>(
    `SELECT id, number, at, method, total, receivable_credit AS receivableCredit, reason FROM refunds
     WHERE sale_id = ? ORDER BY at, rowid`,
    [saleId],
  );
  const items = database.selectAll<Omit<RefundedItem, 'restock'> & { refundId: string; restock: number }>(
    `SELECT i.refund_id AS refundId, s.name_snapshot AS name, i.qty_milli AS qtyMilli, i.restock
     FROM refunds r JOIN refund_items i ON i.refund_id = r.id JOIN sale_items s ON s.id = i.sale_item_id
     WHERE r.sale_id = ? ORDER BY i.rowid`,
    [saleId],
  );
  return refunds.map((refund) => ({
    ...refund,
    items: items
      .filter(({ refundId }) => refundId === refund.id)
      .map(({ name, qtyMilli, restock }) => ({ name, qtyMilli, restock: restock === 1 })),
  }));
}
