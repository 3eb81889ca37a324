import { walkInCustomer } from '../core/config/walk-in-customer.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { groupBy } from '../core/group-by.ts';
import { isComparablePhone, localPhoneSql, toLocalPhone } from '../core/phone.ts';
import type { RequestContext } from '../core/request-context.ts';
import { type CustomerView, getCustomer } from './customer-view.ts';

interface PhoneOwner {
  id: string;
  name: string;
  phone: string;
}

/** Customers that can be told apart by their phone; the walk-in customer is everybody's. */
export const withPhoneSql = 'deleted_at IS NULL AND merged_into IS NULL AND phone IS NOT NULL AND id <> ?1';

/** Who has one of these numbers, by local number, each number's oldest customer first. */
export function customersByPhone(database: AppDatabase, phones: readonly (string | null)[]): Map<string, PhoneOwner[]> {
  const wanted = new Set(phones.map(toLocalPhone).filter(isComparablePhone));
  if (wanted.size === 0) return new Map();
  const candidates = database.selectAll<PhoneOwner>(
    `SELECT id, name, phone FROM customers WHERE ${withPhoneSql} AND ${localPhoneSql} IN (SELECT value FROM json_each(?2)) ORDER BY created_at, id`,
    [walkInCustomer.id, JSON.stringify(['', ...wanted])],
  );
  const localPhoneOf = ({ phone }: PhoneOwner) => toLocalPhone(phone);
  return groupBy(
    candidates.filter((candidate) => wanted.has(localPhoneOf(candidate))),
    localPhoneOf,
  );
}

/** The numbers that several customers may share: all others need no further look. */
export function repeatedPhones(database: AppDatabase): string[] {
  const rows = database.selectAll<{ phone: string }>(
    `SELECT phone FROM customers WHERE ${withPhoneSql} AND ${localPhoneSql} = ''
     UNION ALL SELECT phone FROM customers WHERE ${withPhoneSql} GROUP BY ${localPhoneSql} HAVING count(*) > 1`,
    [walkInCustomer.id],
  );
  return rows.map(({ phone }) => phone);
}

export function findPhoneOwner(database: AppDatabase, phone: string | null, exceptId?: string): PhoneOwner | null {
  const [owners = []] = customersByPhone(database, [phone]).values();
  return owners.find(({ id }) => id !== exceptId) ?? null;
}

/** For forms that warn while a number is typed; the customer being edited doesn't count. */
export function findCustomerWithSamePhone(
  context: RequestContext,
  phone: string | null,
  exceptId?: string,
): CustomerView | null {
  const owner = findPhoneOwner(context.database, phone, exceptId);
  return owner && getCustomer(context, owner.id);
}

/** Everybody who shares a number with somebody else, number by number. */
export function findDuplicatePhoneCustomers(context: RequestContext): CustomerView[] {
  const { database } = context;
  return [...customersByPhone(database, repeatedPhones(database)).values()]
    .filter((owners) => owners.length > 1)
    .flatMap((owners) => owners.map(({ id }) => getCustomer(context, id)));
}

/** For each of these customers who shares a number: the oldest other customer that has it. */
export function duplicatePhoneHints(database: AppDatabase, customerIds: readonly string[]): Map<string, PhoneOwner> {
  const customers = database.selectAll<{ id: string; phone: string | null }>(
    'SELECT id, phone FROM customers WHERE id IN (SELECT value FROM json_each(?))',
    [JSON.stringify(customerIds)],
  );
  const owners = customersByPhone(
    database,
    customers.map(({ phone }) => phone),
  );
  const hints = new Map<string, PhoneOwner>();
  for (const { id, phone } of customers) {
    const other = owners.get(toLocalPhone(phone))?.find((owner) => owner.id !== id);
    if (other) hints.set(id, other);
  }
  return hints;
}
