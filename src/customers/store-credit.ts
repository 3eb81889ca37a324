import { isWalkInCustomer } from '../core/config/walk-in-customer.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { hasRow, hasTable, insertRow } from '../core/database/rows.ts';
import { AppError, invalidError } from '../core/errors.ts';
import { groupThousands } from '../core/formats.ts';
import { uuidV7 } from '../core/ids.ts';
import { isNotClosedSql } from '../core/order-statuses.ts';
import type { RequestContext } from '../core/request-context.ts';
import { nowIso } from '../core/time.ts';
import { mergedCustomerIds, resolveMergedCustomer } from './merged-customers.ts';

interface CreditBooking {
  customerId: string;
  /** Positive adds to the balance, negative spends. */
  amount: number;
  kind: 'TOPUP' | 'BONUS' | 'PAYMENT' | 'REFUND' | 'ADJUST';
  /** What caused the booking, such as "sale", and its id. */
  refType: string;
  refId?: string | null;
  note: string;
  /** When it happened; now by default. */
  at?: string;
  /** Given where two devices may make the same booking: it is made once. */
  id?: string;
}

/**
 * Books on a customer's store credit ("saldo") and gives the new balance. Nobody can spend more than there is, but money
 * always comes in, and a wrong refund goes out: two devices may have spent the same balance, and a return must still be
 * possible.
 */
export function addCustomerCredit({ database, session }: RequestContext, booking: CreditBooking): number {
  const { amount, kind, refType, refId, note } = booking;
  if (amount === 0) throw invalidError('Nominal saldo tidak valid');
  const customerId = resolveMergedCustomer(database, booking.customerId);
  const balance =
    amount < 0 && kind !== 'REFUND'
      ? requireCredit(database, customerId, -amount)
      : customerCreditBalance(database, customerId);
  if (hasRow(database, 'customer_credits', booking.id)) return balance;
  const now = nowIso();
  insertRow(database, 'customer_credits', {
    id: booking.id ?? uuidV7(),
    customer_id: customerId,
    at: booking.at ?? now,
    amount,
    kind,
    ref_type: refType,
    ref_id: refId,
    note,
    user_id: session.userId,
    created_at: now,
  });
  return balance + amount;
}

/**
 * Gives the balance, and refuses when less is there than somebody wants to spend. All who gave no name share one: there
 * each order knows what was paid for it, and what two phones have paid out twice must not be missing to the next.
 */
export function requireCredit(database: AppDatabase, customerId: string, spent: number): number {
  const balance = customerCreditBalance(database, customerId);
  if (balance < spent && !isWalkInCustomer(customerId)) {
    throw new AppError('INSUFFICIENT_CREDIT', `Saldo pelanggan tidak cukup (sisa Rp ${groupThousands(balance)})`);
  }
  return balance;
}

/** What is left of money that was paid beforehand: its customer may have spent it since. */
export const creditLeftOf = (database: AppDatabase, customerId: string, paid: number): number =>
  isWalkInCustomer(customerId) ? paid : Math.min(paid, customerCreditBalance(database, customerId));

/** Now, or as it was right after some time. */
export const customerCreditBalance = (database: AppDatabase, customerId: string, until: string | null = null): number =>
  creditBookedOn(database, mergedCustomerIds(database, customerId), until);

export function creditBookedOn(
  database: AppDatabase,
  customerIds: readonly string[],
  until: string | null = null,
): number {
  const row = database.selectOne<{ total: number }>(
    `SELECT coalesce(sum(amount), 0) AS total FROM customer_credits
     WHERE customer_id IN (SELECT value FROM json_each(?1)) AND (?2 IS NULL OR at <= ?2)`,
    [JSON.stringify(customerIds), until],
  );
  return row?.total ?? 0;
}

/** What may be spent at the counter: deposits for work in progress lie in the balance but are already promised. */
export function freeCreditBalance(database: AppDatabase, customerId: string): number {
  const customerIds = mergedCustomerIds(database, customerId);
  const balance = creditBookedOn(database, customerIds);
  if (!hasTable(database, 'service_orders')) return Math.max(0, balance);
  const deposits = database.selectOne<{ total: number }>(
    `SELECT coalesce(sum(deposit_amount), 0) AS total FROM service_orders
     WHERE customer_id IN (SELECT value FROM json_each(?)) AND ${isNotClosedSql} AND prepaid_sale_id IS NULL`,
    [JSON.stringify(customerIds)],
  );
  return Math.max(0, balance - (deposits?.total ?? 0));
}
