import type { AppDatabase } from '../../core/database/database.ts';
import { hasTable } from '../../core/database/rows.ts';
import { fail, notFoundError } from '../../core/errors.ts';
import type { RequestContext } from '../../core/request-context.ts';
import type { Row } from '../../core/schema/contract.ts';

/** Somebody in the debt book: a customer who owes the store, a supplier whom it owes, or both. */
export interface DebtContact extends Row<'utang_contacts'> {
  phone: string | null;
  displayName: string;
}

/** The name of the contact "uc", with its customer "cu" and supplier "su". */
export const contactNameSql = "coalesce(nullif(uc.nickname, ''), cu.name, su.name, 'Kontak')";
export const contactSourceSql = `utang_contacts uc LEFT JOIN customers cu ON cu.id = uc.customer_id
  LEFT JOIN suppliers su ON su.id = uc.supplier_id`;

export const getDebtBookContact = ({ database }: RequestContext, contactId: string | null): DebtContact =>
  database.selectOne<DebtContact>(
    `SELECT uc.*, coalesce(cu.phone, su.phone) AS phone, ${contactNameSql} AS displayName
     FROM ${contactSourceSql} WHERE uc.id = ? AND uc.deleted_at IS NULL`,
    [contactId],
  ) ?? fail(notFoundError('Kontak'));

/** The contact under which a customer stands in the debt book; null too where this build has none. */
export function debtBookContactOfCustomer(database: AppDatabase, customerId: string): Row<'utang_contacts'> | null {
  if (!hasTable(database, 'utang_contacts')) return null;
  return database.selectOne(
    `SELECT * FROM utang_contacts WHERE customer_id = ? AND deleted_at IS NULL AND erased_at IS NULL
     ORDER BY created_at LIMIT 1`,
    [customerId],
  );
}
