import type { SaleHook } from '../catalog/pricing/sale-hooks.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { hasTable, updateWhere } from '../core/database/rows.ts';
import { invalidError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { claimedGoodsObstacle } from './claimed-goods.ts';
import { keepDepositsWithOrders } from './misplaced-deposits.ts';
import { addServiceOrderEvent, type ServiceOrder } from './order-records.ts';
import { followReturn, noWarranty } from './returned-lines.ts';

/** An order whose payment was voided is ready to be picked up and paid again. What is claimed doesn't come back. */
export const serviceOrdersHook: SaleHook = {
  returnObstacle: (database, ...returned) =>
    hasTable(database, 'service_orders') ? claimedGoodsObstacle(database, ...returned) : null,
  afterRefundLine: (context, _refund, _line, { id }) => {
    const order = hasTable(context.database, 'service_orders') && findOrder(context.database, 'sale_id', id);
    if (order) followReturn(context, order, id);
  },
  afterSaleVoided: (context, sale, _items, at) => {
    if (hasTable(context.database, 'service_orders')) reopenOrders(context, sale, at);
  },
};

function reopenOrders(context: RequestContext, { id: saleId }: Row<'sales'>, at: string): void {
  const { database } = context;
  const reopened = { status: 'READY', sale_id: null, picked_up_at: null };

  const pickedUp = findOrder(database, 'sale_id', saleId);
  if (pickedUp) {
    updateWhere(database, 'service_orders', reopened, 'id = ?', [pickedUp.id]);
    updateWhere(database, 'service_order_lines', noWarranty, 'order_id = ?', [pickedUp.id]);
    addServiceOrderEvent(context, pickedUp.id, {
      at,
      status: 'READY',
      note: 'Penjualan di-void — order kembali ke Siap Diambil',
    });
    // What somebody else's balance has paid is there again.
    keepDepositsWithOrders(database, pickedUp.id);
  }

  const prepaid = findOrder(database, 'prepaid_sale_id', saleId);
  if (!prepaid) return;
  requirePickupVoided(database, prepaid);
  const isGone = prepaid.status === 'PICKED_UP';
  const unpaid = { prepaid_sale_id: null, paid_full_at: null, ...(isGone && reopened) };
  updateWhere(database, 'service_orders', unpaid, 'id = ?', [prepaid.id]);
  const note = `Pembayaran lunas di-void — order belum dibayar${isGone ? ' dan kembali ke Siap Diambil' : ''}`;
  addServiceOrderEvent(context, prepaid.id, { at, note, ...(isGone && { status: 'READY' }) });
}

const findOrder = (database: AppDatabase, column: 'sale_id' | 'prepaid_sale_id', saleId: string): ServiceOrder | null =>
  database.selectOne(`SELECT * FROM service_orders WHERE ${column} = ? LIMIT 1`, [saleId]);

/** What was added to an order after its payment has a sale of its own, which can't stand without the first. */
function requirePickupVoided(database: AppDatabase, { number, sale_id }: ServiceOrder): void {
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
