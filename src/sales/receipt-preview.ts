import { hasPermission, liveAllowedLocationIds, locationFilterSql } from '../core/access.ts';
import { businessInfoFor } from '../core/business-info.ts';
import { currentLocationIdOrNull } from '../core/location.ts';
import type { RequestContext } from '../core/request-context.ts';
import { appendInviteFooter } from '../printing/invite-footer.ts';
import { loadMobilePrinterSettings } from '../printing/printer-service.ts';
import { receiptColumns } from '../printing/printer-settings.ts';
import { type ReceiptLine, receiptLayout, receiptLinesToText } from '../printing/receipt-lines.ts';
import { buildSaleReceipt } from './sale-receipt.ts';

/** How the store's receipts look on paper: the newest of them, for who may see it, or what stands on all of them. */
export function loadReceiptPreview(context: RequestContext): string {
  const columns = receiptColumns(loadMobilePrinterSettings(context));
  const saleId = hasPermission(context, 'sales.view') ? newestSaleId(context) : null;
  const lines = saleId === null ? plainReceipt(context, columns) : buildSaleReceipt(context, saleId, columns);
  return receiptLinesToText(appendInviteFooter(context, lines, 'struk', columns), columns);
}

function newestSaleId({ database, session }: RequestContext): string | null {
  const outlets = locationFilterSql('+location_id', liveAllowedLocationIds(database, session.userId));
  const newest = database.selectOne<{ id: string }>(
    `SELECT id FROM sales WHERE status = 'COMPLETED'${outlets ? ` AND ${outlets.sql}` : ''} ORDER BY at DESC LIMIT 1`,
    outlets?.params,
  );
  return newest?.id ?? null;
}

function plainReceipt({ database }: RequestContext, columns: number): ReceiptLine[] {
  const { name, receiptFooter } = businessInfoFor(database, currentLocationIdOrNull(database));
  const { centered, dashes } = receiptLayout(columns);
  return [...centered(name, true), dashes, ...centered(receiptFooter)];
}
