import { requireOwnOutletDocument } from '../core/document-outlet.ts';
import { fail, notFoundError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { fullVariantNameSql } from '../inventory/variant-names.ts';
import { canOpenPayables } from './purchasing-access.ts';

/** A delivery as it was posted. */
export interface GoodsReceiptDetail {
  receipt: Row<'goods_receipts'> & { supplierName: string; accountName: string | null; userName: string | null };
  items: ReceivedItem[];
  /** What is or was owed for it; null for what was paid at once or came free. */
  payable: Pick<Row<'payables'>, 'id' | 'number' | 'amount' | 'paid_amount' | 'status'> | null;
  mayOpenPayable: boolean;
}

/** Quantities and costs are in base units; the purchase unit tells how the goods came. */
export interface ReceivedItem {
  id: string;
  label: string;
  baseUnitCode: string | null;
  qtyMilli: number;
  damagedQtyMilli: number;
  unitCost: number;
  landedUnitCost: number;
  uomCode: string | null;
  uomFactorMilli: number | null;
}

export function loadGoodsReceiptDetail(context: RequestContext, receiptId: string): GoodsReceiptDetail {
  const { database } = context;
  const receipt =
    database.selectOne<GoodsReceiptDetail['receipt']>(
      `SELECT g.*, su.name AS supplierName, a.name AS accountName, u.name AS userName
       FROM goods_receipts g JOIN suppliers su ON su.id = g.supplier_id
         LEFT JOIN cash_accounts a ON a.id = g.account_id LEFT JOIN users u ON u.id = g.user_id
       WHERE g.id = ?`,
      [receiptId],
    ) ?? fail(notFoundError('Penerimaan barang'));
  requireOwnOutletDocument(context, receipt.location_id);
  return {
    receipt,
    items: database.selectAll(
      `SELECT gi.id, ${fullVariantNameSql} AS label, un.code AS baseUnitCode, gi.qty_milli AS qtyMilli,
         gi.damaged_qty_milli AS damagedQtyMilli, gi.unit_cost AS unitCost, gi.landed_unit_cost AS landedUnitCost,
         gi.uom_code AS uomCode, gi.uom_factor_milli AS uomFactorMilli
       FROM goods_receipt_items gi JOIN item_variants v ON v.id = gi.variant_id JOIN items i ON i.id = v.item_id
         LEFT JOIN units un ON un.id = i.unit_id
       WHERE gi.receipt_id = ? ORDER BY gi.rowid`,
      [receiptId],
    ),
    payable: database.selectOne(
      'SELECT id, number, amount, paid_amount, status FROM payables WHERE receipt_id = ? LIMIT 1',
      [receiptId],
    ),
    mayOpenPayable: canOpenPayables(context),
  };
}
