import { allOf } from '../core/database/sql-part.ts';
import { searchedPhoneSql, searchPhoneDigits } from '../core/phone.ts';
import type { RequestContext } from '../core/request-context.ts';
import { singleBlanksSql, withSingleBlanks } from '../core/texts.ts';
import type { FormSupplier } from './goods-receipt-form.ts';
import { canManagePurchasing } from './purchasing-access.ts';
import { openPayablesSql } from './supplier-records.ts';

/** A supplier as lists show it. */
export interface SupplierEntry extends FormSupplier {
  contactName: string | null;
  phone: string | null;
  isActive: boolean;
  /** What the store still owes. */
  payableBalance: number;
}

interface SupplierSearch {
  query?: string;
  /** Left out where goods are about to be bought. */
  includeInactive?: boolean;
}

/** Who is still in business with the store first, then by name. */
export function searchSuppliers(
  { database }: RequestContext,
  { query = '', includeInactive = true }: SupplierSearch = {},
): SupplierEntry[] {
  const text = withSingleBlanks(query.trim());
  const numbers = searchPhoneDigits(text).map((digits) => `%${digits}%`);
  const byNumber = numbers.map(() => `OR ${searchedPhoneSql} LIKE ?`).join(' ');
  const isFound = `(${singleBlanksSql('s.name')} LIKE ?1 OR s.code LIKE ?1 OR s.phone LIKE ?1 OR s.contact_name LIKE ?1 ${byNumber})`;
  const { sql, params } = allOf(
    { sql: 's.deleted_at IS NULL', params: [] },
    text === '' ? null : { sql: isFound, params: [`%${text}%`, ...numbers] },
    includeInactive ? null : { sql: 's.active = 1', params: [] },
  );
  return database.selectAll(
    `SELECT s.id, s.code, s.name, s.payment_term_days AS paymentTermDays, s.contact_name AS contactName, s.phone,
       s.active = 1 AS isActive, ${openPayablesSql} AS payableBalance
     FROM suppliers s WHERE ${sql} ORDER BY s.active DESC, s.name`,
    params,
  );
}

export interface SupplierList {
  suppliers: SupplierEntry[];
  mayManage: boolean;
}

export const loadSupplierList = (context: RequestContext, search: SupplierSearch): SupplierList => ({
  suppliers: searchSuppliers(context, search),
  mayManage: canManagePurchasing(context),
});
