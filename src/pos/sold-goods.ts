import type { QuotedLine } from '../catalog/pricing/quote.ts';
import { isStockedGood } from '../catalog/product-records.ts';
import { scaleMilli } from '../catalog/quantities.ts';
import { type VariantNames, variantDisplayName, variantNameColumns } from '../catalog/variant-rows.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { AppError } from '../core/errors.ts';
import { componentCostLines, qtyMilliPlainText, refreshCompositeCost, stockLevelRow } from '../inventory/ledger.ts';
import { type StockLineCost, sumComponentCost } from '../inventory/package-costs.ts';

/** A line of a sale with what it takes from the stock. */
export interface SoldLine {
  line: QuotedLine;
  /** Of one base unit. */
  unitCost: number;
  /** The parts of a package; null for everything else. */
  components: StockLineCost[] | null;
  consumption: StockConsumption[];
}

interface StockConsumption {
  variantId: string;
  qtyMilli: number;
  unitCost: number;
  reason: string | null;
}

/** Looks into the packages among the lines, and brings their stored cost up to date. */
export function loadSoldLines(database: AppDatabase, lines: readonly QuotedLine[], locationId: string): SoldLine[] {
  const packageIds = new Set(lines.filter(isPackage).map(({ variantId }) => variantId));
  const contents = componentCostLines(database, [...packageIds], locationId);
  for (const packageId of packageIds) refreshCompositeCost(database, packageId);
  return lines.map((line) => {
    const components = isPackage(line) ? (contents.get(line.variantId) ?? []) : null;
    return {
      line,
      unitCost: components?.length ? sumComponentCost(components) : line.unitCost,
      components,
      consumption: components ? packageConsumption(line, components) : lineStockConsumption(line),
    };
  });
}

const isPackage = ({ itemType }: QuotedLine): boolean => itemType === 'COMPOSITE';

/** What a line takes by itself; the parts of a package are not among it. */
export const lineStockConsumption = ({ itemType, variantId, qtyMilli, unitCost }: QuotedLine): StockConsumption[] =>
  isStockedGood(itemType) ? [{ variantId, qtyMilli, unitCost, reason: null }] : [];

const packageConsumption = (line: QuotedLine, components: readonly StockLineCost[]): StockConsumption[] =>
  components.map(({ variantId, qtyMilli, unitCost }) => ({
    variantId,
    qtyMilli: scaleMilli(qtyMilli, line.qtyMilli),
    unitCost,
    reason: `Paket: ${line.name}`,
  }));

/** For stores that never sell what isn't there. */
export function checkStockAvailable(database: AppDatabase, sold: readonly SoldLine[], locationId: string): void {
  const needed = sold.flatMap(({ consumption }) => consumption);
  const missing = [...findShortGoods(database, needed, locationId)].map(
    ([variantId, onHandMilli]) => `${variantNameById(database, variantId)} (sisa ${qtyMilliPlainText(onHandMilli)})`,
  );
  if (missing.length > 0) throw new AppError('INSUFFICIENT_STOCK', `Stok tidak cukup: ${missing.join(', ')}`);
}

/** What there is of the goods that don't suffice, by variant. Lines that take the same goods count together. */
export function findShortGoods(
  database: AppDatabase,
  needed: readonly Pick<StockConsumption, 'variantId' | 'qtyMilli'>[],
  locationId: string,
): Map<string, number> {
  const needs = new Map<string, number>();
  for (const { variantId, qtyMilli } of needed) needs.set(variantId, (needs.get(variantId) ?? 0) + qtyMilli);
  const short = new Map<string, number>();
  for (const [variantId, qtyMilli] of needs) {
    const onHandMilli = stockLevelRow(database, variantId, locationId)?.on_hand_milli ?? 0;
    if (onHandMilli < qtyMilli) short.set(variantId, onHandMilli);
  }
  return short;
}

/** The name under which the cart shows a variant. */
function variantNameById(database: AppDatabase, variantId: string): string {
  const names = database.selectOne<VariantNames>(
    `SELECT ${variantNameColumns} FROM item_variants v JOIN items i ON i.id = v.item_id WHERE v.id = ?`,
    [variantId],
  );
  return names ? variantDisplayName(names) : variantId;
}

/** False for sales from elsewhere that took nothing from this stock: nothing of them can come back to it. */
export const saleHasStockMovements = (database: AppDatabase, saleId: string): boolean =>
  database.selectOne("SELECT 1 FROM stock_movements WHERE ref_type = 'sale' AND ref_id = ? LIMIT 1", [saleId]) !== null;
