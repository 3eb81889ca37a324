import { recordAccountTransaction } from '../cash/account-transactions.ts';
import { bookExpenseOnDrawer } from '../cash/drawer-expenses.ts';
import { timeTaken } from '../cash/short-count.ts';
import { findRow, hasRow, insertRow, updateWhere } from '../core/database/rows.ts';
import { voidEntryId } from '../core/ids.ts';
import { nextDocumentNumber } from '../core/numbers.ts';
import type { RequestContext } from '../core/request-context.ts';
import { millisecondsAfter, nowIso } from '../core/time.ts';

interface BookedExpense {
  id: string;
  category: string;
  amount: number;
  at: string;
  takenAt?: string | undefined;
  accountId: string;
  /** Whose drawer it was paid from, where several cashiers are on duty. */
  drawerId?: string | null;
  payee: string | null;
  note: string | null;
  /** Null for one of the whole business. */
  locationId: string | null;
  isPrive: boolean;
}

/** Writes an expense down, and takes its money from its account and from the drawer behind that. Gives its number. */
export function bookExpense(context: RequestContext, expense: BookedExpense): string {
  const { database, session } = context;
  const { id, category, amount, at, takenAt = at, accountId, drawerId, payee, note, locationId, isPrive } = expense;
  const now = nowIso();
  // The expense itself keeps the time that was told.
  const leftAt = replacesCancelled(context, expense) ? now : isPrive ? timeTaken(context, expense, takenAt) : takenAt;
  const number = nextDocumentNumber(database, 'EXP');
  insertRow(database, 'expenses', {
    id,
    number,
    at,
    category,
    amount,
    account_id: accountId,
    payee,
    note,
    user_id: session.userId,
    location_id: locationId,
    prive: isPrive,
    created_at: now,
    updated_at: now,
  });
  recordAccountTransaction(database, {
    id,
    accountId,
    direction: 'OUT',
    amount,
    at: leftAt,
    category: 'EXPENSE',
    refType: 'expense',
    refId: id,
    locationId,
    userId: session.userId,
    note: [number, category, payee].filter(Boolean).join(' · '),
  });
  const reason = `${number} · ${isPrive ? 'Prive' : category}`;
  const shiftId = bookExpenseOnDrawer(context, { id, accountId, drawerId, amount, at: leftAt, reason });
  if (shiftId) updateWhere(database, 'expenses', { shift_id: shiftId }, 'id = ?', [id]);
  return number;
}

/**
 * Who corrects what an expense was for cancels it and notes as much anew. That has just brought its money back into the drawer,
 * and takes it out again, whenever it was paid.
 */
function replacesCancelled({ database }: RequestContext, expense: BookedExpense): boolean {
  const { accountId, amount, category, isPrive } = expense;
  const cancelled = database.selectAll<{ id: string; voidedAt: string }>(
    `SELECT id, voided_at AS voidedAt FROM expenses
     WHERE voided_at > ? AND account_id = ? AND amount = ? AND (category <> ? OR prive <> ?)
     ORDER BY voided_at`,
    [millisecondsAfter(nowIso(), -3_600_000), accountId, amount, category, Number(isPrive)],
  );
  const returned = cancelled.filter(({ id, voidedAt }) => {
    const income = findRow(database, 'cash_movements', voidEntryId(id, 'drawer'));
    // What had only explained a count has brought nothing back. After the last shift, the money lies in nobody's drawer.
    return income ? income.at >= voidedAt : hasRow(database, 'cash_movements', id);
  });
  // Each is replaced once: the next receipt of the same amount is another one.
  const { noted } = database.selectOne(
    'SELECT count(*) AS noted FROM expenses WHERE created_at >= ? AND account_id = ? AND amount = ?',
    [returned[0]?.voidedAt ?? '~', accountId, amount],
  ) as { noted: number };
  return returned.length > noted;
}
