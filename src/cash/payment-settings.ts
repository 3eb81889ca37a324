import * as v from 'valibot';
import type { AppDatabase } from '../core/database/database.ts';
import { listOf, orNull } from '../core/json.ts';
import { readSetting } from '../core/settings.ts';
import { normalizePaymentMethods } from './payment-methods.ts';

const anythingAsText = v.pipe(
  v.optional(v.unknown(), ''),
  v.transform((value) => String(value ?? '')),
);

const paymentShape = v.object({
  enabledMethods: v.fallback(
    v.pipe(
      v.array(v.unknown()),
      v.transform((codes) => normalizePaymentMethods(codes)),
    ),
    ['CASH', 'TRANSFER', 'QRIS_STATIC'],
  ),
  /** The bank accounts that customers are told to transfer to. */
  transferAccounts: v.fallback(
    listOf(v.object({ bank: anythingAsText, number: anythingAsText, holder: anythingAsText })),
    [],
  ),
  qrisImagePath: orNull(v.string()),
  /** Whether payments other than cash wait until somebody has seen the money. */
  requireVerification: v.fallback(v.boolean(), true),
});

export type PaymentSettings = v.InferOutput<typeof paymentShape>;

export const paymentSettings = (database: AppDatabase): PaymentSettings =>
  readSetting(database, 'payments', paymentShape);
