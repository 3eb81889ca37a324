import { recordAccountTransaction } from '../cash/account-transactions.ts';
import { accountForPaymentMethod } from '../cash/cash-accounts.ts';
import { type PaymentMethod, paymentMethodLabel } from '../cash/payment-methods.ts';
import { paymentSettings } from '../cash/payment-settings.ts';
import type { QuoteRequest } from '../catalog/pricing/quote.ts';
import type { PostedSale } from '../catalog/pricing/sale-hooks.ts';
import { memberIdOf } from '../core/config/walk-in-customer.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { insertRow } from '../core/database/rows.ts';
import { AppError, invalidError } from '../core/errors.ts';
import { groupThousands } from '../core/formats.ts';
import { uuidV7 } from '../core/ids.ts';
import { nextDocumentNumber } from '../core/numbers.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { RowChange } from '../core/schema/contract.ts';
import { isModuleOn } from '../core/settings.ts';
import { nowIso } from '../core/time.ts';
import { addCustomerCredit, requireCredit } from '../customers/store-credit.ts';
import { computeTender, type PaymentInput, storeCreditUsed, type TenderSummary, withoutChange } from './tender.ts';

/** Whether a total may be paid in this way, before anything is written. */
export function checkPayments(
  database: AppDatabase,
  total: number,
  payments: readonly PaymentInput[],
  {
    customerId,
    allowPayLater,
    agreedBefore,
  }: Pick<QuoteRequest, 'agreedBefore'> & { customerId: string | null; allowPayLater: boolean },
): TenderSummary {
  const tender = computeTender(total, payments);
  if (tender.applied > total) throw invalidError('Pembayaran non-tunai tidak boleh melebihi total belanja');

  const credit = storeCreditUsed(payments);
  if (credit > 0) {
    // Who gave no name has no balance, but for what was paid for the order that is sold.
    const holder = agreedBefore ? customerId : memberIdOf(customerId);
    if (holder === null) throw invalidError('Pilih pelanggan untuk membayar dengan saldo pelanggan');
    requireCredit(database, holder, credit);
  }

  if (tender.due > 0) {
    if (!allowPayLater) throw new AppError('PAYMENT_INSUFFICIENT', `Pembayaran kurang ${groupThousands(tender.due)}`);
    if (customerId === null) throw invalidError('Pilih pelanggan untuk transaksi bayar nanti / sebagian');
    if (!isModuleOn(database, 'finance')) throw invalidError('Modul keuangan (piutang) tidak aktif');
  }
  return tender;
}

/** Bought beforehand: the money came into an account when the balance or the card was paid for. */
const isPrepaid = (method: PaymentMethod): boolean => method === 'STORE_CREDIT' || method === 'GIFT_CARD';

/** Keeps each payment as it was handed over, and books on the accounts what remains of it without the change. */
export function recordPayments(
  context: RequestContext,
  sale: PostedSale,
  shiftId: string,
  payments: readonly PaymentInput[],
  change: number,
): void {
  const { database, session } = context;
  for (const payment of withoutChange(payments, change)) {
    const { method, amount, reference, kept } = payment;
    insertRow(database, 'payments', {
      id: uuidV7(),
      sale_id: sale.id,
      at: sale.at,
      method,
      amount,
      reference,
      shift_id: shiftId,
      created_at: sale.at,
      ...paymentVerificationFields(context, payment, sale.at),
    });
    if (isPrepaid(method) || kept === 0) continue;
    recordAccountTransaction(database, {
      accountId: accountForPaymentMethod(database, method),
      direction: 'IN',
      amount: kept,
      at: sale.at,
      category: 'SALE',
      refType: 'sale',
      refId: sale.id,
      userId: session.userId,
      note: `${sale.number} (${paymentMethodLabel(method)})`,
    });
  }
}

/** Money that nobody can see at the counter waits for somebody to confirm it, unless the cashier has done so. */
function paymentVerificationFields(
  { database, session }: RequestContext,
  { method, verificationStatus }: PaymentInput,
  at: string,
): RowChange<'payments'> {
  if (method === 'CASH' || isPrepaid(method)) return {};
  const status = verificationStatus ?? (paymentSettings(database).requireVerification ? 'PENDING' : 'VERIFIED');
  if (status === 'PENDING') return { verification_status: status };
  return {
    verification_status: status,
    verified_by: session.userId,
    verified_at: at,
    verify_note: 'Dikonfirmasi kasir saat transaksi',
  };
}

export function spendStoreCredit(context: RequestContext, sale: PostedSale, customerId: string, amount: number): void {
  addCustomerCredit(context, {
    customerId,
    amount: -amount,
    kind: 'PAYMENT',
    refType: 'sale',
    refId: sale.id,
    note: `Pembayaran ${sale.number}`,
    at: sale.at,
  });
}

/** What the customer still owes for the sale. */
export function createSaleReceivable(
  database: AppDatabase,
  sale: PostedSale,
  customerId: string,
  amount: number,
): void {
  const now = nowIso();
  insertRow(database, 'receivables', {
    id: uuidV7(),
    number: nextDocumentNumber(database, 'AR'),
    customer_id: customerId,
    sale_id: sale.id,
    at: sale.at,
    amount,
    note: `Penjualan ${sale.number}`,
    created_at: now,
    updated_at: now,
  });
}
