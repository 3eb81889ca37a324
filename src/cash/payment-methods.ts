/** Every way to pay that the store's records know, in the order in which screens offer them. */
const paymentMethodLabels = {
  CASH: 'Tunai',
  TRANSFER: 'Transfer',
  CARD: 'Kartu / EDC',
  QRIS_STATIC: 'QRIS (statis)',
  EWALLET: 'E-wallet',
  STORE_CREDIT: 'Saldo pelanggan',
  OTHER: 'Lainnya',
  QRIS_DYNAMIC: 'QRIS dinamis',
  GIFT_CARD: 'Gift card',
} as const;

export type PaymentMethod = keyof typeof paymentMethodLabels;

const paymentMethods = Object.keys(paymentMethodLabels) as PaymentMethod[];

/** A code that another version of the app wrote is shown as it is. */
export const paymentMethodLabel = (code: string): string =>
  Object.hasOwn(paymentMethodLabels, code) ? paymentMethodLabels[code as PaymentMethod] : code;

/** Bought or earned beforehand, or confirmed by a server: the store can't simply switch these on. */
const notSelectable: readonly PaymentMethod[] = ['STORE_CREDIT', 'QRIS_DYNAMIC', 'GIFT_CARD'];

/** The methods among the given codes that a store can take, in their fixed order. Cash is always one of them. */
export function normalizePaymentMethods(codes: readonly unknown[]): PaymentMethod[] {
  const chosen = new Set(['CASH', ...codes]);
  return paymentMethods.filter((method) => chosen.has(method) && !notSelectable.includes(method));
}
