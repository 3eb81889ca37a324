import type { PaymentMethod } from '../cash/payment-methods.ts';
import { paymentSettings } from '../cash/payment-settings.ts';
import { hasPermission } from '../core/access.ts';
import type { SupervisorApproval } from '../core/approval.ts';
import { findRow } from '../core/database/rows.ts';
import type { RequestContext } from '../core/request-context.ts';
import { isModuleOn } from '../core/settings.ts';
import { debtLeft } from '../customers/credit-limit.ts';
import { isLoyaltyEnabled } from '../customers/loyalty/loyalty-settings.ts';
import { resolveMergedCustomer } from '../customers/merged-customers.ts';
import { freeCreditBalance } from '../customers/store-credit.ts';
import type { Bill } from './bill-changes.ts';
import type { Cart } from './cart.ts';
import { cartQuoteRequest } from './cart-quote.ts';
import { sellUnderClaims } from './checkout-claims.ts';
import { checkCashierDiscountLimit, manualDiscounts } from './discount-limit.ts';
import { postSale, type SaleCheckoutResult } from './post-sale.ts';
import { quoteSale } from './quote-sale.ts';
import type { PaymentInput } from './tender.ts';

/** What the payment sheet needs to know of a cart. */
export interface CartBill extends Bill {
  /** The customer's store credit, as far as it may be spent here. */
  credit: number;
  /** Members earn points with what they pay, but not from their credit. */
  givesPoints: boolean;
  methods: PaymentMethod[];
  /** Money that isn't cash waits for somebody to see it arrive, unless the cashier has. */
  checksLater: boolean;
  mayPayLater: boolean;
  /** Whose debt it becomes: the cart may still hold the customer before. */
  debtor: string | null;
  /** With a name, which the user may choose, the customer could. */
  couldPayLater: boolean;
  /** What the customer may still owe; null without a limit. */
  debtLeft: number | null;
  /** The discounts are more than this cashier can give alone. */
  needsApproval: boolean;
}

export function loadCartBill(context: RequestContext, cart: Cart): CartBill {
  const { database } = context;
  const { customerId } = cart;
  const { enabledMethods: methods, requireVerification: checksLater } = paymentSettings(database);
  const hasDebts = isModuleOn(database, 'finance');
  const debtor =
    customerId === null ? null : findRow(database, 'customers', resolveMergedCustomer(database, customerId));
  const quote = quoteSale(context, cartQuoteRequest(database, cart));
  return {
    total: quote.grandTotal,
    lines: quote.lines.map(({ key, name, total }) => ({ key, name, total })),
    credit: customerId === null ? 0 : freeCreditBalance(database, customerId),
    givesPoints: isLoyaltyEnabled(database),
    methods,
    checksLater,
    mayPayLater: customerId !== null && hasDebts,
    debtor: debtor?.name ?? null,
    couldPayLater: customerId === null && hasDebts && hasPermission(context, 'customers.view'),
    debtLeft: customerId === null ? null : debtLeft(context, customerId),
    needsApproval:
      hasPermission(context, 'sales.discount') &&
      !hasPermission(context, checkCashierDiscountLimit(context, manualDiscounts(quote))),
  };
}

interface CartPayment {
  payments: readonly PaymentInput[];
  /** Names this attempt to sell: one key is one sale, however often it is sent. */
  idempotencyKey: string;
  allowPayLater: boolean;
  supervisorCredentials: SupervisorApproval | null;
  /** What the customer was told to pay. */
  agreedTotal?: number;
}

export function sellCart(
  context: RequestContext,
  cart: Cart,
  { payments, idempotencyKey, allowPayLater, supervisorCredentials, agreedTotal }: CartPayment,
): Promise<SaleCheckoutResult> {
  const request = {
    ...cartQuoteRequest(context.database, cart),
    payments,
    idempotencyKey,
    allowPayLater,
    supervisorCredentials,
    agreedTotal,
    allowSupervisorApproval: true,
    heldSaleId: cart.heldSale?.id,
  };
  return sellUnderClaims(context, request, () => postSale(context, request));
}
