import { requireOpenShift } from '../cash/booking-shift.ts';
import { ensureOutletDrawerAccount, requireActiveAccount } from '../cash/cash-accounts.ts';
import { hasPermission } from '../core/access.ts';
import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { AppError, invalidError } from '../core/errors.ts';
import { currentLocationId } from '../core/location.ts';
import type { RequestContext } from '../core/request-context.ts';
import { trimOrNull } from '../core/texts.ts';
import { bookExpense } from './book-expense.ts';

export interface NewExpense {
  /** Given to the form that makes it: one id is one expense, however often it is sent. */
  id: string;
  category: string;
  amount: number;
  /** When the money was paid. */
  at: string;
  /** When it had left its drawer, if somebody has said that this was earlier. */
  takenAt?: string;
  /** Null pays from the outlet's drawer. */
  accountId: string | null;
  /** Whose drawer it is, where several cashiers are on duty. */
  drawerId?: string | null;
  payee: string;
  note: string;
  /** The owner took the money for private use, which is no cost of the business. */
  isPrive: boolean;
}

interface RecordedExpense {
  id: string;
  number: string;
}

/** Notes money that was paid out, and takes it from its account and from the drawer behind that. */
export function recordExpense(context: RequestContext, expense: NewExpense): RecordedExpense {
  const { id, amount, isPrive } = expense;
  const category = expense.category.trim();
  if (isPrive && !hasPermission(context, 'finance.manage')) {
    throw new AppError('FORBIDDEN', 'Prive (uang pribadi pemilik) hanya bisa dicatat Pemilik atau Admin');
  }
  if (category === '') throw invalidError('Kategori wajib diisi', 'category');
  if (amount <= 0) throw invalidError('Nominal harus lebih dari 0', 'amount');
  const { database } = context;
  return runInTransaction(
    database,
    () => findRecorded(database, id, category, amount) ?? postExpense(context, { ...expense, category }),
  );
}

/** The same expense sent again. What was changed since must not look saved. */
function findRecorded(database: AppDatabase, id: string, category: string, amount: number): RecordedExpense | null {
  const recorded = database.selectOne<RecordedExpense & { isSame: boolean }>(
    'SELECT id, number, category = ? AND amount = ? AS isSame FROM expenses WHERE id = ?',
    [category, amount, id],
  );
  if (!recorded) return null;
  const { isSame, number } = recorded;
  if (!isSame) throw invalidError(`Isian ini sudah tersimpan sebagai ${number}. Tutup dulu, lalu catat yang baru.`);
  return { id, number };
}

function postExpense(context: RequestContext, expense: NewExpense): RecordedExpense {
  const { database, session } = context;
  const { id, category, amount, at, takenAt, drawerId, isPrive } = expense;
  const locationId = currentLocationId(database);
  const accountId = payingAccount(context, expense.accountId, locationId);
  const payee = trimOrNull(expense.payee);
  const note = trimOrNull(expense.note);
  const number = bookExpense(context, {
    ...{ id, category, amount, at, takenAt, accountId, drawerId, payee, note, locationId, isPrive },
  });
  writeAuditLog(database, session.userId, 'CREATE', 'expenses', {
    entityId: id,
    after: { category, amount, accountId, payee, note, prive: isPrive, photoUrl: null, number, locationId },
  });
  return { id, number };
}

/** A cashier pays from the outlet's drawer, and only while answering for one. */
function payingAccount(context: RequestContext, chosenId: string | null, locationId: string): string {
  const { database } = context;
  const drawerId = ensureOutletDrawerAccount(database, locationId);
  const accountId = chosenId || drawerId;
  if (!hasPermission(context, 'finance.manage')) {
    if (accountId !== drawerId) {
      throw new AppError('FORBIDDEN', 'Kasir hanya bisa mencatat pengeluaran dari kas cabang');
    }
    requireOpenShift(context, 'Buka shift terlebih dahulu', 'NO_OPEN_SHIFT');
  }
  return requireActiveAccount(database, accountId).id;
}
