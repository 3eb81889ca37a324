import { scaleMilli } from '../../catalog/quantities.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { updateWhere } from '../../core/database/rows.ts';
import { roundHalfAwayFromZero } from '../../core/formats.ts';
import type { Row } from '../../core/schema/contract.ts';

/** Adds to a sold line, and to its sale, the cost of what it used up beyond its own goods. */
export function raiseSaleLineCost(database: AppDatabase, saleItemId: string, extraCost: number): void {
  if (extraCost <= 0) return;
  const item = database.selectOne<Pick<Row<'sale_items'>, 'sale_id' | 'qty_milli' | 'cost_snapshot'>>(
    'SELECT sale_id, qty_milli, cost_snapshot FROM sale_items WHERE id = ?',
    [saleItemId],
  );
  if (!item) return;
  const { sale_id, qty_milli, cost_snapshot } = item;
  const unitCost = cost_snapshot + roundHalfAwayFromZero((extraCost * 1000) / qty_milli);
  updateWhere(database, 'sale_items', { cost_snapshot: unitCost }, 'id = ?', [saleItemId]);
  // The sale's cost stays the sum of its lines as these are rounded.
  database.execute('UPDATE sales SET cost_total = cost_total + ? WHERE id = ?', [
    scaleMilli(unitCost, qty_milli) - scaleMilli(cost_snapshot, qty_milli),
    sale_id,
  ]);
}
