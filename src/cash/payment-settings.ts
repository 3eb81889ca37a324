import * as v from 'valibot';
import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { validationError } from '../core/errors.ts';
import { listOf, orNull } from '../core/json.ts';
import type { RequestContext } from '../core/request-context.ts';
import { readSetting, writeSetting } from '../core/settings.ts';
import { normalizePaymentMethods } from './payment-methods.ts';
import type { TransferAccount } from './transfer-account.ts';

/** How this device takes money: other devices of the store have settings of their own. */
const settingKey = 'payments';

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
  transferAccounts: v.fallback(
    listOf(v.object({ bank: anythingAsText, number: anythingAsText, holder: anythingAsText })),
    [],
  ),
  /** Names the picture among `storePictures`. */
  qrisImagePath: orNull(v.string()),
  /** Whether payments other than cash wait until somebody has seen the money. */
  requireVerification: v.fallback(v.boolean(), true),
});

export type PaymentSettings = v.InferOutput<typeof paymentShape>;

export const paymentSettings = (database: AppDatabase): PaymentSettings =>
  readSetting(database, settingKey, paymentShape);

const mostTransferAccounts = 10;

/** Changes what is given and leaves the rest, also what only other versions know. */
export function updatePaymentSettings(
  { database, session }: RequestContext,
  { enabledMethods, transferAccounts, ...others }: Partial<PaymentSettings>,
): void {
  if (transferAccounts) checkTransferAccounts(transferAccounts);
  runInTransaction(database, () => {
    const before = readSetting(database, settingKey, v.looseObject({}));
    const after = {
      ...before,
      ...others,
      ...(enabledMethods && { enabledMethods: normalizePaymentMethods(enabledMethods) }),
      ...(transferAccounts && { transferAccounts: transferAccounts.map(trimmed) }),
    };
    writeSetting(database, settingKey, after);
    writeAuditLog(database, session.userId, 'UPDATE', 'settings', { entityId: settingKey, before, after });
  });
}

function checkTransferAccounts(accounts: readonly TransferAccount[]): void {
  if (accounts.length > mostTransferAccounts) throw validationError(`Paling banyak ${mostTransferAccounts} rekening`);
  for (const { bank, number } of accounts) {
    if (bank.trim() === '') throw validationError('Nama bank wajib diisi', 'bank');
    if (number.trim() === '') throw validationError('Nomor rekening wajib diisi', 'number');
  }
}

const trimmed = ({ bank, number, holder }: TransferAccount): TransferAccount => ({
  bank: bank.trim(),
  number: number.trim(),
  holder: holder.trim(),
});
