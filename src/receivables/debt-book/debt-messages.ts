import * as v from 'valibot';
import { writeAuditLog } from '../../core/audit.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { insertRow } from '../../core/database/rows.ts';
import { runInTransaction } from '../../core/database/transaction.ts';
import { AppError, fail, notFoundError } from '../../core/errors.ts';
import { uuidV7 } from '../../core/ids.ts';
import { orNull } from '../../core/json.ts';
import { debtWhatsAppNumber } from '../../core/phone.ts';
import type { RequestContext } from '../../core/request-context.ts';
import type { Row } from '../../core/schema/contract.ts';
import { readSetting, requireBusinessProfile } from '../../core/settings.ts';
import { nowIso } from '../../core/time.ts';
import { mergedCustomerIds } from '../../customers/merged-customers.ts';
import { type DebtContact, debtBookContactOfCustomer, getDebtBookContact } from './debt-contacts.ts';
import { type OpenDebt, openDebtsOf, sumOfDebts } from './open-debts.ts';
import { applyReminderPolicy, type DebtMessageAction } from './reminder-policy.ts';
import { composeDebtReminder, type DebtReminderText } from './reminder-text.ts';

/** A message for somebody to send by WhatsApp, or by another app where there is no number. */
export interface DebtMessage extends DebtReminderText {
  whatsAppNumber: string | null;
}

/** Gives a customer the way to the page with all that they owe. */
export function shareCustomerDebtLink(
  context: RequestContext,
  customerId: string,
): Pick<DebtMessage, 'text' | 'whatsAppNumber'> {
  const contact = debtBookContactOfCustomer(context.database, customerId) ?? fail(notFoundError('Kontak Zire Rizur'));
  if (contact.track_code === null) {
    throw new AppError('LINK_OFF', 'Tautan rincian belum aktif di Kovani POS ini.');
  }
  const { text, whatsAppNumber } = sendDebtBookMessage(context, contact.id, 'SHARE_LINK');
  return { text, whatsAppNumber };
}

/**
 * Writes a message to a debtor, if the rules let one go now, and notes it as sent: nobody learns what becomes of it in
 * WhatsApp. In quiet hours it is refused with QUIET until the user wants it all the same.
 */
export function sendDebtBookMessage(
  context: RequestContext,
  contactId: string,
  action: DebtMessageAction,
  inQuietHours = false,
): DebtMessage {
  const { database } = context;
  return runInTransaction(database, () => {
    const contact = getDebtBookContact(context, contactId);
    const debts = openDebtsOf(database, contact);
    const refusal = applyReminderPolicy(
      action,
      reminderState(contact, debts),
      reminderHistory(database, contact),
      new Date(),
    );
    if (refusal && !(refusal.code === 'QUIET' && inQuietHours)) throw refusal;
    const whatsAppNumber = debtWhatsAppNumber(contact.phone);
    noteAsSent(context, contact, action, whatsAppNumber ? 'WA' : 'SHARE');
    return { ...buildDebtReminderMessage(context, contact, debts), whatsAppNumber };
  });
}

const reminderState = (contact: DebtContact, debts: readonly OpenDebt[]) => ({
  displayName: contact.displayName,
  kind: contact.kind,
  theyOwe: sumOfDebts(debts),
  remindOn: contact.remind_on === null ? null : contact.remind_on === 1,
  remindStoppedAt: contact.remind_stopped_at,
  disputedAt: contact.disputed_at,
});

/** When the customer was written to about debts, under whichever name the debt book or the store has them. */
const reminderHistory = (database: AppDatabase, { customer_id }: DebtContact): string[] =>
  database
    .selectAll<{ time: string }>(
      `SELECT coalesce(sent_at, due_at) AS time FROM customer_reminders
       WHERE customer_id IN (SELECT value FROM json_each(?)) AND kind = 'UTANG' AND status = 'SENT' ORDER BY time`,
      [JSON.stringify(customer_id === null ? [] : mergedCustomerIds(database, customer_id))],
    )
    .map(({ time }) => time);

function noteAsSent(
  { database, session }: RequestContext,
  { id, customer_id }: DebtContact,
  action: DebtMessageAction,
  channel: 'WA' | 'SHARE',
): void {
  if (customer_id === null) return;
  const now = nowIso();
  insertRow(database, 'customer_reminders', {
    id: uuidV7(),
    customer_id,
    kind: 'UTANG',
    due_at: now,
    message: action === 'SHARE_LINK' ? 'Tautan rincian dibagikan' : 'Pengingat WA',
    status: 'SENT',
    ref_type: 'utang_contact',
    ref_id: id,
    sent_at: now,
    channel,
    user_id: session.userId,
    created_at: now,
    updated_at: now,
  });
  writeAuditLog(database, session.userId, 'SEND', 'utang_contacts', { entityId: id, after: { action, channel } });
}

const utangShape = v.object({ madeWith: v.fallback(v.boolean(), true), template: orNull(v.string()) });

function buildDebtReminderMessage(
  context: RequestContext,
  contact: DebtContact,
  debts: readonly OpenDebt[],
): DebtReminderText {
  const { database } = context;
  const book = database.selectOne<Row<'utang_books'>>(
    'SELECT * FROM utang_books WHERE deleted_at IS NULL ORDER BY created_at, id LIMIT 1',
  );
  const { madeWith, template } = readSetting(database, 'utang', utangShape);
  return composeDebtReminder({
    bookName: book?.name ?? requireBusinessProfile(context).name,
    mode: book?.mode ?? 'USAHA',
    ownerName: book?.owner_name ?? null,
    contactName: contact.displayName,
    trackCode: contact.track_code,
    debts,
    theyOwe: sumOfDebts(debts),
    template,
    hasFooter: madeWith,
  });
}
