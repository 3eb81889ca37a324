import type { AppDatabase } from '../core/database/database.ts';
import type { Claim } from '../sync/claims.ts';
import { resolveMergedCustomer } from './merged-customers.ts';

/** For who spends what a person has: no other device can spend the same meanwhile. */
const spendingClaim =
  (what: 'points' | 'credit', word: string) =>
  (database: AppDatabase, customerId: string): Claim => ({
    key: `${what}:${resolveMergedCustomer(database, customerId)}`,
    refusal: (device) => `${word} pelanggan ini sedang dipakai di perangkat ${device}. Coba lagi beberapa detik lagi.`,
  });

export const pointsClaim = spendingClaim('points', 'Poin');
export const creditClaim = spendingClaim('credit', 'Saldo');
