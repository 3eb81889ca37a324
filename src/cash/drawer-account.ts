import type { AppDatabase } from '../core/database/database.ts';
import { accountBalance, accountForPaymentMethod, ensureOutletDrawerAccount } from './cash-accounts.ts';
import { cashierShiftsAt } from './shifts.ts';

/**
 * What the outlet's account lacks of the cash that lies in its drawer, or has too much when it is below 0. They come
 * apart when money is taken home between two shifts, and nobody answers for that. Null where the drawer doesn't hold all
 * of the account's cash.
 */
export function missingOnAccount(database: AppDatabase, locationId: string, cash: number): number | null {
  const accountId = ensureOutletDrawerAccount(database, locationId);
  const isWhole = accountForPaymentMethod(database, 'CASH') === accountId;
  if (!isWhole || cashierShiftsAt(database, locationId).length > 0) return null;
  return cash - accountBalance(database, accountId);
}
