import type { AppDatabase } from '../core/database/database.ts';
import { updateKeepingTime } from '../core/database/rows.ts';
import type { Row } from '../core/schema/contract.ts';
import { type StoredSum, sumUpgrade } from '../sync/stored-sums.ts';
import { parseStockLineCosts, sumComponentCost } from './package-costs.ts';

/** SQL about a row of `stock_movements`: goods were sold as if they had cost nothing. */
const soldWithoutCost = "type = 'SALE' AND unit_cost = 0";
const wasMissing = 'balance_after_milli < 0';
/** Who finds more than there should be when counting learns nothing of its price. */
const cameAtCost = "qty_milli >= 0 AND unit_cost > 0 AND type <> 'OPNAME'";
/** Nothing came: somebody said what those have cost that were there. */
const costWasSaid = `${cameAtCost} AND qty_milli = 0 AND type = 'ADJUST'`;

/** Let both be found among all movements. */
export const lateCostIndexes = `
  CREATE INDEX IF NOT EXISTS sold_without_cost_idx ON stock_movements (variant_id, location_id, balance_after_milli) WHERE ${soldWithoutCost};
  CREATE INDEX IF NOT EXISTS came_at_cost_idx ON stock_movements (variant_id, location_id, at, id, unit_cost) WHERE ${cameAtCost};
`;

/**
 * What goods have cost that were sold before anybody noted their delivery: as much as those that came in next, or else last.
 * What was there has cost what somebody says later. It follows from the movements alone, which stay as they were booked, so
 * every device finds the same. Each sum is about a variant at an outlet.
 */
export const lateCosts: StoredSum = {
  find: (database, rows) =>
    database
      .selectAll<{ place: string }>(
        `SELECT json_array(variant_id, location_id) AS place FROM (
           SELECT variant_id, location_id FROM stock_movements
           WHERE id IN (SELECT value FROM json_each(?)) AND (${cameAtCost} OR ${soldWithoutCost})
           UNION SELECT variant_id, location_id FROM stock_movements
           WHERE ref_type = 'sale' AND ${soldWithoutCost}
             AND ref_id IN (SELECT sale_id FROM sale_items WHERE id IN (SELECT value FROM json_each(?)))) moved
         WHERE EXISTS (SELECT 1 FROM stock_movements
           WHERE variant_id = moved.variant_id AND location_id = moved.location_id AND ${cameAtCost})`,
        ['stock_movements', 'sale_items'].map((table) => JSON.stringify(rows.get(table) ?? [])),
      )
      .map(({ place }) => place),
  recount(database, places) {
    for (const place of places) costLateSales(database, ...(JSON.parse(place) as [string, string]));
  },
};

export const lateCostsUpgrade = sumUpgrade(
  'upgrade_late_costs',
  lateCosts,
  `SELECT DISTINCT json_array(variant_id, location_id) AS id FROM stock_movements WHERE ${soldWithoutCost}`,
);

function costLateSales(database: AppDatabase, variantId: string, locationId: string): void {
  const here = 'FROM stock_movements WHERE variant_id = ?1 AND location_id = ?2';
  const cost = `SELECT unit_cost ${here} AND ${cameAtCost} AND (sold.wasMissing OR ${costWasSaid})`;
  const lines = database.selectAll<Row<'sale_items'> & { unitCost: number | null }>(
    `SELECT line.*, coalesce(
       (${cost} AND at > sold.at ORDER BY at, id LIMIT 1),
       (${cost} AND at <= sold.at ORDER BY at DESC, id DESC LIMIT 1)) AS unitCost
     FROM (
       SELECT ref_id, at, max(${wasMissing}) AS wasMissing ${here} AND ${soldWithoutCost}
         AND (${wasMissing} OR EXISTS (SELECT 1 ${here} AND ${costWasSaid})) GROUP BY ref_id, at) sold
       JOIN sale_items line ON line.sale_id = sold.ref_id
     WHERE line.variant_id = ?1 OR instr(line.components_json, ?1) > 0`,
    [variantId, locationId],
  );
  for (const { id, components_json: json, cost_snapshot: booked, unitCost } of lines) {
    if (unitCost === null) continue;
    const parts = json === null ? null : parseStockLineCosts(json);
    const costed = parts?.map((part) => (part.variantId === variantId ? { ...part, unitCost } : part));
    const cost = costed ? sumComponentCost(costed) : unitCost;
    if (cost === booked) continue;
    const change = { cost_snapshot: cost, components_json: costed && JSON.stringify(costed) };
    updateKeepingTime(database, 'sale_items', change, 'id = ?', [id]);
  }
}
