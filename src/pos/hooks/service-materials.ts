import * as v from 'valibot';
import type { QuotedLine } from '../../catalog/pricing/quote.ts';
import type { PostedSale, SaleHook } from '../../catalog/pricing/sale-hooks.ts';
import { scaleMilli } from '../../catalog/quantities.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { hasTable } from '../../core/database/rows.ts';
import { voidEntryId } from '../../core/ids.ts';
import { orNull } from '../../core/json.ts';
import type { RequestContext } from '../../core/request-context.ts';
import type { Row } from '../../core/schema/contract.ts';
import { readSetting } from '../../core/settings.ts';
import { recordStockMovement } from '../../inventory/ledger.ts';
import { raiseSaleLineCost } from './line-cost.ts';

/** Work uses up materials, as the store has listed them for each service. A return doesn't bring them back. */
export const serviceMaterialsHook: SaleHook = { afterLinePosted: useMaterials, afterSaleVoided: putMaterialsBack };

function useMaterials(context: RequestContext, sale: PostedSale, line: QuotedLine, saleItemId: string): void {
  const { database, session } = context;
  if (line.itemType !== 'SERVICE' || !countsMaterials(database)) return;
  const materials = database.selectAll<{ variantId: string; qtyMilli: number }>(
    `SELECT material_variant_id AS variantId, qty_milli AS qtyMilli FROM service_materials
     WHERE service_variant_id = ? AND deleted_at IS NULL ORDER BY material_variant_id`,
    [line.variantId],
  );
  let cost = 0;
  for (const material of materials) {
    const usedMilli = scaleMilli(material.qtyMilli, line.qtyMilli);
    if (usedMilli <= 0) continue;
    const { avgCost } = recordStockMovement(database, {
      variantId: material.variantId,
      locationId: sale.locationId,
      type: 'USAGE',
      qtyMilli: -usedMilli,
      refType: 'sale_usage',
      refId: saleItemId,
      reason: `Pemakaian bahan ${sale.number}`,
      userId: session.userId,
      at: sale.at,
    });
    cost += scaleMilli(avgCost, usedMilli);
  }
  raiseSaleLineCost(database, saleItemId, cost);
}

const careShape = v.object({
  serviceTypes: v.fallback(v.array(v.unknown()), []),
  materialUsage: orNull(v.boolean()),
});

function countsMaterials(database: AppDatabase): boolean {
  if (!hasTable(database, 'service_materials')) return false;
  const { serviceTypes, materialUsage } = readSetting(database, 'care', careShape);
  return serviceTypes.length > 0 && materialUsage !== false;
}

function putMaterialsBack(
  { database, session }: RequestContext,
  sale: Row<'sales'>,
  items: readonly Row<'sale_items'>[],
  at: string,
): void {
  const used = database.selectAll<Row<'stock_movements'>>(
    `SELECT * FROM stock_movements WHERE ref_type = 'sale_usage' AND ref_id IN (SELECT value FROM json_each(?))
     ORDER BY rowid`,
    [JSON.stringify(items.map(({ id }) => id))],
  );
  for (const { id, variant_id, location_id, qty_milli, unit_cost, ref_id } of used) {
    recordStockMovement(database, {
      id: voidEntryId(id),
      variantId: variant_id,
      locationId: location_id,
      type: 'USAGE',
      qtyMilli: -qty_milli,
      unitCost: unit_cost,
      refType: 'sale_usage_void',
      refId: ref_id,
      reason: `Batal pemakaian bahan ${sale.number}`,
      userId: session.userId,
      at,
    });
  }
}
