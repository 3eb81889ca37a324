import { recordAccountTransaction } from '../cash/account-transactions.ts';
import { requireOpenShift } from '../cash/booking-shift.ts';
import { accountForPaymentMethod } from '../cash/cash-accounts.ts';
import { recordCashMovement } from '../cash/cash-movements.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { updateWhere } from '../core/database/rows.ts';
import { followingEntryId } from '../core/ids.ts';
import type { RequestContext } from '../core/request-context.ts';
import { addCustomerCredit, creditLeftOf } from '../customers/store-credit.ts';
import type { ServiceOrder } from './order-records.ts';

interface OrderPayback {
  amount: number;
  method: string;
  note: string;
  /** The refusal for who has no drawer to take the cash from. */
  needsShift: string;
}

/**
 * Gives a customer back what they have paid for an order, which holds that much less from then on. It lies in their
 * balance, so nobody gets more than is left there. Gives what was paid back.
 */
export function payBackFromBalance(
  context: RequestContext,
  { id, customer_id: customerId, deposit_amount }: ServiceOrder,
  { amount: wanted, method, note, needsShift }: OrderPayback,
  at: string,
): number {
  const { database, session } = context;
  const amount = creditLeftOf(database, customerId, wanted);
  if (amount < 1) return 0;
  // Two phones may cancel the same order: its deposit goes back once.
  const entryId = orderCreditId(database, id, `order-payback|${id}`);
  const booking = { id: entryId, at, refType: 'service_order', refId: id, note };
  addCustomerCredit(context, { ...booking, customerId, amount: -amount, kind: 'ADJUST' });
  if (method === 'CASH') {
    const shift = requireOpenShift(context, needsShift);
    recordCashMovement(context, { id: entryId, shiftId: shift.id, type: 'OUT', amount, reason: note });
  }
  recordAccountTransaction(database, {
    ...booking,
    accountId: accountForPaymentMethod(database, method),
    direction: 'OUT',
    category: 'OTHER_OUT',
    amount,
    userId: session.userId,
  });
  updateWhere(database, 'service_orders', { deposit_amount: deposit_amount - amount }, 'id = ?', [id]);
  return amount;
}

/** For an entry in a customer's balance that two phones may make for the same order. */
export const orderCreditId = (database: AppDatabase, orderId: string, what: string): string =>
  followingEntryId(
    what,
    database.selectAll("SELECT id FROM customer_credits WHERE ref_type = 'service_order' AND ref_id = ?", [orderId]),
  );
