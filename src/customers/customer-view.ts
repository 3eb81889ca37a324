import { hasPermission } from '../core/access.ts';
import { maskMiddle } from '../core/audit.ts';
import { isWalkInCustomer, walkInCustomer } from '../core/config/walk-in-customer.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { fail, invalidError, notFoundError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { withMergedCustomers } from './merged-customers.ts';
import { creditBookedOn } from './store-credit.ts';

/** A customer as the signed-in user may see it. */
export interface CustomerView {
  contactsMasked: boolean;
  id: string;
  name: string;
  phone: string | null;
  address: string | null;
  notes: string | null;
  /** The balance of the store credit. */
  credit: number;
  memberNo: string | null;
  birthDate: string | null;
  /** There is a birth date, but not for this user. */
  birthDateHidden: boolean;
  email: string | null;
  /** The customer that this one was merged into. */
  mergedInto: string | null;
}

/** The stored customer, for rooms that need more of it than screens show. Merged customers are found too. */
export const findLiveCustomer = (database: AppDatabase, customerId: string): Row<'customers'> | null =>
  database.selectOne('SELECT * FROM customers WHERE id = ? AND deleted_at IS NULL', [customerId]);

export const getLiveCustomer = (database: AppDatabase, customerId: string): Row<'customers'> =>
  findLiveCustomer(database, customerId) ?? fail(notFoundError('Pelanggan'));

/** For whoever changes a customer: what is written on a merged record, nobody would find again. */
export function requireUnmerged({ merged_into }: Row<'customers'>): void {
  if (merged_into !== null) {
    throw invalidError('Pelanggan ini sudah digabung ke pelanggan lain — ubah data pelanggan utamanya');
  }
}

export function requireNotWalkIn(customerId: string): void {
  if (isWalkInCustomer(customerId)) {
    throw invalidError(
      `${walkInCustomer.name} dipakai bersama untuk order tanpa nama dan tidak dapat diubah, dihapus, atau digabung`,
    );
  }
}

export function getCustomer(context: RequestContext, customerId: string): CustomerView {
  const { database } = context;
  const customer = getLiveCustomer(database, customerId);
  const view = {
    contactsMasked: false,
    id: customer.id,
    name: customer.name,
    phone: customer.phone,
    address: customer.address,
    notes: customer.notes,
    credit: creditBookedOn(database, withMergedCustomers(database, customer.id)),
    memberNo: customer.member_no,
    birthDate: customer.birth_date,
    birthDateHidden: false,
    email: customer.email,
    mergedInto: customer.merged_into,
  };
  return hasPermission(context, 'customers.contact') ? view : maskContacts(view);
}

/** A number for who may call it; others see as much of it as tells two customers apart. */
export const shownPhone = (context: RequestContext, phone: string | null): string | null =>
  hasPermission(context, 'customers.contact') ? phone : phone && maskMiddle(phone);

const hidden = '•••';

const maskContacts = (view: CustomerView): CustomerView => ({
  ...view,
  contactsMasked: true,
  phone: view.phone && maskMiddle(view.phone),
  address: view.address && hidden,
  email: view.email === null ? null : hidden,
  birthDate: null,
  birthDateHidden: view.birthDate !== null,
});
