import type { AppDatabase } from '../core/database/database.ts';
import type { RequestContext } from '../core/request-context.ts';
import { loadMobilePrinterSettings } from '../printing/printer-service.ts';
import { type ReadyDocument, readyDocument } from '../printing/ready-document.ts';
import { requireOwnOutletSale } from './document-outlet.ts';
import { buildSaleReceipt, type ReceiptMarks } from './sale-receipt.ts';

interface ReceiptRequest extends ReceiptMarks {
  /** Cash that changed hands with the sale and isn't among its payments. */
  cashAmount?: number;
}

export function loadSaleReceipt(
  context: RequestContext,
  saleId: string,
  { copy = false, deviceLine = false, cashAmount = 0 }: ReceiptRequest = {},
): ReadyDocument {
  return readyDocument(
    context,
    `Struk ${requireOwnOutletSale(context, saleId).number}`,
    (columns) => buildSaleReceipt(context, saleId, columns, { copy, deviceLine }),
    { name: 'Struk', kickDrawer: !copy && shouldOpenCashDrawer(context, saleId, cashAmount), forCustomer: true },
  );
}

/** For an original: a copy is printed when the money has long been put away. */
function shouldOpenCashDrawer(context: RequestContext, saleId: string, cashAmount: number): boolean {
  const { drawerKick } = loadMobilePrinterSettings(context);
  if (drawerKick !== 'cashOnly') return drawerKick === 'everyOriginal';
  return cashAmount >= 1 || saleTookCash(context.database, saleId);
}

const saleTookCash = (database: AppDatabase, saleId: string): boolean =>
  database.selectOne(
    `SELECT 1 FROM sales s WHERE s.id = ? AND (s.change_amount >= 1
       OR EXISTS (SELECT 1 FROM payments WHERE sale_id = s.id AND method = 'CASH' AND amount > 0))`,
    [saleId],
  ) !== null;
