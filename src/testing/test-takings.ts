import { recordAccountTransaction } from '../cash/account-transactions.ts';
import { requireOpenShift } from '../cash/booking-shift.ts';
import { accountForPaymentMethod } from '../cash/cash-accounts.ts';
import { timeInDrawer } from '../cash/drawer-time.ts';
import { insertRow } from '../core/database/rows.ts';
import { uuidV7 } from '../core/ids.ts';
import type { RowChange } from '../core/schema/contract.ts';
import { nowIso } from '../core/time.ts';
import type { TestStore } from './test-store.ts';

/** Takes money for a sale without goods, on the shift or drawer of the moment. Gives the sale's id. */
export function takePayment(
  store: TestStore,
  paid: Partial<Record<'CASH' | 'TRANSFER', number>>,
  change: Partial<Pick<RowChange<'sales'>, 'status' | 'discount_total' | 'due_amount'>> & {
    change_amount?: number;
  } = {},
): string {
  const { database, context } = store;
  const shift = requireOpenShift(context);
  const id = uuidV7();
  const at = timeInDrawer(database, shift.id);
  const stamps = { at, created_at: at };
  const { change_amount: returned = 0, due_amount: due = 0 } = change;
  const kept = Object.values(paid).reduce((sum, amount) => sum + amount, -returned);
  insertRow(database, 'sales', {
    id,
    number: id,
    shift_id: shift.id,
    user_id: context.session.userId,
    location_id: shift.location_id,
    subtotal: kept + Number(due),
    grand_total: kept + Number(due),
    paid_total: kept,
    idempotency_key: id,
    updated_at: at,
    ...stamps,
    ...change,
  });
  for (const [method, amount] of Object.entries(paid)) {
    insertRow(database, 'payments', { id: uuidV7(), sale_id: id, method, amount, shift_id: shift.id, ...stamps });
    const booked = method === 'CASH' ? amount - returned : amount;
    book(store, method, { direction: 'IN', amount: booked, category: 'SALE', refType: 'sale', refId: id });
  }
  return id;
}

/** Gives money back for a sale; what goes against the customer's debt is not paid out. */
export function payBack(store: TestStore, saleId: string, method: string, total: number, receivableCredit = 0): void {
  const { database, context } = store;
  const at = nowIso();
  const id = uuidV7();
  insertRow(database, 'refunds', {
    id,
    number: id,
    sale_id: saleId,
    at,
    user_id: context.session.userId,
    reason: 'Rusak',
    method,
    total,
    receivable_credit: receivableCredit,
    shift_id: requireOpenShift(context).id,
    created_at: at,
  });
  const amount = total - receivableCredit;
  book(store, method, { direction: 'OUT', amount, category: 'REFUND', refType: 'refund', refId: id });
}

/** Takes cash from a customer who pays an old debt. It needs no shift, and names none. */
export function takeDebtPayment(store: TestStore, amount: number): void {
  const { database, context } = store;
  const at = nowIso();
  const stamps = { created_at: at, updated_at: at };
  const [customerId, receivableId, id] = [uuidV7(), uuidV7(), uuidV7()];
  insertRow(database, 'customers', { id: customerId, name: 'Tono', ...stamps });
  insertRow(database, 'receivables', {
    id: receivableId,
    number: receivableId,
    customer_id: customerId,
    at,
    ...stamps,
  });
  insertRow(database, 'receivable_payments', {
    id,
    receivable_id: receivableId,
    at,
    amount,
    account_id: accountForPaymentMethod(database, 'CASH'),
    user_id: context.session.userId,
    created_at: at,
  });
  const entry = { category: 'AR_PAYMENT', refType: 'receivable_payment', refId: id };
  book(store, 'CASH', { direction: 'IN', amount, ...entry });
}

type Entry = Omit<Parameters<typeof recordAccountTransaction>[1], 'accountId' | 'at'>;

const book = ({ database }: TestStore, method: string, entry: Entry): void =>
  recordAccountTransaction(database, {
    ...entry,
    accountId: accountForPaymentMethod(database, method),
    at: nowIso(),
  });
