import { recordTransferPair } from '../cash/account-transactions.ts';
import { requireOpenShift } from '../cash/booking-shift.ts';
import {
  accountBalance,
  ensureCashAccount,
  ensureOutletDrawerAccount,
  requireActiveAccount,
} from '../cash/cash-accounts.ts';
import { bookExpenseOnDrawer, bookIncomeOnDrawer } from '../cash/drawer-expenses.ts';
import { timeTaken } from '../cash/short-count.ts';
import { hasPermission } from '../core/access.ts';
import { writeAuditLog } from '../core/audit.ts';
import { hasRow } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { invalidError } from '../core/errors.ts';
import { uuidV7 } from '../core/ids.ts';
import { currentLocationId } from '../core/location.ts';
import type { RequestContext } from '../core/request-context.ts';
import { trimOrNull } from '../core/texts.ts';
import { nowIso } from '../core/time.ts';
import { staffName } from '../staff/staff-names.ts';

interface Transfer {
  fromAccountId: string;
  toAccountId: string;
  amount: number;
  note: string;
  /** Whose drawers those are, where several cashiers are on duty. */
  fromDrawerId?: string | null;
  toDrawerId?: string | null;
  /** When it left where it was, if that is some time ago. */
  at?: string;
}

/** Moves money between two of the store's own accounts. */
export function transferBetweenAccounts(context: RequestContext, transfer: Transfer): void {
  const { fromAccountId, toAccountId, fromDrawerId, toDrawerId, amount, at } = transfer;
  if (fromAccountId === toAccountId) throw invalidError('Akun asal dan tujuan harus berbeda', 'toAccountId');
  requireAmount(amount);
  const { database, session } = context;
  runInTransaction(database, () => {
    const [from, to] = [requireActiveAccount(database, fromAccountId), requireActiveAccount(database, toAccountId)];
    const note = trimOrNull(transfer.note);
    const groupId = moveMoney(context, {
      fromAccountId,
      toAccountId,
      amount,
      fromDrawerId,
      toDrawerId,
      at,
      refType: 'transfer',
      note: note ?? `Transfer ${from.name} → ${to.name}`,
    });
    writeAuditLog(database, session.userId, 'TRANSFER', 'account_transactions', {
      entityId: groupId,
      after: { fromAccountId, toAccountId, amount, note },
    });
  });
}

/** Takes cash out of this outlet's drawer for the store's common cash. */
export function depositToCompanyCash(
  context: RequestContext,
  amount: number,
  note: string,
  drawerId: string | null = null,
  at?: string,
): void {
  requireAmount(amount);
  const { database, session } = context;
  runInTransaction(database, () => {
    const from = ensureOutletDrawerAccount(database, currentLocationId(database));
    if (!hasPermission(context, 'finance.manage')) {
      requireOpenShift(context, 'Buka shift terlebih dahulu', 'NO_OPEN_SHIFT');
    }
    const to = ensureCashAccount(database, { id: 'company-cash', name: 'Kas perusahaan', type: 'CASH' });
    const groupId = moveMoney(context, {
      fromAccountId: from,
      toAccountId: to,
      amount,
      fromDrawerId: drawerId,
      at,
      refType: 'outlet_deposit',
      note: withNote('Setoran outlet', note),
    });
    writeAuditLog(database, session.userId, 'CREATE', 'outlet_deposits', {
      entityId: groupId,
      after: { amount, from, to, note: trimOrNull(note) },
    });
  });
}

/** Puts into this outlet's drawer what a courier has collected from customers. */
export function receiveCourierDeposit(
  context: RequestContext,
  courierUserId: string,
  amount: number,
  note: string,
  drawerId: string | null = null,
): void {
  requireAmount(amount);
  const { database, session } = context;
  runInTransaction(database, () => {
    const from = `courier-${courierUserId}`;
    if (!hasRow(database, 'cash_accounts', from)) {
      throw invalidError('Kurir ini tidak membawa uang tagihan');
    }
    if (accountBalance(database, from) < amount) {
      throw invalidError('Nominal melebihi uang yang dibawa kurir', 'amount');
    }
    const to = ensureOutletDrawerAccount(database, currentLocationId(database));
    const groupId = moveMoney(context, {
      fromAccountId: from,
      toAccountId: to,
      amount,
      toDrawerId: drawerId,
      refType: 'courier_deposit',
      note: withNote(`Setoran kurir ${staffName(database, courierUserId) ?? 'kurir'}`, note),
    });
    writeAuditLog(database, session.userId, 'CREATE', 'courier_deposits', {
      entityId: groupId,
      after: { courierUserId, amount, to },
    });
  });
}

function requireAmount(amount: number): void {
  if (amount < 1) throw invalidError('Nominal harus lebih dari 0', 'amount');
}

const withNote = (what: string, note: string): string => [what, note.trim()].filter((part) => part !== '').join(' · ');

type Move = Omit<Parameters<typeof recordTransferPair>[1], 'at' | 'groupId' | 'note'> & {
  note: string;
} & Pick<Transfer, 'fromDrawerId' | 'toDrawerId' | 'at'>;

/** Books both accounts, and the drawers behind them. Gives the id that both sides share. */
function moveMoney(context: RequestContext, move: Move): string {
  const { fromDrawerId, toDrawerId, at: toldAt = nowIso(), ...accounts } = move;
  const { fromAccountId, toAccountId, amount, note: reason } = accounts;
  const at = timeTaken(context, { accountId: fromAccountId, drawerId: fromDrawerId, amount }, toldAt);
  const groupId = uuidV7();
  const [outId, inId] = recordTransferPair(context, { ...accounts, at, groupId });
  bookExpenseOnDrawer(context, { id: outId, accountId: fromAccountId, drawerId: fromDrawerId, amount, at, reason });
  bookIncomeOnDrawer(context, { id: inId, accountId: toAccountId, drawerId: toDrawerId, amount, reason });
  return groupId;
}
