import { liveAllowedLocationIds, locationFilterSql } from '../core/access.ts';
import { allOf, type SqlPart } from '../core/database/sql-part.ts';
import { type PeriodSelection, periodTimes } from '../core/periods.ts';
import type { RequestContext } from '../core/request-context.ts';
import { canManagePurchasing } from './purchasing-access.ts';

export interface GoodsReceiptSearch {
  period: PeriodSelection;
  /** Part of the number of a receipt or invoice, or of a supplier's name. */
  search: string;
  supplierId: string | null;
  /** How many receipts the screen wants by now. */
  limit: number;
}

export interface GoodsReceiptRow {
  id: string;
  number: string;
  at: string;
  supplierName: string;
  supplierInvoiceNo: string | null;
  total: number;
  paymentType: string;
  dueDate: string | null;
}

export interface GoodsReceiptList {
  receipts: GoodsReceiptRow[];
  /** Of all that were found, however many of them the list has by now. */
  count: number;
  total: number;
  mayAdd: boolean;
}

/** The deliveries of a period, the newest first. */
export function listGoodsReceipts(context: RequestContext, wanted: GoodsReceiptSearch): GoodsReceiptList {
  const { database } = context;
  const { sql, params } = matchingReceipts(context, wanted);
  const source = `FROM goods_receipts g JOIN suppliers su ON su.id = g.supplier_id WHERE ${sql}`;
  const totals = database.selectOne(`SELECT count(*) AS count, coalesce(sum(g.total), 0) AS total ${source}`, params);
  return {
    receipts: database.selectAll(
      `SELECT g.id, g.number, g.at, su.name AS supplierName, g.supplier_invoice_no AS supplierInvoiceNo, g.total,
         g.payment_type AS paymentType, g.due_date AS dueDate
       ${source} ORDER BY g.at DESC LIMIT ?`,
      [...params, wanted.limit],
    ),
    ...(totals as Pick<GoodsReceiptList, 'count' | 'total'>),
    mayAdd: canManagePurchasing(context),
  };
}

function matchingReceipts(
  { database, session }: RequestContext,
  { period, search, supplierId }: GoodsReceiptSearch,
): SqlPart {
  const text = `%${search.trim()}%`;
  const isFound = '(g.number LIKE ? OR g.supplier_invoice_no LIKE ? OR su.name LIKE ?)';
  return allOf(
    { sql: 'g.at >= ? AND g.at <= ?', params: periodTimes(period) },
    supplierId === null ? null : { sql: 'g.supplier_id = ?', params: [supplierId] },
    text === '%%' ? null : { sql: isFound, params: [text, text, text] },
    locationFilterSql('g.location_id', liveAllowedLocationIds(database, session.userId)),
  );
}
