import { walkInCustomer } from '../core/config/walk-in-customer.ts';
import type { AppDatabase } from '../core/database/database.ts';
import type { RequestContext } from '../core/request-context.ts';
import { type CustomerView, customerView } from './customer-view.ts';
import { searchPhoneDigits } from './phone-numbers.ts';

/** Indexed in this form: a query that writes it differently reads every customer's record. */
export const plainPhoneSql = "replace(replace(phone, '-', ''), ' ', '')";

/** Cash advances to staff are kept as customers, but nobody sells to them. One damaged record must not stop a search. */
export const notStaffDebtSql =
  "(flags_json IS NULL OR json_extract(iif(json_valid(flags_json), flags_json, '{}'), '$.staffKasbon') IS NULL)";

const listedSql = `deleted_at IS NULL AND merged_into IS NULL AND id <> ?1 AND ${notStaffDebtSql}`;

/**
 * Finds customers by any part of their name, phone or code, or by their whole member number; without a text, the
 * newest ones.
 */
export function searchCustomers(context: RequestContext, text: string, limit: number): CustomerView[] {
  const typed = text.trim();
  const found =
    typed === '' ? newestCustomers(context.database, limit) : matchingCustomers(context.database, typed, limit);
  return found.map(({ id }) => customerView(context, id));
}

const newestCustomers = (database: AppDatabase, limit: number): { id: string }[] =>
  database.selectAll(
    `SELECT id FROM customers WHERE ${listedSql} ORDER BY created_at DESC, name COLLATE NOCASE LIMIT ?2`,
    [walkInCustomer.id, limit],
  );

function matchingCustomers(database: AppDatabase, typed: string, limit: number): { id: string }[] {
  const digits = searchPhoneDigits(typed);
  return database.selectAll(
    `SELECT id FROM customers WHERE ${listedSql} AND (
       name LIKE ?3 OR phone LIKE ?3 OR code LIKE ?3 OR ${plainPhoneSql} LIKE ?4 OR member_no = ?5 COLLATE NOCASE
       OR id IN (SELECT merged_into FROM customers WHERE merged_into IS NOT NULL AND member_no = ?5 COLLATE NOCASE)
     ) ORDER BY name COLLATE NOCASE LIMIT ?2`,
    [walkInCustomer.id, limit, `%${typed}%`, digits === '' ? null : `%${digits}%`, typed],
  );
}
