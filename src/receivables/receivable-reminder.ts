import type { AppDatabase } from '../core/database/database.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { daysOverdue, formatLongDate } from '../core/due-dates.ts';
import { invalidError } from '../core/errors.ts';
import { prefixRupiah } from '../core/formats.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { requireBusinessProfile } from '../core/settings.ts';
import { debtBookContactOfCustomer } from './debt-book/debt-contacts.ts';
import { sendDebtBookMessage } from './debt-book/debt-messages.ts';
import { writeReceivableNote } from './receivable-notes.ts';
import { getOwnReceivable } from './receivable-rows.ts';

/** A message for the user to send by WhatsApp, and the customer's number. */
export interface ReceivableReminder {
  message: string;
  phone: string;
}

/**
 * Reminds a customer of a debt, and notes that. Who stands in the debt book is written to by its rules: in quiet hours
 * they refuse with QUIET until the user wants it all the same.
 */
export function prepareReceivableReminder(
  context: RequestContext,
  receivableId: string,
  inQuietHours: boolean,
): ReceivableReminder {
  const { database } = context;
  return runInTransaction(database, () => {
    const receivable = getOwnReceivable(context, receivableId);
    if (receivable.status !== 'OPEN') throw invalidError('Piutang sudah lunas atau dibatalkan');
    const customer = database.selectOne('SELECT name, phone FROM customers WHERE id = ?', [
      receivable.customer_id,
    ]) as Pick<Row<'customers'>, 'name' | 'phone'>;
    const phone = customer.phone ?? '';
    const note = (remark: string) =>
      writeReceivableNote(context, receivableId, `${reminderNote} ke ${phone} (${remark})`);

    const contact = debtBookContactOfCustomer(database, receivable.customer_id);
    if (contact) {
      const { text, whatsAppNumber } = sendDebtBookMessage(context, contact.id, 'REMIND', inQuietHours);
      if (whatsAppNumber === null || phone === '') throw noNumberError();
      note('batas Zire Rizur');
      return { message: text, phone };
    }
    if (!/\d/.test(phone)) throw noNumberError();
    const rest = prefixRupiah(receivable.amount - receivable.paid_amount);
    const message = `Halo ${customer.name}, kami dari ${requireBusinessProfile(context).name} ingin mengingatkan tagihan ${receivable.number} dengan sisa ${rest}${dueText(receivable)}. Mohon dapat diselesaikan. Abaikan pesan ini jika sudah melakukan pembayaran. Terima kasih.`;
    note(`sisa ${rest}`);
    return { message, phone };
  });
}

const noNumberError = () => invalidError('Pelanggan belum memiliki nomor telepon/WhatsApp');

function dueText({ due_date }: Row<'receivables'>): string {
  if (!due_date) return '';
  const days = daysOverdue(due_date);
  const date = formatLongDate(due_date);
  return days < 1 ? ` yang akan jatuh tempo pada ${date}` : ` yang telah jatuh tempo pada ${date} (lewat ${days} hari)`;
}

const reminderNote = 'Pengingat WhatsApp dikirim';

/** For customers of whom nothing may be known any more: notes tell where reminders went. */
export function forgetRemindedNumbers(database: AppDatabase, customerIds: readonly string[]): void {
  database.execute(
    `UPDATE receivable_notes SET note = ?1 WHERE note LIKE ?1 || ' ke %'
       AND receivable_id IN (SELECT id FROM receivables WHERE customer_id IN (SELECT value FROM json_each(?2)))`,
    [reminderNote, JSON.stringify(customerIds)],
  );
}
