import { recordAccountTransaction } from '../../cash/account-transactions.ts';
import { requireOpenShift } from '../../cash/booking-shift.ts';
import { accountForPaymentMethod, ensureOutletDrawerAccount } from '../../cash/cash-accounts.ts';
import { recordCashMovement } from '../../cash/cash-movements.ts';
import { hasPermission } from '../../core/access.ts';
import { writeAuditLog } from '../../core/audit.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { runInTransaction } from '../../core/database/transaction.ts';
import { AppError, fail, invalidError, notFoundError } from '../../core/errors.ts';
import { groupThousands } from '../../core/formats.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { nowIso } from '../../core/time.ts';
import { getLiveCustomer } from '../customer-view.ts';
import { resolveMergedCustomer } from '../merged-customers.ts';
import { addCustomerCredit, customerCreditBalance } from '../store-credit.ts';
import { topupPresets } from './top-up-presets.ts';
import { shiftNeededForTopup, topupReason } from './top-up-texts.ts';

export interface TopupRequest {
  customerId: string;
  /** Made by the screen and kept while it is open: sent twice, it is one top-up. */
  number: string;
  method: string;
  /** One of the amounts that the store offers; null for any other. */
  productId: string | null;
  amount: number | null;
}

export interface TopupResult {
  number: string;
  /** With the bonus. */
  credited: number;
  bonus: number;
  balance: number;
}

const topupMethods = ['CASH', 'TRANSFER', 'QRIS_STATIC', 'QRIS', 'EWALLET', 'DEBIT', 'CREDIT'];
const smallest = 1_000;
const largest = 100_000_000;
/** What the bookings of a top-up refer to, by its number. */
const refType = 'customer_credit';

/** A customer pays money into the store credit. What the store adds to it is a booking of its own. */
export function topUpCustomerCredit(context: RequestContext, request: TopupRequest): TopupResult {
  const { number, method } = request;
  if (!hasPermission(context, 'sales.checkout')) {
    throw new AppError('FORBIDDEN', 'Top up saldo memerlukan hak transaksi kasir');
  }
  if (number.length < 8 || number.length > 40) throw invalidError('Nomor top up tidak valid');
  if (!topupMethods.includes(method)) throw invalidError('Metode pembayaran top up tidak valid');
  return runInTransaction(
    context.database,
    () => findPostedTopup(context.database, request) ?? postTopup(context, request),
  );
}

function findPostedTopup(database: AppDatabase, { number, customerId }: TopupRequest): TopupResult | null {
  const posted = findTopup(database, number);
  if (!posted) return null;
  // The bookings name who goes on after a merge, the screen may still name the other.
  const [bookedOn, wanted] = [posted.customerId, customerId].map((id) => resolveMergedCustomer(database, id));
  if (bookedOn !== wanted) throw invalidError('Nomor top up sudah dipakai');
  const { paid, bonus } = posted;
  return { number, credited: paid + bonus, bonus, balance: customerCreditBalance(database, customerId) };
}

function postTopup(context: RequestContext, request: TopupRequest): TopupResult {
  const { database, session } = context;
  const { customerId, number, method } = request;
  const customer = getLiveCustomer(database, customerId);
  const { price, value, name } = chosenAmount(database, request);
  const bonus = Math.max(0, value - price);
  const at = nowIso();
  const accountId =
    method === 'CASH'
      ? takeCash(context, price, `${topupReason} ${customer.name}`)
      : accountForPaymentMethod(database, method);

  const cause = { customerId, refType, refId: number, at };
  let balance = addCustomerCredit(context, { ...cause, amount: price, kind: 'TOPUP', note: name });
  if (bonus > 0)
    balance = addCustomerCredit(context, { ...cause, amount: bonus, kind: 'BONUS', note: `Bonus ${name}` });
  recordAccountTransaction(database, {
    accountId,
    direction: 'IN',
    amount: price,
    at,
    category: 'OTHER_IN',
    refType,
    refId: number,
    userId: session.userId,
    note: `${topupReason} ${customer.name} (${name})`,
  });
  writeAuditLog(database, session.userId, 'TOPUP', 'customer_credits', {
    entityId: customerId,
    after: { id: number, value: price + bonus, price, bonus, method, balance },
  });
  return { number, credited: price + bonus, bonus, balance };
}

function chosenAmount(
  database: AppDatabase,
  { productId, amount }: TopupRequest,
): { price: number; value: number; name: string } {
  if (productId !== null) {
    const preset = topupPresets(database).find(({ id }) => id === productId);
    return preset?.active ? preset : fail(invalidError('Produk top up tidak ditemukan atau nonaktif'));
  }
  const price = amount ?? 0;
  if (price < smallest) throw invalidError(`Nominal top up minimal Rp${groupThousands(smallest)}`, 'amount');
  if (price > largest) throw invalidError('Nominal top up terlalu besar', 'amount');
  return { price, value: price, name: 'Nominal lain' };
}

/** Gives the account of the drawer that the cash lies in now. */
function takeCash(context: RequestContext, amount: number, reason: string): string {
  const drawer = requireOpenShift(context, shiftNeededForTopup);
  recordCashMovement(context, { shiftId: drawer.id, type: 'IN', amount, reason });
  return ensureOutletDrawerAccount(context.database, drawer.location_id);
}

interface TopupRecord {
  customerId: string;
  at: string;
  userId: string | null;
  /** The name of the amount that was chosen. */
  note: string | null;
  accountId: string | null;
  /** Where the money was paid in. */
  locationId: string | null;
  paid: number;
  bonus: number;
}

const findTopup = (database: AppDatabase, number: string): TopupRecord | null =>
  database.selectOne(
    `SELECT customer_id AS customerId, at, user_id AS userId, note, amount AS paid,
       (SELECT coalesce(sum(amount), 0) FROM customer_credits
        WHERE ref_type = 'customer_credit' AND ref_id = ?1 AND kind = 'BONUS') AS bonus,
       (SELECT account_id FROM account_transactions WHERE ref_type = 'customer_credit' AND ref_id = ?1) AS accountId,
       (SELECT location_id FROM account_transactions WHERE ref_type = 'customer_credit' AND ref_id = ?1) AS locationId
     FROM customer_credits WHERE ref_type = 'customer_credit' AND ref_id = ?1 AND kind = 'TOPUP'`,
    [number],
  );

export const loadTopup = (database: AppDatabase, number: string): TopupRecord =>
  findTopup(database, number) ?? fail(notFoundError('Top up'));
