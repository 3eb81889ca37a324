import type { RequestContext } from '../core/request-context.ts';
import { requireBusinessProfile } from '../core/settings.ts';
import { type PaymentSettings, paymentSettings } from './payment-settings.ts';
import { readQrisPicture } from './qris-picture.ts';

interface PaymentSettingsPage {
  settings: PaymentSettings;
  qrisPicture: Uint8Array | null;
  /** Of the whole store, and not of this device alone. */
  maxCashierDiscountBps: number;
}

export async function loadPaymentSettings(context: RequestContext): Promise<PaymentSettingsPage> {
  return {
    settings: paymentSettings(context.database),
    qrisPicture: await readQrisPicture(context),
    maxCashierDiscountBps: requireBusinessProfile(context).max_cashier_discount_bps,
  };
}
