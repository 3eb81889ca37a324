import { hasPermission } from '../core/access.ts';
import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { insertRow, updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { invalidError } from '../core/errors.ts';
import { uuidV7 } from '../core/ids.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { RowChange } from '../core/schema/contract.ts';
import { trimOrNull } from '../core/texts.ts';
import { nowIso } from '../core/time.ts';
import { autoMergeCustomers } from './auto-merge.ts';
import {
  checkBirthDate,
  checkCreditLimit,
  checkCustomerGroup,
  checkCustomerName,
  validateEmail,
} from './customer-fields.ts';
import { notStaffDebtSql } from './customer-search.ts';
import { type CustomerView, getCustomer, getLiveCustomer, requireNotWalkIn, requireUnmerged } from './customer-view.ts';
import { findPhoneOwner } from './same-phone.ts';

export interface CustomerInput {
  name: string;
  phone: string | null;
  address?: string | null;
  notes?: string | null;
  /** This and the following keep their value when left out; an empty text clears them. */
  email?: string | null;
  /** "1990-05-31" */
  birthDate?: string | null;
  customerGroup?: string | null;
  /** In Rupiah; 0 is no limit. */
  creditLimit?: number | null;
}

/** Adds a customer and gives its id. */
export function createCustomer(context: RequestContext, input: CustomerInput): string {
  const { database, session } = context;
  const name = checkCustomerName(input.name);
  return runInTransaction(database, () => {
    const values = { name, ...checkedValues(database, input) };
    const id = uuidV7();
    const now = nowIso();
    insertRow(database, 'customers', { id, ...values, created_at: now, updated_at: now });
    writeAuditLog(database, session.userId, 'CREATE', 'customers', { entityId: id, after: values });
    autoMergeCustomers(database, { ids: [id] });
    return id;
  });
}

/** For the counter, where the new customer goes straight onto the sale. */
export const quickCreateCustomer = (context: RequestContext, input: CustomerInput): CustomerView =>
  runInTransaction(context.database, () => getCustomer(context, createCustomer(context, input)));

export function updateCustomer(context: RequestContext, id: string, input: CustomerInput): void {
  const { database, session } = context;
  const name = checkCustomerName(input.name);
  runInTransaction(database, () => {
    const stored = getLiveCustomer(database, id);
    requireUnmerged(stored);
    requireNotWalkIn(id);
    // Who sees masked contacts would save the mask.
    const contacts = hasPermission(context, 'customers.contact')
      ? {}
      : { phone: stored.phone, address: stored.address, email: null, birthDate: null };
    const values = { name, ...checkedValues(database, { ...input, ...contacts }, id) };
    updateWhere(database, 'customers', values, 'id = ?', [id]);
    writeAuditLog(database, session.userId, 'UPDATE', 'customers', { entityId: id, before: stored, after: values });
    autoMergeCustomers(database, { ids: [id] });
  });
}

function checkedValues(database: AppDatabase, input: CustomerInput, ownId?: string): RowChange<'customers'> {
  const { phone, email, address, notes, birthDate, customerGroup, creditLimit } = input;
  requireUniquePhone(database, phone, ownId);
  return {
    phone: trimOrNull(phone),
    email: given(email, validateEmail),
    address: trimOrNull(address),
    notes: trimOrNull(notes),
    birth_date: given(birthDate, checkBirthDate),
    customer_group: given(customerGroup, checkCustomerGroup),
    credit_limit: given(creditLimit, checkCreditLimit),
  };
}

/** A column without a given value stays as it is. */
const given = <Value, Result>(value: Value | null | undefined, check: (value: Value) => Result): Result | undefined =>
  value === null || value === undefined ? undefined : check(value);

function requireUniquePhone(database: AppDatabase, phone: string | null, exceptId?: string): void {
  const owner = findPhoneOwner(database, phone, exceptId);
  if (owner) throw invalidError(`Nomor telepon sudah dipakai pelanggan "${owner.name}"`, 'phone');
}

/** Where no goods have a price for a group, only a group that somebody has given before is worth a word. */
export const offersPriceGroup = (database: AppDatabase, customerGroup: string | null): boolean =>
  Boolean(customerGroup) ||
  database.selectOne("SELECT 1 FROM price_tiers WHERE customer_group <> '' AND deleted_at IS NULL LIMIT 1") !== null;

/** The price groups that customers or prices already name. */
export function customerPriceGroups(database: AppDatabase): string[] {
  const groups = database.selectAll<{ name: string }>(
    `SELECT customer_group AS name FROM customers WHERE customer_group IS NOT NULL AND ${notStaffDebtSql}
     UNION SELECT customer_group FROM price_tiers WHERE customer_group IS NOT NULL AND deleted_at IS NULL`,
  );
  return [...new Set(groups.map(({ name }) => name.toUpperCase()))].filter((name) => name !== '').sort();
}
