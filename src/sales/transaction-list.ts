import { liveAllowedLocationIds, locationFilterSql } from '../core/access.ts';
import type { SqlValue } from '../core/database/database.ts';
import { type PeriodPreset, selectPeriodPreset } from '../core/periods.ts';
import type { RequestContext } from '../core/request-context.ts';
import { isoUtc } from '../core/time.ts';

/** A sale as a line of the list. */
export interface TransactionRow {
  id: string;
  number: string;
  at: string;
  isVoided: boolean;
  grandTotal: number;
  refundedTotal: number;
  /** The customer's, or else that of who sold. */
  name: string | null;
  /** Of each payment. */
  methods: string[];
  /** A payment still waits for somebody to see it arrive, or didn't match. */
  needsCheck: boolean;
}

export interface TransactionList {
  transactions: TransactionRow[];
  /** Of the listed sales, without the voided ones. */
  total: number;
  refundedTotal: number;
}

const longestList = 300;

/** The sales of a period, the newest first. The search finds receipt numbers and customers. */
export function loadTransactions(context: RequestContext, period: PeriodPreset, searchText: string): TransactionList {
  const { database, session } = context;
  const { start, end } = selectPeriodPreset(period);
  const conditions = ['s.at >= ? AND s.at <= ?'];
  const params: SqlValue[] = [isoUtc(start), isoUtc(end)];
  const search = searchText.trim();
  if (search !== '') {
    conditions.push('(s.number LIKE ? OR c.name LIKE ?)');
    params.push(`%${search}%`, `%${search}%`);
  }
  // The plus keeps SQLite on the index of the times, which has the sales in the order of the list.
  const outlets = locationFilterSql('+s.location_id', liveAllowedLocationIds(database, session.userId));
  if (outlets) {
    conditions.push(outlets.sql);
    params.push(...outlets.params);
  }
  const rows = database.selectAll<StoredTransaction>(
    `SELECT s.id, s.number, s.at, s.status = 'VOIDED' AS isVoided, s.grand_total AS grandTotal,
       s.refunded_total AS refundedTotal, coalesce(c.name, u.name) AS name,
       (SELECT group_concat(method) FROM payments WHERE sale_id = s.id) AS methods,
       EXISTS (SELECT 1 FROM payments WHERE sale_id = s.id AND verification_status IN ('PENDING', 'MISMATCH')) AS needsCheck
     FROM sales s LEFT JOIN users u ON u.id = s.user_id LEFT JOIN customers c ON c.id = s.customer_id
     WHERE ${conditions.join(' AND ')} ORDER BY s.at DESC, s.rowid DESC LIMIT ${longestList}`,
    params,
  );
  const transactions = rows.map((row) => ({
    ...row,
    isVoided: row.isVoided === 1,
    methods: row.methods?.split(',') ?? [],
    needsCheck: row.needsCheck === 1,
  }));
  const completed = transactions.filter(({ isVoided }) => !isVoided);
  return {
    transactions,
    total: completed.reduce((sum, { grandTotal }) => sum + grandTotal, 0),
    refundedTotal: completed.reduce((sum, sale) => sum + sale.refundedTotal, 0),
  };
}

/** As SQLite tells it: truth as a number, several methods as one text. */
type StoredTransaction = Omit<TransactionRow, 'isVoided' | 'methods' | 'needsCheck'> & {
  isVoided: number;
  methods: string | null;
  needsCheck: number;
};
