import { walkInCustomer } from '../core/config/walk-in-customer.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { rowsWithText } from '../core/database/text-index.ts';
import { isPhoneInPiecesSql, searchedPhoneSql, searchPhoneDigits } from '../core/phone.ts';
import type { RequestContext } from '../core/request-context.ts';
import { singleBlanksSql, withSingleBlanks } from '../core/texts.ts';
import { customerTexts, isNameInPiecesSql } from './customer-indexes.ts';
import { type CustomerView, getCustomer } from './customer-view.ts';

/** Cash advances to staff are kept as customers, but nobody sells to them. One damaged record must not stop a search. */
export const notStaffDebtSql =
  "(flags_json IS NULL OR json_extract(iif(json_valid(flags_json), flags_json, '{}'), '$.staffKasbon') IS NULL)";

const listedSql = `deleted_at IS NULL AND merged_into IS NULL AND id <> ?1 AND ${notStaffDebtSql}`;

/**
 * Finds customers by any part of their name, phone or code, or by their whole member number; without a text, the
 * newest ones.
 */
export function searchCustomers(context: RequestContext, text: string, limit: number): CustomerView[] {
  const typed = withSingleBlanks(text.trim());
  const found =
    typed === '' ? newestCustomers(context.database, limit) : matchingCustomers(context.database, typed, limit);
  return found.map(({ id }) => getCustomer(context, id));
}

const newestCustomers = (database: AppDatabase, limit: number): { id: string }[] =>
  database.selectAll(
    `SELECT id FROM customers WHERE ${listedSql} ORDER BY created_at DESC, name COLLATE NOCASE LIMIT ?2`,
    [walkInCustomer.id, limit],
  );

/** Rows that the text index can't lead to. */
const inPieces = (conditionSql: string): string =>
  `SELECT rowid FROM customers WHERE deleted_at IS NULL AND merged_into IS NULL AND ${conditionSql}`;

function matchingCustomers(database: AppDatabase, typed: string, limit: number): { id: string }[] {
  const numbers = searchPhoneDigits(typed);
  const [dialled = null, ending = null] = numbers.map((digits) => `%${digits}%`);
  // The index holds numbers as they were typed: with a 0 in front, with the code of the country or with neither.
  const texts = [typed, ...numbers.slice(0, 1)].map((text) => text.replace(/^0/, ''));
  const rows = rowsWithText(database, customerTexts, texts);
  const byName = 'ORDER BY name COLLATE NOCASE, id LIMIT ?2';
  return database.selectAll(
    `SELECT id FROM customers WHERE rowid IN (
       SELECT * FROM (
         SELECT rowid FROM customers
         WHERE ${listedSql} AND ${
           rows === null
             ? '?6 IS NULL'
             : `rowid IN (SELECT value FROM json_each(?6)
               UNION ALL ${inPieces(isNameInPiecesSql)} UNION ALL ${inPieces(isPhoneInPiecesSql)} AND ?4 IS NOT NULL)`
         }
           AND (name LIKE ?3 OR ${isNameInPiecesSql} AND ${singleBlanksSql('name')} LIKE ?3 OR phone LIKE ?3 OR code LIKE ?3
             OR ?4 IS NOT NULL AND (${searchedPhoneSql} LIKE ?4 OR ${searchedPhoneSql} LIKE ?7)) ${byName})
       UNION ALL
       SELECT rowid FROM customers
       WHERE ${listedSql} AND id IN (SELECT coalesce(merged_into, id) FROM customers WHERE upper(member_no) = upper(?5))
     ) ${byName}`,
    [walkInCustomer.id, limit, `%${typed}%`, dialled, typed, rows, ending],
  );
}

/**
 * Somebody who may be meant by a name without a number. Only people can tell whether they are: it may be a namesake, and there
 * may be several.
 */
export function findCustomerByNameAlone(context: RequestContext, name: string): CustomerView | null {
  const typed = withSingleBlanks(name.trim());
  // "CV. Maju" is "CV Maju".
  const [, title, rest] = /^(\p{L}{1,4})\.? (.+)$/u.exec(typed) ?? [];
  const names = title ? [`${title} ${rest}`, `${title}. ${rest}`] : [typed, typed];
  const found = context.database.selectOne<{ id: string }>(
    `SELECT id FROM customers WHERE ${listedSql}
       AND (name COLLATE NOCASE IN (?2, ?3) OR ${isNameInPiecesSql} AND ${singleBlanksSql('name')} COLLATE NOCASE IN (?2, ?3))
     LIMIT 1`,
    [walkInCustomer.id, ...names],
  );
  return found && getCustomer(context, found.id);
}

/**
 * The ids of customers with such a number, as a JSON list, for who searches what is theirs. Empty where the text is no number,
 * and as long as thousands have it.
 */
export function customersWithPhone(database: AppDatabase, typed: string): string {
  const numbers = searchPhoneDigits(typed);
  const [dialled] = numbers;
  const rows = dialled === undefined ? null : rowsWithText(database, customerTexts, [dialled.replace(/^0/, '')]);
  if (rows === null) return '[]';
  const { ids } = database.selectOne(
    `SELECT json_group_array(id) AS ids FROM customers
     WHERE rowid IN (SELECT value FROM json_each(?) UNION ALL ${inPieces(isPhoneInPiecesSql)})
       AND (${numbers.map(() => `${searchedPhoneSql} LIKE ?`).join(' OR ')})`,
    [rows, ...numbers.map((digits) => `%${digits}%`)],
  ) as { ids: string };
  return ids;
}
