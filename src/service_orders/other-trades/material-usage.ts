import { scaleMilli } from '../../catalog/quantities.ts';
import { hasTable } from '../../core/database/rows.ts';
import { currentLocationId } from '../../core/location.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { recordStockMovement } from '../../inventory/ledger.ts';
import type { ServiceOrder } from '../order-records.ts';
import { laundryCatalogSettings } from './laundry-catalog.ts';

const refType = 'service_order_usage';

/** Takes from the stock what a laundry's services use up, such as soap: once for each order, when it is first ready. */
export function recordServiceMaterialUsage(
  { database, session }: RequestContext,
  { id, number, location_id }: Pick<ServiceOrder, 'id' | 'number' | 'location_id'>,
  at: string,
): void {
  if (!hasTable(database, 'service_materials') || !laundryCatalogSettings(database).materialUsage) return;
  if (database.selectOne('SELECT 1 FROM stock_movements WHERE ref_type = ? AND ref_id = ?', [refType, id])) return;
  const uses = database.selectAll<{ variantId: string; lineMilli: number; materialMilli: number }>(
    `SELECT m.material_variant_id AS variantId, l.qty_milli AS lineMilli, m.qty_milli AS materialMilli
     FROM service_order_lines l JOIN service_materials m ON m.service_variant_id = l.variant_id AND m.deleted_at IS NULL
     WHERE l.order_id = ? ORDER BY m.material_variant_id`,
    [id],
  );
  const totals = new Map<string, number>();
  for (const { variantId, lineMilli, materialMilli } of uses) {
    totals.set(variantId, (totals.get(variantId) ?? 0) + scaleMilli(lineMilli, materialMilli));
  }
  for (const [variantId, qtyMilli] of totals) {
    if (qtyMilli <= 0) continue;
    recordStockMovement(database, {
      variantId,
      locationId: location_id ?? currentLocationId(database),
      type: 'USAGE',
      qtyMilli: -qtyMilli,
      refType,
      refId: id,
      reason: `Pemakaian bahan ${number}`,
      userId: session.userId,
      at,
    });
  }
}
