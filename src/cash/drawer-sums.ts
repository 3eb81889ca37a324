import type { AppDatabase, SqlValue } from '../core/database/database.ts';
import type { Row } from '../core/schema/contract.ts';
import type { DrawerCash } from './drawer-figures.ts';
import { isAutoDailyDrawerSql } from './shift-kinds.ts';

/** What was booked on a shift or drawer, without what it began with. */
export type CashFlow = Pick<Row<'shifts'>, 'id' | 'number' | 'opened_at' | 'closed_at' | 'opening_cash'> &
  Pick<DrawerCash, 'cashSales' | 'cashIn' | 'cashOut' | 'cashRefunds'>;

/** Each sum as a term of a query on `shifts`. */
const sums = {
  cashSales: `coalesce(
    (SELECT sum(p.amount) FROM sales s JOIN payments p ON p.sale_id = s.id
     WHERE s.shift_id = shifts.id AND s.status = 'COMPLETED' AND p.method = 'CASH')
    - (SELECT sum(change_amount) FROM sales WHERE shift_id = shifts.id AND status = 'COMPLETED'), 0)`,
  cashIn: "(SELECT coalesce(sum(amount), 0) FROM cash_movements WHERE shift_id = shifts.id AND type = 'IN')",
  cashOut: "(SELECT coalesce(sum(amount), 0) FROM cash_movements WHERE shift_id = shifts.id AND type = 'OUT')",
  cashRefunds: `(SELECT coalesce(sum(total - receivable_credit), 0) FROM refunds
    WHERE shift_id = shifts.id AND method = 'CASH')`,
};
const names = Object.keys(sums) as (keyof typeof sums)[];

export const selectCashFlows = (database: AppDatabase, condition: string, values: readonly SqlValue[]): CashFlow[] =>
  database.selectAll(
    `SELECT id, number, opened_at, closed_at, opening_cash,
       ${names.map((name) => `coalesce(kept.${name}, ${sums[name]}) AS ${name}`).join(', ')}
     FROM shifts LEFT JOIN drawer_sums kept ON kept.shift_id = id WHERE ${condition}`,
    values,
  );

/**
 * The sums of closed daily drawers, so that a store with years of them needn't add up all its sales for today's. Whatever
 * changes a row that a sum rests on, a return today or another device's late sale, deletes the sums of that drawer; it
 * is added up again until they are kept anew.
 */
export const drawerSumsSchema = `
  CREATE TABLE IF NOT EXISTS drawer_sums (shift_id TEXT PRIMARY KEY, ${names.map((name) => `${name} INTEGER`).join(', ')}) WITHOUT ROWID;
  ${forgetOnChange('sales', (row) => `${row}.shift_id`)}
  ${forgetOnChange('payments', (row) => `(SELECT shift_id FROM sales WHERE id = ${row}.sale_id)`)}
  ${forgetOnChange('cash_movements', (row) => `${row}.shift_id`)}
  ${forgetOnChange('refunds', (row) => `${row}.shift_id`)}`;

function forgetOnChange(table: string, shiftOf: (row: string) => string): string {
  const events = { INSERT: ['NEW'], UPDATE: ['OLD', 'NEW'], DELETE: ['OLD'] };
  return Object.entries(events)
    .map(
      ([event, rows]) => `CREATE TRIGGER IF NOT EXISTS drawer_sums_${table}_${event} AFTER ${event} ON ${table} BEGIN
        DELETE FROM drawer_sums WHERE shift_id IN (${rows.map(shiftOf).join(', ')}); END;`,
    )
    .join('\n');
}

export function keepDrawerSums(database: AppDatabase): void {
  database.execute(
    `INSERT INTO drawer_sums SELECT id, ${Object.values(sums).join(', ')} FROM shifts
     WHERE status = 'CLOSED' AND ${isAutoDailyDrawerSql} AND id NOT IN (SELECT shift_id FROM drawer_sums)`,
  );
}
