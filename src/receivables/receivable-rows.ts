import type { AppDatabase, SqlValue } from '../core/database/database.ts';
import { findRow, hasTable } from '../core/database/rows.ts';
import { type Debt, withDaysOverdue } from '../core/debts.ts';
import { requireOwnOutletDocument } from '../core/document-outlet.ts';
import { fail, notFoundError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { openDebtsOf, sumOfDebts } from './debt-book/open-debts.ts';

/** What a customer owes the store for one sale, or from before it was on this device. */
export interface ReceivableRow extends Debt {
  id: string;
  customerId: string;
  customerName: string;
  saleNumber: string | null;
  /** Of the vehicle that was worked on: a company has several. */
  plate: string | null;
  branchName: string;
}

/** A debt belongs to the outlet of its sale "s"; one without a sale to the main outlet. */
export const outletOfReceivable = 'coalesce(s.location_id, (SELECT id FROM locations WHERE is_default = 1))';

const plateOfSale = `(SELECT details_json ->> 'plate' FROM service_orders
  WHERE sale_id = r.sale_id OR prepaid_sale_id = r.sale_id LIMIT 1)`;

/** The receivables "r" with their customers "c" and sales "s"; `rest` is what follows WHERE. */
export const selectReceivables = (
  { database }: RequestContext,
  rest: string,
  params: readonly SqlValue[],
): ReceivableRow[] =>
  database
    .selectAll<Omit<ReceivableRow, 'daysOverdue'>>(
      `SELECT r.id, r.number, r.at, r.amount, r.paid_amount AS paidAmount, r.status, r.due_date AS dueDate,
         r.customer_id AS customerId, c.name AS customerName, s.number AS saleNumber, l.name AS branchName,
         ${hasTable(database, 'service_orders') ? plateOfSale : 'NULL'} AS plate
       FROM receivables r JOIN customers c ON c.id = r.customer_id LEFT JOIN sales s ON s.id = r.sale_id
         LEFT JOIN locations l ON l.id = ${outletOfReceivable}
       WHERE ${rest}`,
      params,
    )
    .map(withDaysOverdue);

/** What a customer still owes besides one of their debts. */
export const otherDebts = (database: AppDatabase, { id, customer_id }: Row<'receivables'>): number =>
  sumOfDebts(openDebtsOf(database, { customer_id }).filter((debt) => debt.id !== id));

/** The stored receivable, for who may touch what belongs to its outlet. */
export function getOwnReceivable(context: RequestContext, receivableId: string): Row<'receivables'> {
  const { database } = context;
  const receivable = findRow(database, 'receivables', receivableId) ?? fail(notFoundError('Piutang'));
  const sale = database.selectOne<Pick<Row<'sales'>, 'location_id'>>('SELECT location_id FROM sales WHERE id = ?', [
    receivable.sale_id,
  ]);
  requireOwnOutletDocument(context, sale?.location_id ?? null);
  return receivable;
}
