import type { AppDatabase } from '../core/database/database.ts';
import { currentLocationId } from '../core/location.ts';
import { currentVariant } from './variant-query.ts';

/** For queries that call the item "i" and its stock "l". */
export const stocked = "i.item_type = 'STOCKED_GOOD'";
export const sold = 'i.archived = 0';
/** The stock has come down to the item's minimum. */
export const isLow = `(${sold} AND i.min_stock_milli > 0 AND coalesce(l.on_hand_milli, 0) <= i.min_stock_milli)`;

/** How all goods of an outlet stand together. */
export interface StockTotals {
  lowStockCount: number;
  negativeCount: number;
  stockValue: number;
}

const totals = {
  lowStockCount: `total(${isLow})`,
  negativeCount: 'total(l.on_hand_milli < 0)',
  stockValue: 'total(round(max(l.on_hand_milli, 0) * l.avg_cost / 1000.0))',
};
const names = Object.keys(totals).join(', ');

const goodsAt = (locationId: string): string => `item_variants v JOIN items i ON i.id = v.item_id
  LEFT JOIN stock_levels l ON l.variant_id = v.id AND l.location_id = ${locationId}
  WHERE ${currentVariant} AND ${stocked} AND ${sold}`;

type ChangedRow = 'OLD' | 'NEW';

/** What the totals rest on: the columns that decide, and which goods a changed row is about. */
const foundations = {
  items: {
    key: ['id'],
    columns: ['item_type', 'archived', 'deleted_at', 'min_stock_milli'],
    goods: (row: ChangedRow) => `v.item_id = ${row}.id`,
  },
  item_variants: {
    key: ['id'],
    columns: ['item_id', 'archived', 'deleted_at'],
    goods: (row: ChangedRow) => `v.id = ${row}.id`,
  },
  stock_levels: {
    key: ['variant_id', 'location_id'],
    columns: ['variant_id', 'location_id', 'on_hand_milli', 'avg_cost'],
    goods: (row: ChangedRow) => `v.id = ${row}.variant_id`,
  },
};

/**
 * The totals of every outlet whose goods somebody has looked at, so that no list adds up all goods again. What changes is
 * taken out of them before and put in again after.
 */
export const stockTotalsSchema = `
  CREATE TABLE IF NOT EXISTS stock_totals (location_id TEXT PRIMARY KEY, ${names});
  ${Object.entries(foundations)
    .flatMap(([table, { key, columns, goods }]) => {
      const recount = (moment: 'BEFORE' | 'AFTER', event: string, row: ChangedRow, when = '') => {
        const sign = moment === 'BEFORE' ? '-' : '+';
        return `
          CREATE TRIGGER IF NOT EXISTS stock_totals_${table}_${moment}_${event.slice(0, 6)}
          ${moment} ${event} ON ${table} ${when} BEGIN
            UPDATE stock_totals SET (${names}) = (
              SELECT ${Object.entries(totals).map(([name, total]) => `${name} ${sign} ${total}`)}
              FROM ${goodsAt('stock_totals.location_id')} AND ${goods(row)});
          END;`;
      };
      const sameRow = key.map((column) => `${column} = NEW.${column}`).join(' AND ');
      return [
        // An upsert that finds its row says INSERT first, and then UPDATE.
        recount('BEFORE', 'INSERT', 'NEW', `WHEN NOT EXISTS (SELECT 1 FROM ${table} WHERE ${sameRow})`),
        recount('AFTER', 'INSERT', 'NEW'),
        recount('BEFORE', `UPDATE OF ${columns}`, 'OLD'),
        recount('AFTER', `UPDATE OF ${columns}`, 'NEW'),
        recount('BEFORE', 'DELETE', 'OLD'),
        recount('AFTER', 'DELETE', 'OLD'),
      ];
    })
    .join('')}`;

export function stockTotals(database: AppDatabase): StockTotals {
  const locationId = currentLocationId(database);
  const kept = database.selectOne<StockTotals>(`SELECT ${names} FROM stock_totals WHERE location_id = ?`, [locationId]);
  if (kept) return kept;
  const counted = `SELECT ?1, ${Object.values(totals)} FROM ${goodsAt('?1')}`;
  return database.selectOne(`INSERT INTO stock_totals ${counted} RETURNING ${names}`, [locationId]) as StockTotals;
}
