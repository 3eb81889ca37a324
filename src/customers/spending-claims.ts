import type { RequestContext } from '../core/request-context.ts';
import { underClaim } from '../sync/claims.ts';
import { resolveMergedCustomer } from './merged-customers.ts';

/** Spends what a person has while no other device can spend the same. */
const spendingClaim =
  (what: 'points' | 'credit', word: string) =>
  <Result>(
    { database, services }: RequestContext,
    customerId: string,
    spend: () => Result | Promise<Result>,
  ): Promise<Result> =>
    underClaim(
      services,
      `${what}:${resolveMergedCustomer(database, customerId)}`,
      (device) => `${word} pelanggan ini sedang dipakai di perangkat ${device}. Coba lagi beberapa detik lagi.`,
      spend,
    );

export const withPointsClaim = spendingClaim('points', 'Poin');
export const withCreditClaim = spendingClaim('credit', 'Saldo');
