import { hasPermission, liveAllowedLocationIds, locationFilterSql } from '../core/access.ts';
import { costsRight } from '../core/config/roles.ts';
import type { SqlPart } from '../core/database/sql-part.ts';
import { requireOwnOutletDocument } from '../core/document-outlet.ts';
import { fail, notFoundError } from '../core/errors.ts';
import { hasMultipleStores } from '../core/outlets.ts';
import type { RequestContext } from '../core/request-context.ts';
import { sumOf } from '../core/sum-of.ts';
import { nowIso } from '../core/time.ts';
import { inWorkMilli, takenGoods, takenMilli } from './shelf-stock.ts';
import { variantLabelSql } from './variant-names.ts';

/** A stock count as the list shows it. */
export interface StockOpnameRow {
  id: string;
  number: string;
  locationId: string;
  /** Null where there is only one. */
  outletName: string | null;
  status: string;
  note: string | null;
  createdAt: string;
  /** Who began it. */
  userName: string | null;
  itemCount: number;
  countedCount: number;
  /** Counted goods of which there was more or less than expected. */
  diffCount: number;
}

/** The counts of the user's outlets that are still open, however old, and the newest of the others. */
export const listStockOpnames = (context: RequestContext): StockOpnameRow[] =>
  selectOpnames(
    context,
    locationFilterSql('location_id', liveAllowedLocationIds(context.database, context.session.userId)),
  );

const openFirst = "o.status = 'DRAFT' DESC, o.created_at DESC, o.id DESC";

function selectOpnames({ database }: RequestContext, wanted: SqlPart | null): StockOpnameRow[] {
  const { sql, params } = wanted ?? { sql: '1', params: [] };
  const outletName = hasMultipleStores(database) ? '(SELECT name FROM locations WHERE id = o.location_id)' : 'NULL';
  return database.selectAll(
    `SELECT o.id, o.number, o.location_id AS locationId, ${outletName} AS outletName, o.status, o.note,
       o.created_at AS createdAt, u.name AS userName, count(x.id) AS itemCount, count(x.counted_qty_milli) AS countedCount,
       total(x.counted_qty_milli <> x.system_qty_milli) AS diffCount
     FROM (SELECT * FROM stock_opnames o WHERE ${sql} ORDER BY ${openFirst} LIMIT 200) o
       LEFT JOIN users u ON u.id = o.user_id
       LEFT JOIN stock_opname_items x ON x.opname_id = o.id
     GROUP BY o.id ORDER BY ${openFirst}`,
    params,
  );
}

export interface StockOpnameDetail extends StockOpnameRow {
  /** What the differences come to; null for those who may not see what goods cost. */
  diffValue: number | null;
  lines: StockOpnameLine[];
}

export interface StockOpnameLine {
  id: string;
  name: string;
  sku: string | null;
  /** Also those of the boxes in which it comes. */
  barcodes: string[];
  unitCode: string | null;
  isFractional: boolean;
  /** What should lie on the shelf: when somebody counted, and now until then. The difference is measured against it. */
  systemMilli: number;
  /** Null until somebody has counted. */
  countedMilli: number | null;
  reason: string | null;
  /** What should lie there now: selling goes on meanwhile. */
  currentMilli: number;
  /** For vehicles on which somebody works: what is fitted already is still in the books. */
  inWorkMilli: number;
}

export function getStockOpname(context: RequestContext, opnameId: string): StockOpnameDetail {
  const { database } = context;
  const [opname = fail(notFoundError('Stok opname'))] = selectOpnames(context, { sql: 'id = ?', params: [opnameId] });
  requireOwnOutletDocument(context, opname.locationId);
  type Selected = Omit<StockOpnameLine, 'barcodes' | 'inWorkMilli'> & {
    variantId: string;
    barcode: string | null;
    boxes: string | null;
    diffValue: number | null;
  };
  const lines = database.selectAll<Selected>(
    `SELECT x.id, x.variant_id AS variantId, ${variantLabelSql} AS name, v.sku, v.barcode, u.code AS unitCode,
       (SELECT group_concat(barcode, char(10)) FROM variant_units
         WHERE variant_id = v.id AND deleted_at IS NULL) AS boxes,
       u.fractional IS 1 AS isFractional, x.system_qty_milli AS systemMilli, x.counted_qty_milli AS countedMilli,
       x.reason, coalesce(l.on_hand_milli, 0) AS currentMilli,
       round(coalesce(l.avg_cost, v.cost_price) * (x.counted_qty_milli - x.system_qty_milli) / 1000.0) AS diffValue
     FROM stock_opname_items x
       JOIN item_variants v ON v.id = x.variant_id
       JOIN items i ON i.id = v.item_id
       LEFT JOIN units u ON u.id = i.unit_id
       LEFT JOIN stock_levels l ON l.variant_id = v.id AND l.location_id = ?
     WHERE x.opname_id = ? ORDER BY i.name, v.name`,
    [opname.locationId, opnameId],
  );
  const now = nowIso();
  const taken = takenGoods(database, opname.locationId, now);
  return {
    ...opname,
    diffValue: hasPermission(context, costsRight) ? sumOf(lines.map(({ diffValue }) => diffValue ?? 0)) : null,
    lines: lines.map(({ diffValue, variantId, barcode, boxes, ...line }) => {
      const currentMilli = line.currentMilli - takenMilli(taken, variantId, now);
      const isToCount = opname.status === 'DRAFT' && line.countedMilli === null;
      const barcodes = [barcode, ...(boxes?.split('\n') ?? [])].filter((code) => code !== null);
      const stock = { currentMilli, inWorkMilli: inWorkMilli(taken, variantId) };
      return { ...line, barcodes, ...stock, ...(isToCount && { systemMilli: currentMilli }) };
    }),
  };
}
