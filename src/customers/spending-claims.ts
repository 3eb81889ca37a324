import type { AppDatabase } from '../core/database/database.ts';
import type { Claim } from '../sync/claims.ts';
import { resolveMergedCustomer } from './merged-customers.ts';

/** For who spends what a person has: no other device can spend the same meanwhile. */
const spendingClaim =
  (what: 'points' | 'credit' | 'laundry_quota', word: string, when = 'beberapa detik lagi') =>
  (database: AppDatabase, customerId: string): Claim => ({
    key: `${what}:${resolveMergedCustomer(database, customerId)}`,
    refusal: (device) => `${word} pelanggan ini sedang dipakai di perangkat ${device}. Coba lagi ${when}.`,
  });

export const pointsClaim = spendingClaim('points', 'Poin');
export const creditClaim = spendingClaim('credit', 'Saldo');
export const quotaClaim = spendingClaim('laundry_quota', 'Kuota paket', 'sebentar');
