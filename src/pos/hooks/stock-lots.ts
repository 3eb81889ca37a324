import type { QuotedLine } from '../../catalog/pricing/quote.ts';
import type { PostedRefund, PostedSale, RefundedLine, SaleHook } from '../../catalog/pricing/sale-hooks.ts';
import { loadVariantSummary, lotTrackingAvailable } from '../../catalog/variant-summary.ts';
import { writeAuditLog } from '../../core/audit.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { hasTable, insertRow } from '../../core/database/rows.ts';
import { localDateOf } from '../../core/dates.ts';
import { uuidV7 } from '../../core/ids.ts';
import type { RequestContext } from '../../core/request-context.ts';
import type { Row } from '../../core/schema/contract.ts';
import { nowIso } from '../../core/time.ts';
import { qtyMilliPlainText } from '../../inventory/ledger.ts';

/**
 * Goods with an expiry date leave the lot that expires first, and go back to where they came from. Lots are counted
 * beside the stock levels and never change them.
 */
export const stockLotsHook: SaleHook = {
  afterLinePosted: takeFromLots,
  afterRefundLine: returnToLots,
  afterSaleVoided: returnAllToLots,
};

/** What a sold line has of one lot. */
interface LotShare {
  lotId: string;
  qtyMilli: number;
}

function takeFromLots(context: RequestContext, sale: PostedSale, line: QuotedLine, saleItemId: string): void {
  const { database, session } = context;
  const { variantId, name, qtyMilli } = line;
  if (!loadVariantSummary(database, variantId)?.trackLot || !lotTrackingAvailable(context)) return;
  const missingMilli = takeShares(usableLots(database, variantId, sale), qtyMilli, (lotId, takenMilli) =>
    moveLot(database, saleItemId, lotId, takenMilli, sale.at),
  );
  if (missingMilli === 0) return;
  writeAuditLog(database, session.userId, 'LOT_SHORTAGE', 'sale_items', {
    entityId: saleItemId,
    after: { variantId, unallocatedMilli: missingMilli },
    note: `${name}: ${qtyMilliPlainText(missingMilli)} tidak tercakup lot`,
  });
}

/** Goods may still be sold on the day on which they expire. */
const usableLots = (database: AppDatabase, variantId: string, { locationId, at }: PostedSale): LotShare[] =>
  database.selectAll(
    `SELECT id AS lotId, qty_milli AS qtyMilli FROM stock_lots
     WHERE variant_id = ? AND location_id = ? AND qty_milli > 0 AND deleted_at IS NULL
       AND (coalesce(expires_at, '') = '' OR expires_at >= ?)
     ORDER BY expires_at IS NULL, expires_at, created_at, id`,
    [variantId, locationId, localDateOf(at)],
  );

function returnToLots(
  { database }: RequestContext,
  refund: PostedRefund,
  { item, qtyMilli, restock }: RefundedLine,
): void {
  if (restock && hasTable(database, 'sale_item_lots')) returnQtyToLots(database, item.id, qtyMilli, refund.at);
}

function returnAllToLots(
  { database }: RequestContext,
  _sale: Row<'sales'>,
  items: readonly Row<'sale_items'>[],
  at: string,
): void {
  if (!hasTable(database, 'sale_item_lots')) return;
  for (const { id, qty_milli } of items) returnQtyToLots(database, id, qty_milli, at);
}

/** What no lot had covered goes back to none. */
function returnQtyToLots(database: AppDatabase, saleItemId: string, qtyMilli: number, at: string): void {
  const shares = database.selectAll<LotShare>(
    `SELECT lot_id AS lotId, sum(qty_milli) AS qtyMilli FROM sale_item_lots WHERE sale_item_id = ?
     GROUP BY lot_id HAVING sum(qty_milli) > 0 ORDER BY min(created_at), min(id)`,
    [saleItemId],
  );
  takeShares(shares, qtyMilli, (lotId, returnedMilli) => moveLot(database, saleItemId, lotId, -returnedMilli, at));
}

/** Goes through the lots in their order until the quantity is reached, and gives what is missing in the end. */
function takeShares(
  lots: readonly LotShare[],
  qtyMilli: number,
  take: (lotId: string, qtyMilli: number) => void,
): number {
  let missingMilli = qtyMilli;
  for (const lot of lots) {
    if (missingMilli === 0) break;
    const takenMilli = Math.min(lot.qtyMilli, missingMilli);
    take(lot.lotId, takenMilli);
    missingMilli -= takenMilli;
  }
  return missingMilli;
}

/** Moves goods from a lot to a sold line, or back when the quantity is negative. */
function moveLot(database: AppDatabase, saleItemId: string, lotId: string, qtyMilli: number, at: string): void {
  database.execute(
    'UPDATE stock_lots SET qty_milli = qty_milli - ?, updated_at = ?, version = version + 1 WHERE id = ?',
    [qtyMilli, nowIso(), lotId],
  );
  insertRow(database, 'sale_item_lots', {
    id: uuidV7(),
    sale_item_id: saleItemId,
    lot_id: lotId,
    qty_milli: qtyMilli,
    created_at: at,
  });
}
