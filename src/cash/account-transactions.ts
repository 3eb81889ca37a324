import type { AppDatabase } from '../core/database/database.ts';
import { hasRow, insertRow } from '../core/database/rows.ts';
import { uuidV7 } from '../core/ids.ts';
import { currentLocationIdOrNull } from '../core/location.ts';
import type { RequestContext } from '../core/request-context.ts';
import { nowIso } from '../core/time.ts';

/** Whether money comes to an account or drawer, or leaves it. */
export type MoneyDirection = 'IN' | 'OUT';

interface AccountTransaction {
  accountId: string;
  direction: MoneyDirection;
  amount: number;
  at: string;
  category: string;
  /** The document that moved the money. */
  refType?: string | null;
  refId?: string | null;
  userId?: string | null;
  note?: string | null;
  /** The outlet to which it belongs: this one, unless something is taken back that happened at another. */
  locationId?: string | null;
  /** Given where two devices may make the same booking: it is made once. */
  id?: string;
}

/** The one way in which money enters or leaves a cash or bank account. An amount of 0 or less leaves no trace. */
export function recordAccountTransaction(database: AppDatabase, transaction: AccountTransaction): void {
  if (transaction.amount <= 0 || hasRow(database, 'account_transactions', transaction.id)) return;
  const { locationId = currentLocationIdOrNull(database) } = transaction;
  insertTransaction(database, { ...transaction, locationId }, null);
}

interface Transfer {
  fromAccountId: string;
  toAccountId: string;
  amount: number;
  at: string;
  refType: 'transfer' | 'courier_deposit' | 'outlet_deposit';
  /** Shared by the two sides. */
  groupId: string;
  note: string | null;
}

/**
 * Both sides of a move between the store's own accounts, which belongs to no outlet but those of the accounts. Whether the
 * money is there is the caller's check. Gives the ids of what leaves and of what comes.
 */
export function recordTransferPair({ database, session }: RequestContext, transfer: Transfer): [string, string] {
  const { fromAccountId, toAccountId, amount, at, refType, groupId, note } = transfer;
  const side = { amount, at, category: 'TRANSFER', refType, refId: groupId, userId: session.userId, note };
  return [
    insertTransaction(database, { accountId: fromAccountId, direction: 'OUT', ...side }, groupId),
    insertTransaction(database, { accountId: toAccountId, direction: 'IN', ...side }, groupId),
  ];
}

function insertTransaction(database: AppDatabase, transaction: AccountTransaction, groupId: string | null): string {
  const { id = uuidV7() } = transaction;
  insertRow(database, 'account_transactions', {
    id,
    account_id: transaction.accountId,
    at: transaction.at,
    direction: transaction.direction,
    amount: transaction.amount,
    category: transaction.category,
    ref_type: transaction.refType,
    ref_id: transaction.refId,
    transfer_group_id: groupId,
    note: transaction.note,
    user_id: transaction.userId,
    created_at: nowIso(),
    location_id: transaction.locationId,
  });
  return id;
}
