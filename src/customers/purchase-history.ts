import { liveAllowedLocationIds, locationFilterSql } from '../core/access.ts';
import type { RequestContext } from '../core/request-context.ts';
import { mergedCustomerIds } from './merged-customers.ts';

export interface PurchaseHistory {
  /** Of completed sales, as are the total and the last time. */
  count: number;
  /** Less what was returned. */
  total: number;
  lastAt: string | null;
  /** The newest hundred of all sales, the newest first. */
  sales: CustomerSaleRow[];
}

export interface CustomerSaleRow {
  id: string;
  number: string;
  at: string;
  isVoided: boolean;
  grandTotal: number;
  refundedTotal: number;
  dueAmount: number;
  /** Of each payment. */
  methods: string[];
  locationName: string | null;
  /** The name under which this person bought it, before the records were merged. */
  mergedFromName: string | null;
}

/** What a person has bought in the outlets that the user may see. */
export function customerPurchaseHistory(context: RequestContext, customerId: string): PurchaseHistory {
  const { database, session } = context;
  const [ownId = customerId, ...mergedIds] = mergedCustomerIds(database, customerId);
  const outlets = locationFilterSql('s.location_id', liveAllowedLocationIds(database, session.userId));
  const condition = `s.customer_id IN (SELECT value FROM json_each(?))${outlets ? ` AND ${outlets.sql}` : ''}`;
  const values = [JSON.stringify([ownId, ...mergedIds]), ...(outlets?.params ?? [])];
  const totals = database.selectOne<Omit<PurchaseHistory, 'sales'>>(
    `SELECT count(*) AS count, coalesce(sum(grand_total - refunded_total), 0) AS total, max(at) AS lastAt
     FROM sales s WHERE ${condition} AND s.status = 'COMPLETED'`,
    values,
  ) as Omit<PurchaseHistory, 'sales'>;
  const rows = database.selectAll<Omit<CustomerSaleRow, 'methods'> & { methods: string | null }>(
    `SELECT s.id, s.number, s.at, s.status = 'VOIDED' AS isVoided, s.grand_total AS grandTotal,
       s.refunded_total AS refundedTotal, s.due_amount AS dueAmount, l.name AS locationName,
       iif(c.id = ?, NULL, c.name) AS mergedFromName,
       (SELECT group_concat(method) FROM payments WHERE sale_id = s.id) AS methods
     FROM sales s JOIN customers c ON c.id = s.customer_id LEFT JOIN locations l ON l.id = s.location_id
     WHERE ${condition} ORDER BY s.at DESC, s.rowid DESC LIMIT 100`,
    [ownId, ...values],
  );
  return { ...totals, sales: rows.map((row) => ({ ...row, methods: row.methods?.split(',') ?? [] })) };
}
