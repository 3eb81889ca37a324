import { writeAuditLog } from '../../../core/audit.ts';
import type { AppDatabase } from '../../../core/database/database.ts';
import { insertRow, updateWhere } from '../../../core/database/rows.ts';
import { formatRupiah } from '../../../core/formats.ts';
import { nextDocumentNumber } from '../../../core/numbers.ts';
import type { RequestContext } from '../../../core/request-context.ts';
import type { Row } from '../../../core/schema/contract.ts';
import { sumOf } from '../../../core/sum-of.ts';
import { nowIso } from '../../../core/time.ts';
import { recountOverpaid } from '../../../receivables/overpaid-debts.ts';
import { CellProblem } from './cell-parsers.ts';
import { hasOpeningBalances, openingEntryId, openingNote } from './opening-balances.ts';

type Debt = Pick<Row<'receivables'>, 'id' | 'amount' | 'paid_amount' | 'due_date' | 'status'>;

/** What a customer owes before a file is brought in. */
export interface KnownDebts {
  /** By earlier files. */
  brought: readonly Debt[];
  /** By now, all debts together. */
  owed: number;
  /** The list may say that, too. */
  isKeptList: boolean;
}

/** What a file changes about the debt that earlier files have brought. */
export type DebtChange =
  | { action: 'create'; amount: number; dueDate: string | null }
  | { action: 'update'; debt: Debt; amount: number; dueDate: string | null }
  | { action: 'cancel'; debt: Debt };

export function findKnownDebts(database: AppDatabase, recordIds: readonly string[]): KnownDebts {
  const debts = database.selectAll<Debt & { isBrought: boolean }>(
    `SELECT *, +sale_id IS NULL AND note = ?2 AS isBrought FROM receivables
     WHERE customer_id IN (SELECT value FROM json_each(?1)) AND (+status = 'OPEN' OR isBrought)`,
    [JSON.stringify(recordIds), openingNote],
  );
  const owed = sumOf(debts.filter(({ status }) => status === 'OPEN').map((debt) => restOf(debt)));
  return {
    brought: debts.filter(({ isBrought }) => isBrought),
    owed,
    isKeptList: owed > 0 && hasOpeningBalances(database, 'receivables'),
  };
}

const restOf = ({ amount, paid_amount }: Debt, owedAtFirst = amount): number => Math.max(0, owedAtFirst - paid_amount);

/**
 * Null for what the file leaves empty, and when nothing changes. Who keeps the list up to date notes in it what was paid and
 * bought here, too: then it says what is owed by now.
 */
export function openingDebtChange(
  { brought, owed, isKeptList }: KnownDebts,
  amount: number | null,
  dueDate: string | null,
): DebtChange | null {
  const debts = brought.filter(({ status }) => status !== 'CANCELLED');
  const [first, ...others] = debts;
  const same =
    amount === null && others.length === 0
      ? first
      : (debts.find((debt) => debt.amount === amount) ?? debts.find((debt) => restOf(debt) === amount));
  if (same) {
    const isLater = dueDate !== null && dueDate !== same.due_date;
    return isLater ? { action: 'update', debt: same, amount: same.amount, dueDate } : null;
  }
  if (amount === null || (isKeptList && amount === owed)) return null;
  if (!first) return amount > 0 ? { action: 'create', amount, dueDate } : null;
  if (others.length > 0) {
    throw new CellProblem('saldo piutang sudah tercatat beberapa kali untuk pelanggan ini. Ubah lewat menu Piutang');
  }
  if (amount < first.paid_amount) {
    throw new CellProblem(`saldo piutang tidak boleh di bawah yang sudah dibayar (${formatRupiah(first.paid_amount)})`);
  }
  if (amount === 0) return { action: 'cancel', debt: first };
  return { action: 'update', debt: first, amount, dueDate: dueDate ?? first.due_date };
}

/** How much more is owed after a change, or less. */
export function addedDebt(change: DebtChange): number {
  if (change.action === 'create') return change.amount;
  return restOf(change.debt, change.action === 'cancel' ? 0 : change.amount) - restOf(change.debt);
}

export function saveOpeningDebt(context: RequestContext, customerId: string, change: DebtChange): void {
  const { database, session } = context;
  const now = nowIso();
  const note = openingNote;
  if (change.action === 'cancel') {
    const { id } = change.debt;
    updateWhere(database, 'receivables', { status: 'CANCELLED' }, 'id = ?', [id]);
    writeAuditLog(database, session.userId, 'CANCEL', 'receivables', { entityId: id, note });
    return;
  }
  const { amount, dueDate } = change;
  const after = { amount, dueDate, note };
  if (change.action === 'update') {
    const { id, paid_amount } = change.debt;
    // A debt that was paid off is open again when more was owed.
    const status = paid_amount < amount ? 'OPEN' : 'PAID';
    updateWhere(database, 'receivables', { amount, due_date: dueDate, status }, 'id = ?', [id]);
    // What was paid beyond the debt so far may be owed now.
    recountOverpaid(database, [id]);
    writeAuditLog(database, session.userId, 'UPDATE', 'receivables', { entityId: id, after });
    return;
  }
  const id = openingEntryId(database, 'receivables', customerId);
  insertRow(database, 'receivables', {
    id,
    number: nextDocumentNumber(database, 'AR'),
    customer_id: customerId,
    at: now,
    due_date: dueDate,
    amount,
    note,
    created_at: now,
    updated_at: now,
  });
  writeAuditLog(database, session.userId, 'CREATE', 'receivables', { entityId: id, after });
}
