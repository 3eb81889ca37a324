import { writeAuditLog } from '../../core/audit.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { updateWhere } from '../../core/database/rows.ts';
import { runInTransaction } from '../../core/database/transaction.ts';
import { invalidError } from '../../core/errors.ts';
import { formatRupiah } from '../../core/formats.ts';
import type { RequestContext } from '../../core/request-context.ts';
import type { Row } from '../../core/schema/contract.ts';
import { nowIso } from '../../core/time.ts';
import { eraseCustomers, erasedName } from '../../customers/erased-customers.ts';
import { mergedCustomerIds } from '../../customers/merged-customers.ts';
import { countOpenRecords } from '../../customers/open-records.ts';
import { customerCreditBalance } from '../../customers/store-credit.ts';
import { forgetRemindedNumbers } from '../receivable-reminder.ts';
import { getDebtBookContact } from './debt-contacts.ts';
import { debtSummaryOf } from './debt-summary.ts';
import { markLinkRequestDecision, readPayload } from './link-requests.ts';

/** Forgets who somebody is, because they have asked for it. What they owe stays in the books: its sum is given back. */
export function eraseDebtContactData(context: RequestContext, contactId: string, requestId: string | null): number {
  const { database, session } = context;
  return runInTransaction(database, () => {
    const contact = getDebtBookContact(context, contactId);
    if (contact.supplier_id !== null) {
      const nobody = { name: erasedName, contact_name: null, phone: null, email: null, address: null, notes: null };
      updateWhere(database, 'suppliers', nobody, 'id = ?', [contact.supplier_id]);
    }
    if (contact.customer_id !== null) {
      requireNothingToFetch(database, contact.customer_id);
      forgetCustomer(database, contact.customer_id, requestId);
    } else forgetContact(database, contact, requestId);
    writeAuditLog(database, session.userId, 'ERASE', 'utang_contacts', { entityId: contactId });
    return debtSummaryOf(database, contact).theyOwe;
  });
}

/** Under all records that were merged into one another: each would show the name again. */
export function forgetCustomer(database: AppDatabase, customerId: string, requestId: string | null = null): void {
  const ids = mergedCustomerIds(database, customerId);
  eraseCustomers(database, ids);
  forgetRemindedNumbers(database, ids);
  const ofThem = 'customer_id IN (SELECT value FROM json_each(?))';
  // Whoever brings a vehicle next is asked for their name.
  updateWhere(database, 'vehicles', { customer_id: null }, ofThem, [JSON.stringify(ids)]);
  const contacts = database.selectAll<Row<'utang_contacts'>>(`SELECT * FROM utang_contacts WHERE ${ofThem}`, [
    JSON.stringify(ids),
  ]);
  for (const contact of contacts) forgetContact(database, contact, requestId);
}

type OwedPartsHook = (database: AppDatabase, customerIds: readonly string[]) => boolean;

let isOwedParts: OwedPartsHook = () => false;

/** For the room where customers pay for parts that are still to come. */
export function registerOwedParts(hook: OwedPartsHook): void {
  isOwedParts = hook;
}

/** Nobody can hand out the money, the vehicle or the parts of somebody whom nobody knows. */
export function requireNothingToFetch(database: AppDatabase, customerId: string): void {
  const balance = customerCreditBalance(database, customerId);
  if (balance !== 0) {
    throw invalidError(`Saldo pelanggan ini masih ${formatRupiah(balance)}. Habiskan dulu, lalu hapus datanya.`);
  }
  if (countOpenRecords(database, customerId, nowIso()).has('serviceOrders')) {
    throw invalidError('Pelanggan ini masih punya order yang berjalan. Selesaikan dulu, lalu hapus datanya.');
  }
  if (isOwedParts(database, mergedCustomerIds(database, customerId))) {
    throw invalidError('Pelanggan ini masih menunggu part yang sudah dibayar. Selesaikan dulu, lalu hapus datanya.');
  }
}

/** The way in which the debt book knows somebody, with all requests to forget it. */
function forgetContact(database: AppDatabase, contact: Row<'utang_contacts'>, requestId: string | null): void {
  const now = nowIso();
  const emptied = { nickname: null, phone_last4: null, track_code: null, link_rotated_at: now, erased_at: now };
  updateWhere(database, 'utang_contacts', emptied, 'id = ?', [contact.id]);
  const requests = database.selectAll<Row<'utang_link_requests'>>(
    "SELECT * FROM utang_link_requests WHERE contact_id = ? AND kind = 'ERASE' AND deleted_at IS NULL",
    [contact.id],
  );
  for (const request of requests) {
    if (readPayload(request.payload_json).decision) continue;
    markLinkRequestDecision(database, request, { decision: 'DONE', answered: request.id === requestId });
  }
}
