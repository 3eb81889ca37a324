import type { PostedSale } from '../catalog/pricing/sale-hooks.ts';
import { updateWhere } from '../core/database/rows.ts';
import { invalidError, notFoundError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { jsonListOrEmpty } from '../core/stored-json.ts';

/** Ends a cart that was put aside, or an order, with the sale that paid it. */
export function completeHeldSale({ database, session }: RequestContext, heldSaleId: string, sale: PostedSale): void {
  const held = database.selectOne<Pick<Row<'held_sales'>, 'status' | 'history_json'>>(
    'SELECT status, history_json FROM held_sales WHERE id = ?',
    [heldSaleId],
  );
  if (!held) throw notFoundError('Transaksi tertahan / pesanan');
  if (held.status === 'COMPLETED' || held.status === 'CANCELLED') {
    throw invalidError('Pesanan sudah selesai atau dibatalkan');
  }
  const event = { at: sale.at, status: 'COMPLETED', userId: session.userId, note: `Dibayar: ${sale.number}` };
  const completed = {
    status: 'COMPLETED',
    sale_id: sale.id,
    history_json: JSON.stringify([...jsonListOrEmpty(held.history_json), event]),
    updated_at: sale.at,
  };
  updateWhere(database, 'held_sales', completed, 'id = ?', [heldSaleId]);
}
