import type { SaleHook } from '../../catalog/pricing/sale-hooks.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { hasTable, insertRow, updateWhere } from '../../core/database/rows.ts';
import { invalidError } from '../../core/errors.ts';
import { uuidV7 } from '../../core/ids.ts';
import type { RequestContext } from '../../core/request-context.ts';
import type { Row } from '../../core/schema/contract.ts';

/** An order whose payment was voided is ready to be picked up and paid again. */
export const serviceOrdersHook: SaleHook = { afterSaleVoided: reopenOrders };

function reopenOrders(
  context: RequestContext,
  { id: saleId }: Row<'sales'>,
  _items: readonly Row<'sale_items'>[],
  at: string,
): void {
  const { database } = context;
  // Builds without prepaid visits leave their orders as they are.
  if (!hasTable(database, 'laundry_quota_txns') || !hasTable(database, 'service_orders')) return;
  const reopened = { status: 'READY', sale_id: null, picked_up_at: null };

  const pickedUp = findOrder(database, 'sale_id', saleId);
  if (pickedUp) {
    updateWhere(database, 'service_orders', { ...reopened, updated_at: at }, 'id = ?', [pickedUp.id]);
    noteEvent(context, pickedUp.id, at, 'READY', 'Penjualan di-void — order kembali ke Siap Diambil');
  }

  const prepaid = findOrder(database, 'prepaid_sale_id', saleId);
  if (!prepaid) return;
  requirePickupVoided(database, prepaid);
  const isGone = prepaid.status === 'PICKED_UP';
  const unpaid = { prepaid_sale_id: null, paid_full_at: null, updated_at: at, ...(isGone && reopened) };
  updateWhere(database, 'service_orders', unpaid, 'id = ?', [prepaid.id]);
  const note = `Pembayaran lunas di-void — order belum dibayar${isGone ? ' dan kembali ke Siap Diambil' : ''}`;
  noteEvent(context, prepaid.id, at, isGone ? 'READY' : null, note);
}

const findOrder = (
  database: AppDatabase,
  column: 'sale_id' | 'prepaid_sale_id',
  saleId: string,
): Row<'service_orders'> | null =>
  database.selectOne(`SELECT * FROM service_orders WHERE ${column} = ? LIMIT 1`, [saleId]);

/** What was added to an order after its payment has a sale of its own, which can't stand without the first. */
function requirePickupVoided(database: AppDatabase, { number, sale_id }: Row<'service_orders'>): void {
  const pickup = database.selectOne<{ number: string }>(
    "SELECT number FROM sales WHERE id = ? AND status = 'COMPLETED'",
    [sale_id],
  );
  if (pickup) {
    throw invalidError(
      `Batalkan (void) dulu transaksi pengambilan ${pickup.number} order ${number}, baru pembayaran lunasnya`,
    );
  }
}

function noteEvent(
  { database, session }: RequestContext,
  orderId: string,
  at: string,
  status: string | null,
  note: string,
): void {
  insertRow(database, 'service_order_events', {
    id: uuidV7(),
    order_id: orderId,
    at,
    status,
    note,
    user_id: session.userId,
  });
}
