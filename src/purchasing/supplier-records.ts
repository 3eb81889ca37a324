import type { AppDatabase } from '../core/database/database.ts';
import { hasTable } from '../core/database/rows.ts';
import { AppError, fail, notFoundError } from '../core/errors.ts';
import type { Row } from '../core/schema/contract.ts';

/** A supplier that was not deleted; one that is switched off still has its records. */
export const requireSupplier = (database: AppDatabase, supplierId: string): Row<'suppliers'> =>
  database.selectOne<Row<'suppliers'>>('SELECT * FROM suppliers WHERE id = ? AND deleted_at IS NULL', [supplierId]) ??
  fail(notFoundError('Supplier'));

/** "SUP005" after four suppliers, whether they are still there or not. */
export function nextSupplierCode(database: AppDatabase): string {
  const { count } = database.selectOne('SELECT count(*) AS count FROM suppliers') as { count: number };
  for (let number = count + 1; ; number++) {
    const code = `SUP${String(number).padStart(3, '0')}`;
    if (!database.selectOne('SELECT 1 FROM suppliers WHERE code = ?', [code])) return code;
  }
}

/** Deleted suppliers give their codes back. */
export function ensureSupplierCodeFree(database: AppDatabase, code: string, ownerId: string | null): void {
  const owner = database.selectOne(
    'SELECT 1 FROM suppliers WHERE code = ? AND deleted_at IS NULL AND id IS NOT ? LIMIT 1',
    [code, ownerId],
  );
  if (owner) throw new AppError('CONFLICT', `Kode supplier ${code} sudah dipakai`, undefined, 'code');
}

/** Whether any document names the supplier. */
export const supplierIsUsed = (database: AppDatabase, supplierId: string): boolean =>
  ['purchase_orders', 'goods_receipts', 'payables', 'supplier_returns']
    // Only some stores of the family have returns to suppliers.
    .filter((table) => table !== 'supplier_returns' || hasTable(database, table))
    .some((table) => database.selectOne(`SELECT 1 FROM ${table} WHERE supplier_id = ? LIMIT 1`, [supplierId]));

/** What is still owed to the `suppliers` row called "s" in a query. */
export const openPayablesSql = `(SELECT coalesce(sum(amount - paid_amount), 0) FROM payables
  WHERE supplier_id = s.id AND status = 'OPEN')`;
