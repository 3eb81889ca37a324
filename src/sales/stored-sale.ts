import type { AppDatabase } from '../core/database/database.ts';
import { findRow } from '../core/database/rows.ts';
import { fail, invalidError, notFoundError } from '../core/errors.ts';
import type { Row } from '../core/schema/contract.ts';

export const findSale = (database: AppDatabase, saleId: string): Row<'sales'> | null =>
  findRow(database, 'sales', saleId);

export const getSale = (database: AppDatabase, saleId: string): Row<'sales'> =>
  findSale(database, saleId) ?? fail(notFoundError('Transaksi'));

export function requireReturnableSale({ status }: Row<'sales'>): void {
  if (status !== 'COMPLETED') throw invalidError('Transaksi yang di-void tidak bisa diretur');
}
