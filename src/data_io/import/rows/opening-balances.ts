import type { AppDatabase } from '../../../core/database/database.ts';
import { hasRow } from '../../../core/database/rows.ts';
import { followingEntryId, uuidV7 } from '../../../core/ids.ts';
import { toLocalPhone } from '../../../core/phone.ts';
import type { RequestContext } from '../../../core/request-context.ts';
import type { Row } from '../../../core/schema/contract.ts';
import { plainName } from '../../../core/texts.ts';
import { findLiveCustomer } from '../../../customers/customer-view.ts';
import { addLoyaltyPoints, loyaltyPointsBalance } from '../../../customers/loyalty/loyalty-points.ts';
import { mergedCustomerIds, resolveMergedCustomer } from '../../../customers/merged-customers.ts';
import { addCustomerCredit, customerCreditBalance } from '../../../customers/store-credit.ts';
import { CellProblem } from './cell-parsers.ts';

type Customer = Pick<Row<'customers'>, 'id' | 'name' | 'phone'>;

export const openingNote = 'Saldo awal impor';
export const openingRefType = 'import_opening';

const openingIdOf = (phone: string | null) => `import-opening|${toLocalPhone(phone)}`;

/** To whom files have given the first opening balances of this number, whatever number they have since. */
export function openingOwners(
  database: AppDatabase,
  phone: string | null,
): { recordId: string; owner: Row<'customers'> }[] {
  const records = database.selectAll<{ recordId: string }>(
    ['loyalty_ledger', 'customer_credits', 'receivables']
      .map((table) => `SELECT customer_id AS recordId FROM ${table} WHERE id = ?1`)
      .join(' UNION '),
    [followingEntryId(openingIdOf(phone), [])],
  );
  return records.flatMap(({ recordId }) => {
    const owner = findLiveCustomer(database, resolveMergedCustomer(database, recordId));
    return owner ? [{ recordId, owner }] : [];
  });
}

export const isCalled = (customer: Pick<Customer, 'name'>, name: string | null): boolean =>
  plainName(customer.name) === plainName(name ?? '');

/**
 * The records to which earlier files may have given the opening balances of a customer: the customer's own, those of the same
 * number that were merged into it, and one that had the number on another phone. What came with another number stays another
 * row of the file.
 */
export function openingRecordIds(database: AppDatabase, customer: Customer): string[] {
  const merged = database.selectAll<{ id: string; phone: string | null }>(
    'SELECT id, phone FROM customers WHERE merged_into = ?',
    [customer.id],
  );
  const ofSameNumber = merged.filter(({ phone }) => toLocalPhone(phone) === toLocalPhone(customer.phone));
  const owners = openingOwners(database, customer.phone).filter(({ owner }) => isCalled(owner, customer.name));
  return [...new Set([customer.id, ...ofSameNumber.map(({ id }) => id), ...owners.map(({ recordId }) => recordId)])];
}

const balances = {
  points: { table: 'loyalty_ledger', column: 'points', balanceOf: loyaltyPointsBalance, label: 'poin' },
  deposit: { table: 'customer_credits', column: 'amount', balanceOf: customerCreditBalance, label: 'saldo deposit' },
} as const;

/** Whether a list has brought such balances before: one that comes now may be kept up to date. */
export const hasOpeningBalances = (
  database: AppDatabase,
  table: 'loyalty_ledger' | 'customer_credits' | 'receivables',
): boolean => database.selectOne(`SELECT 1 FROM ${table} WHERE note = ? LIMIT 1`, [openingNote]) !== null;

/**
 * What is still to be booked so that the file's balance is there once, however often it is brought in. Who keeps the list up
 * to date notes in it what was paid in and used here, too, also of customers who had nothing at first: then it says what is
 * left by now.
 */
export function openingDifference(
  database: AppDatabase,
  kind: keyof typeof balances,
  recordIds: readonly string[],
  wanted: number,
): number {
  const { table, column, balanceOf, label } = balances[kind];
  const bookedOn = (ids: readonly string[]): number =>
    database.selectOne<{ total: number }>(
      `SELECT coalesce(sum(${column}), 0) AS total FROM ${table}
       WHERE customer_id IN (SELECT value FROM json_each(?)) AND ref_type = ?`,
      [JSON.stringify(ids), openingRefType],
    )?.total ?? 0;
  const booked = bookedOn(recordIds);
  const difference = wanted - booked;
  const [customerId] = recordIds;
  if (difference === 0 || customerId === undefined) return difference;
  const balance = balanceOf(database, customerId);
  // Who was merged into the customer has a row of their own in the list, with what it brought.
  const broughtToAll = bookedOn(mergedCustomerIds(database, customerId));
  const isTodays = wanted === balance || wanted === balance - broughtToAll + booked;
  if (isTodays && hasOpeningBalances(database, table)) return 0;
  if (difference < 0 && balance + difference < 0) {
    throw new CellProblem(`${label} tidak bisa dikurangi lagi: sebagian sudah dipakai pelanggan`);
  }
  return difference;
}

/**
 * The id of what a file brings along for a customer. Two phones may bring the same file in, each with a record of its own
 * for whoever is new: the number is what these share. Where it was somebody else's before, it says nothing.
 */
export function openingEntryId(
  database: AppDatabase,
  table: 'loyalty_ledger' | 'customer_credits' | 'receivables',
  customerId: string,
): string {
  const customer = database.selectOne('SELECT id, name, phone FROM customers WHERE id = ?', [customerId]) as Customer;
  const before = database.selectAll<{ id: string }>(
    `SELECT id FROM ${table} WHERE customer_id IN (SELECT value FROM json_each(?)) AND note = ?`,
    [JSON.stringify(openingRecordIds(database, customer)), openingNote],
  );
  const id = followingEntryId(openingIdOf(customer.phone), before);
  return hasRow(database, table, id) ? uuidV7() : id;
}

export function bookOpeningPoints(context: RequestContext, customerId: string, points: number): void {
  const id = openingEntryId(context.database, 'loyalty_ledger', customerId);
  addLoyaltyPoints(context, { id, customerId, points, kind: 'ADJUST', refType: openingRefType, note: openingNote });
}

export function bookOpeningDeposit(context: RequestContext, customerId: string, amount: number): void {
  const id = openingEntryId(context.database, 'customer_credits', customerId);
  addCustomerCredit(context, { id, customerId, amount, kind: 'ADJUST', refType: openingRefType, note: openingNote });
}
