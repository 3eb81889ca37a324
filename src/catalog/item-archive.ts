import { writeAuditLog } from '../core/audit.ts';
import { updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { fail, notFoundError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import { findItem } from './product-records.ts';

/** Takes an item out of sale without deleting it, or brings it back. */
export function setItemArchived(context: RequestContext, itemId: string, archived: boolean): void {
  const { database, session } = context;
  runInTransaction(database, () => {
    const item = findItem(database, itemId) ?? fail(notFoundError('Produk'));
    if ((item.archived === 1) === archived) return;
    updateWhere(database, 'items', { archived }, 'id = ?', [itemId]);
    writeAuditLog(database, session.userId, archived ? 'ARCHIVE' : 'UNARCHIVE', 'items', { entityId: itemId });
  });
}
