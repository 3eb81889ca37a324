import { writeAuditLog } from '../core/audit.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { fail, invalidError, notFoundError } from '../core/errors.ts';
import { currentLocationId } from '../core/location.ts';
import type { RequestContext } from '../core/request-context.ts';
import { maySellBelowZero } from '../core/settings.ts';
import type { StockStanding } from '../inventory/average-cost.ts';
import { recordStockMovement, stockLevelRow } from '../inventory/ledger.ts';
import { isUndividedSql, requireWhole } from '../inventory/whole-units.ts';
import { isStockedGood } from './product-records.ts';
import type { StockAdjustment } from './stock-adjustment-form.ts';

/** Corrects the stock of a variant at the current outlet by hand, with a reason for whoever reads the stock card. */
export function postStockAdjustment(context: RequestContext, adjustment: StockAdjustment): StockStanding {
  const { variantId, qtyMilli, type, unitCost } = adjustment;
  const reason = adjustment.reason.trim();
  if (qtyMilli === 0) throw invalidError('Jumlah tidak boleh 0', 'quantity');
  if (reason.length < 3) throw invalidError('Alasan wajib diisi (min. 3 karakter)', 'reason');
  if (reason.length > 300) throw invalidError('Alasan terlalu panjang', 'reason');
  if (type !== 'ADJUST' && type !== 'DAMAGE') throw invalidError('Jenis koreksi tidak valid');
  if (unitCost !== null && unitCost < 0) throw invalidError('Harga modal tidak boleh negatif');

  const { database, session } = context;
  return runInTransaction(database, () => {
    const goods =
      database.selectOne<{ item_type: string; name: string; isUndivided: boolean }>(
        `SELECT i.item_type, i.name, ${isUndividedSql} AS isUndivided
         FROM item_variants v JOIN items i ON i.id = v.item_id LEFT JOIN units u ON u.id = i.unit_id
         WHERE v.id = ? AND v.deleted_at IS NULL`,
        [variantId],
      ) ?? fail(notFoundError('Varian'));
    if (!isStockedGood(goods.item_type)) throw invalidError(`"${goods.name}" bukan barang yang dilacak stoknya`);
    requireWhole(goods.isUndivided, qtyMilli, 'Jumlah harus bilangan bulat untuk satuan ini', 'quantity');
    if (type === 'DAMAGE' && qtyMilli > 0) throw invalidError('Barang rusak/hilang harus mengurangi stok');
    if (qtyMilli < 0 && unitCost !== null) throw invalidError('Harga modal hanya untuk stok masuk');

    const locationId = currentLocationId(database);
    const onHandMilli = stockLevelRow(database, variantId, locationId)?.on_hand_milli ?? 0;
    // What comes in is always welcome, also when it doesn't yet make up for a stock below zero.
    if (qtyMilli < 0 && onHandMilli + qtyMilli < 0 && !maySellBelowZero(context)) {
      throw invalidError('Stok tidak mencukupi (stok minus tidak diizinkan)', 'quantity');
    }
    const after = recordStockMovement(database, {
      variantId,
      locationId,
      type,
      qtyMilli,
      unitCost,
      refType: 'adjustment',
      reason,
      userId: session.userId,
    });
    writeAuditLog(database, session.userId, type, 'stock_levels', {
      entityId: variantId,
      before: { onHandMilli },
      after,
      note: reason,
    });
    return after;
  });
}
