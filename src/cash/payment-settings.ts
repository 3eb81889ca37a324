import type { AppDatabase } from '../core/database/database.ts';
import { readSetting } from '../core/settings.ts';
import { isJsonObject } from '../core/stored-json.ts';
import { normalizePaymentMethods, type PaymentMethod } from './payment-methods.ts';

/** A bank account that customers are told to transfer to. */
export interface TransferAccount {
  bank: string;
  number: string;
  holder: string;
}

export interface PaymentSettings {
  enabledMethods: PaymentMethod[];
  transferAccounts: TransferAccount[];
  qrisImagePath: string | null;
  /** Whether payments other than cash wait until somebody has seen the money. */
  requireVerification: boolean;
}

export function paymentSettings(database: AppDatabase): PaymentSettings {
  const stored = readSetting<Partial<Record<keyof PaymentSettings, unknown>>>(database, 'payments') ?? {};
  const { enabledMethods, transferAccounts, qrisImagePath, requireVerification } = stored;
  return {
    enabledMethods: normalizePaymentMethods(
      Array.isArray(enabledMethods) ? enabledMethods : ['TRANSFER', 'QRIS_STATIC'],
    ),
    transferAccounts: Array.isArray(transferAccounts) ? transferAccounts.filter(isJsonObject).map(readAccount) : [],
    qrisImagePath: (qrisImagePath as string | undefined) ?? null,
    requireVerification: (requireVerification as boolean | undefined) ?? true,
  };
}

const readAccount = ({ bank, number, holder }: Record<string, unknown>): TransferAccount => ({
  bank: String(bank ?? ''),
  number: String(number ?? ''),
  holder: String(holder ?? ''),
});
