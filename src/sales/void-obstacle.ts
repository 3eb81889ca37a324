import { returnObstacle } from '../catalog/pricing/sale-hooks.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { findRow } from '../core/database/rows.ts';
import type { Row } from '../core/schema/contract.ts';
import { isAutoDailyDrawer } from '../core/shift-kinds.ts';

/** Why a completed sale can't be voided: how its page explains that, and how the attempt is refused. */
interface VoidObstacle {
  explanation: string;
  code: string;
  refusal: string;
}

const partlyReturned: VoidObstacle = {
  explanation: 'Sudah ada retur — gunakan retur untuk sisa barang',
  code: 'INVALID',
  refusal: 'Transaksi yang sudah diretur tidak bisa di-void; gunakan retur untuk sisa barang',
};
const shiftClosed: VoidObstacle = {
  explanation: 'Shift transaksi sudah ditutup — gunakan retur',
  code: 'VOID_WINDOW_CLOSED',
  refusal: 'Void hanya bisa selama shift transaksi masih terbuka. Gunakan retur/refund.',
};
/** The same where the app opens and closes the drawers by itself, and nobody has shifts. */
const drawerClosed: VoidObstacle = {
  ...shiftClosed,
  explanation: 'Laci hari itu sudah ditutup — gunakan retur',
  refusal: 'Void hanya bisa selama laci hari itu masih terbuka. Gunakan retur/refund.',
};
export const debtPaid: VoidObstacle = {
  explanation: 'Piutang transaksi ini sudah ada pembayaran',
  code: 'INVALID',
  refusal: 'Piutang transaksi ini sudah ada pembayaran; void tidak diizinkan',
};

export function findVoidObstacle(database: AppDatabase, sale: Row<'sales'>): VoidObstacle | null {
  const found = (sql: string, id: string | null) => database.selectOne(sql, [id]) !== null;
  // Free goods that came back leave no trace in the total, and another device's return may be synced after it.
  if (sale.refunded_total > 0 || found('SELECT 1 FROM refunds WHERE sale_id = ?', sale.id)) return partlyReturned;
  // The last drawer of a closed outlet stays open, but no cash can leave it any more.
  const openDrawer = `SELECT 1 FROM shifts s JOIN locations l ON l.id = s.location_id
    WHERE s.id = ? AND s.status = 'OPEN' AND l.active = 1`;
  if (!found(openDrawer, sale.shift_id)) {
    const drawer = findRow(database, 'shifts', sale.shift_id);
    return drawer && isAutoDailyDrawer(drawer) ? drawerClosed : shiftClosed;
  }
  const items = database.selectAll<Row<'sale_items'>>('SELECT * FROM sale_items WHERE sale_id = ?', [sale.id]);
  const goods = items.map((item) => ({ item, qtyMilli: item.qty_milli }));
  const reason = returnObstacle(database, sale.id, goods);
  if (reason !== null) return { explanation: reason, code: 'INVALID', refusal: reason };
  return found('SELECT 1 FROM receivables WHERE sale_id = ? AND paid_amount > 0', sale.id) ? debtPaid : null;
}
