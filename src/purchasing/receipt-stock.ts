import { loadVariantSummary, lotTrackingAvailable } from '../catalog/variant-summary.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { insertRow } from '../core/database/rows.ts';
import { fail, invalidError, notFoundError } from '../core/errors.ts';
import { uuidV7 } from '../core/ids.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { qtyMilliPlainText, recordStockMovement } from '../inventory/ledger.ts';
import {
  type DeliveredGoods,
  type GoodsReceiptCosting,
  type GoodsReceiptCostLine,
  goodMilli,
} from './goods-receipt-costs.ts';
import type { GoodsReceiptLineInput } from './goods-receipt-input.ts';
import { receiveInLots } from './received-lots.ts';

/** A receipt that is being written. */
export interface PostedReceipt {
  id: string;
  number: string;
  at: string;
  locationId: string;
  supplier: Row<'suppliers'>;
  total: number;
}

export function deliveredGoods(database: AppDatabase, line: GoodsReceiptLineInput): DeliveredGoods {
  const { variantId, uomId, qtyMilli, damagedQtyMilli, unitCost } = line;
  const { label, isUndivided } = loadVariantSummary(database, variantId) ?? fail(notFoundError('Produk'));
  const unit = uomId === null ? null : requirePurchaseUnit(database, variantId, uomId);
  return { label, qtyMilli, damagedQtyMilli, unitCost, unit, isUndivided };
}

const requirePurchaseUnit = (database: AppDatabase, variantId: string, uomId: string) =>
  database.selectOne<NonNullable<DeliveredGoods['unit']>>(
    `SELECT u.code, x.factor_milli AS factorMilli FROM variant_units x JOIN units u ON u.id = x.unit_id
     WHERE x.id = ? AND x.variant_id = ? AND x.for_purchase = 1 AND x.deleted_at IS NULL`,
    [uomId, variantId],
  ) ?? fail(invalidError('Satuan beli tidak ditemukan untuk barang ini'));

/** Writes the receipt's lines, and brings what isn't damaged into the stock at what it cost in the end. */
export function stockGoods(
  context: RequestContext,
  receipt: PostedReceipt,
  costing: GoodsReceiptCosting,
  inputs: readonly GoodsReceiptLineInput[],
): void {
  const { database } = context;
  const lotsOn = lotTrackingAvailable(context);
  for (const [index, line] of costing.lines.entries()) {
    const { variantId, lots } = inputs[index] as GoodsReceiptLineInput;
    const receiptItemId = uuidV7();
    insertRow(database, 'goods_receipt_items', {
      id: receiptItemId,
      receipt_id: receipt.id,
      variant_id: variantId,
      qty_milli: line.qtyMilli,
      damaged_qty_milli: line.damagedQtyMilli,
      unit_cost: line.unitCost,
      landed_unit_cost: line.landedUnitCost,
      uom_code: line.uomCode,
      uom_factor_milli: line.uomFactorMilli,
    });
    const movement = receiptMovement(context, receipt, variantId, line);
    if (movement.qtyMilli > 0) {
      if (lotsOn && loadVariantSummary(database, variantId)?.trackLot) {
        receiveInLots(database, { label: line.label, receiptItemId, receiptNumber: receipt.number, lots, movement });
      } else {
        recordStockMovement(database, movement);
      }
    }
    rememberSupplierPrice(database, receipt, variantId, line.unitCost);
  }
}

const receiptMovement = (
  { session }: RequestContext,
  { id, at, locationId }: PostedReceipt,
  variantId: string,
  line: GoodsReceiptCostLine,
) => ({
  variantId,
  locationId,
  type: 'PURCHASE_RECEIPT' as const,
  qtyMilli: goodMilli(line),
  unitCost: line.landedUnitCost,
  refType: 'goods_receipt' as const,
  refId: id,
  reason: line.damagedQtyMilli > 0 ? `Rusak ${qtyMilliPlainText(line.damagedQtyMilli)} tidak masuk stok` : null,
  userId: session.userId,
  at,
});

/** The price on the supplier's list, before this delivery's discount and freight. */
function rememberSupplierPrice(
  database: AppDatabase,
  { supplier, at }: PostedReceipt,
  variantId: string,
  price: number,
): void {
  database.execute(
    `INSERT INTO supplier_products (supplier_id, variant_id, last_price, updated_at) VALUES (?, ?, ?, ?)
     ON CONFLICT (supplier_id, variant_id) DO UPDATE SET last_price = excluded.last_price, updated_at = excluded.updated_at`,
    [supplier.id, variantId, price, at],
  );
}
