import { returnObstacle } from '../catalog/pricing/sale-hooks.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { invalidError, notFoundError } from '../core/errors.ts';
import type { Row } from '../core/schema/contract.ts';
import { sumOf } from '../core/sum-of.ts';
import { qtyMilliPlainText } from '../inventory/ledger.ts';
import { getSale, requireReturnableSale } from './stored-sale.ts';

export interface ReturnLine {
  saleItemId: string;
  /** In base units. */
  qtyMilli: number;
  /** Whether the goods go back to the stock. */
  restock: boolean;
}

export interface ValuedReturnLine {
  item: Row<'sale_items'>;
  qtyMilli: number;
  restock: boolean;
  /** What the customer gets for it. */
  amount: number;
}

interface SaleReturnCheck {
  lines: ValuedReturnLine[];
  /** Whether nothing is left of the sale after it. */
  takesAll: boolean;
  total: number;
  /** What the customer still owes for the sale, if anything. */
  openReceivable: Row<'receivables'> | null;
  /** The part of the total that goes against that debt; only the rest is paid back. */
  receivableCredit: number;
}

/** Compares a return with what the sale still holds, and values it. Writes nothing. */
export function checkSaleReturn(
  database: AppDatabase,
  saleId: string,
  returned: readonly ReturnLine[],
): SaleReturnCheck {
  const sale = getSale(database, saleId);
  requireReturnableSale(sale);
  const items = database.selectAll<Row<'sale_items'>>('SELECT * FROM sale_items WHERE sale_id = ?', [saleId]);
  const lines = valueReturnLines(items, refundedAmounts(database, saleId), returned);
  const obstacle = returnObstacle(database, saleId, lines);
  if (obstacle !== null) throw invalidError(obstacle);
  const takesAll = lines.length > 0 && items.every((item) => leftMilli(item) === returnedMilli(lines, item));
  fitIntoSale(lines, sale, takesAll);

  const total = sumOf(lines.map(({ amount }) => amount));
  const openReceivable = database.selectOne<Row<'receivables'>>(
    "SELECT * FROM receivables WHERE sale_id = ? AND status = 'OPEN'",
    [saleId],
  );
  const owed = openReceivable ? openReceivable.amount - openReceivable.paid_amount : 0;
  return { lines, takesAll, total, openReceivable, receivableCredit: Math.min(owed, total) };
}

function valueReturnLines(
  items: readonly Row<'sale_items'>[],
  refunded: ReadonlyMap<string, number>,
  returned: readonly ReturnLine[],
): ValuedReturnLine[] {
  const lines: ValuedReturnLine[] = [];
  for (const { saleItemId, qtyMilli, restock } of returned) {
    if (qtyMilli < 1) throw invalidError('Jumlah retur harus lebih dari 0');
    if (lines.some(({ item }) => item.id === saleItemId)) {
      throw invalidError('Barang retur tercantum lebih dari sekali');
    }
    const item = items.find(({ id }) => id === saleItemId);
    if (!item) throw notFoundError('Barang transaksi');
    const left = leftMilli(item);
    if (qtyMilli > left) {
      throw invalidError(`Jumlah retur ${item.name_snapshot} melebihi sisa (${qtyMilliPlainText(left)})`);
    }
    // The last part takes the rest, so that all parts add up to the line.
    const rest = Math.max(0, item.total - (refunded.get(saleItemId) ?? 0));
    const share = Math.floor((qtyMilli * item.total) / item.qty_milli + 0.5);
    lines.push({ item, qtyMilli, restock, amount: qtyMilli === left ? rest : Math.min(share, rest) });
  }
  return lines;
}

/**
 * The lines of a sale add up to its total before rounding. So a return of all that is left brings the difference to
 * its last line, and no return gives back more than is left of the sale.
 */
function fitIntoSale(lines: readonly ValuedReturnLine[], sale: Row<'sales'>, takesAll: boolean): void {
  let difference = sale.grand_total - sale.refunded_total - sumOf(lines.map(({ amount }) => amount));
  // More than rounding took off is missing when another device has taken goods back and only the total came here yet.
  if (difference < Math.min(0, sale.rounding_adjustment)) {
    throw invalidError('Total retur melebihi nilai transaksi');
  }
  if (difference > 0 && !takesAll) return;
  for (const line of lines.toReversed()) {
    const amount = Math.max(0, line.amount + difference);
    difference -= amount - line.amount;
    line.amount = amount;
  }
}

function refundedAmounts(database: AppDatabase, saleId: string): Map<string, number> {
  const rows = database.selectAll<{ id: string; amount: number }>(
    `SELECT i.sale_item_id AS id, sum(i.amount) AS amount FROM refunds r JOIN refund_items i ON i.refund_id = r.id
     WHERE r.sale_id = ? GROUP BY i.sale_item_id`,
    [saleId],
  );
  return new Map(rows.map(({ id, amount }) => [id, amount]));
}

/** What can still be returned of a line. */
const leftMilli = (item: Pick<Row<'sale_items'>, 'qty_milli' | 'refunded_qty_milli'>): number =>
  item.qty_milli - item.refunded_qty_milli;

const returnedMilli = (lines: readonly ValuedReturnLine[], { id }: Row<'sale_items'>): number =>
  lines.find(({ item }) => item.id === id)?.qtyMilli ?? 0;
