import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { AppError, invalidError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import { nowIso } from '../core/time.ts';
import { getLiveCustomer, requireNotWalkIn, requireUnmerged } from '../customers/customer-view.ts';
import { countOpenRecords } from '../customers/open-records.ts';
import { catchUpWithOthers } from '../sync/catch-up.ts';
import { forgetCustomer, requireNothingToFetch } from './debt-book/erase-contact.ts';

/**
 * Forgets who a customer is, because they have asked for it. The record stays, without a name: the books rest on it, and
 * so does what other devices still send. This can't be undone, so the device first learns what they know of money owed.
 */
export async function eraseCustomer(context: RequestContext, customerId: string): Promise<void> {
  if (!(await catchUpWithOthers(context.services))) {
    throw new AppError(
      'ERASE_OFFLINE',
      'Data pelanggan hanya bisa dihapus saat online. Periksa koneksi lalu coba lagi.',
    );
  }
  const { database, session } = context;
  runInTransaction(database, () => {
    requireNotWalkIn(customerId);
    requireUnmerged(getLiveCustomer(database, customerId));
    requireNothingOpen(database, customerId);
    forgetCustomer(database, customerId);
    writeAuditLog(database, session.userId, 'ERASE', 'customers', { entityId: customerId });
  });
}

function requireNothingOpen(database: AppDatabase, customerId: string): void {
  if (countOpenRecords(database, customerId, nowIso()).has('openReceivables')) {
    throw invalidError('Piutang pelanggan ini belum lunas. Terima pembayarannya dulu, lalu hapus datanya.');
  }
  requireNothingToFetch(database, customerId);
}
