import type { AppDatabase } from '../../core/database/database.ts';
import { hasTable } from '../../core/database/rows.ts';
import { AppError } from '../../core/errors.ts';

/** A laundry that notes shoe by shoe what it takes in has the services at the shoes, and changes them there. */
export function requireNoItems(database: AppDatabase, orderId: string): void {
  if (!hasTable(database, 'service_order_items')) return;
  if (database.selectOne('SELECT 1 FROM service_order_items WHERE order_id = ? AND deleted_at IS NULL', [orderId])) {
    throw new AppError('ITEM_ORDER', 'Order ini dicatat per barang. Ubah layanan lewat tombol "Ubah barang".');
  }
}
