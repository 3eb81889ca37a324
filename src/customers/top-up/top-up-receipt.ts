import * as v from 'valibot';
import { businessInfoFor } from '../../core/business-info.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { readJson } from '../../core/json.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { type ReadyDocument, readyDocument } from '../../printing/ready-document.ts';
import { formatNumericDateTime, type ReceiptLine, receiptLayout } from '../../printing/receipt-lines.ts';
import { mergedCustomerIds } from '../merged-customers.ts';
import { customerCreditBalance } from '../store-credit.ts';
import { loadTopup } from './top-up.ts';

/** What a customer takes along for money that was paid in. */
export const loadTopupReceipt = (context: RequestContext, number: string): ReadyDocument =>
  readyDocument(context, 'Top up saldo', (columns) => topupReceiptLines(context, number, columns), {
    name: 'Bukti top up',
    forCustomer: true,
  });

function topupReceiptLines(context: RequestContext, number: string, columns: number): ReceiptLine[] {
  const { database } = context;
  const { customerId, at, userId, note, accountId, locationId, paid, bonus } = loadTopup(database, number);
  const { name, address, phone, receiptFooter } = businessInfoFor(database, locationId);
  const nameOf = (table: 'users' | 'customers' | 'cash_accounts', id: string | null): string | null =>
    database.selectOne<{ name: string }>(`SELECT name FROM ${table} WHERE id = ?`, [id])?.name ?? null;
  const account = nameOf('cash_accounts', accountId);
  const { dashes, pair, paragraph, centered, money } = receiptLayout(columns);
  return [
    ...centered(name, true),
    ...centered(address),
    ...centered(phone && `Telp. ${phone}`),
    dashes,
    ...pair('Tanggal', formatNumericDateTime(at)),
    ...pair('Kasir', nameOf('users', userId) ?? '-'),
    ...pair('Pelanggan', nameOf('customers', customerId) ?? '-'),
    ...(note ? paragraph(note) : []),
    dashes,
    ...money('Dibayar', paid),
    ...(account ? pair('  Ke', account) : []),
    ...(bonus > 0 ? [...money('Bonus saldo', bonus)] : []),
    ...money('Saldo masuk', paid + bonus),
    dashes,
    ...money('Saldo sekarang', balanceAfter(database, number, customerId, at)),
    ...(receiptFooter ? paragraph(receiptFooter) : []),
  ];
}

const toldShape = v.object({ id: v.string(), balance: v.number() });

/** As the screen has told it. The bookings of that time may tell less: a merge since then can have added others. */
function balanceAfter(database: AppDatabase, number: string, customerId: string, at: string): number {
  const entries = database.selectAll<{ after_json: string | null }>(
    `SELECT after_json FROM audit_logs WHERE entity = 'customer_credits' AND action = 'TOPUP'
       AND entity_id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(mergedCustomerIds(database, customerId))],
  );
  const told = entries.map(({ after_json }) => readJson(after_json, toldShape)).find((entry) => entry?.id === number);
  return told?.balance ?? customerCreditBalance(database, customerId, at);
}
