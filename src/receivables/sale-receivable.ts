import type { AppDatabase } from '../core/database/database.ts';
import { updateWhere } from '../core/database/rows.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { writeReceivableNote } from './receivable-notes.ts';

/** Makes a debt smaller without a payment, and notes why. */
export function creditReceivable(
  context: RequestContext,
  { id, amount, paid_amount }: Row<'receivables'>,
  credit: number,
  at: string,
  note: string,
): void {
  const left = amount - credit;
  const status = paid_amount < left ? 'OPEN' : 'PAID';
  updateWhere(context.database, 'receivables', { amount: left, status }, 'id = ?', [id]);
  writeReceivableNote(context, id, note, at);
}

/** Brings what a sale says of its debt in line with the debt itself, after a payment or a return. */
export function refreshSalePaymentState(database: AppDatabase, saleId: string): void {
  const sale = database.selectOne<{ total: number; owed: number }>(
    `SELECT s.grand_total AS total, r.amount - r.paid_amount AS owed FROM sales s JOIN receivables r ON r.sale_id = s.id
     WHERE s.id = ?`,
    [saleId],
  );
  if (!sale) return;
  const due = Math.max(0, sale.owed);
  const payment_status = due === 0 ? 'PAID' : sale.total - due < 1 ? 'UNPAID' : 'PARTIAL';
  updateWhere(database, 'sales', { due_amount: due, payment_status }, 'id = ?', [saleId]);
}
