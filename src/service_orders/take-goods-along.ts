import { runInTransaction } from '../core/database/transaction.ts';
import { followingEntryId, stableTextId } from '../core/ids.ts';
import { findLocation } from '../core/outlets.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { nowIso } from '../core/time.ts';
import { recordStockMovement } from '../inventory/ledger.ts';
import { watchedSince } from '../sales/settle-voided-sales.ts';
import { fittedGoods } from './goods-on-vehicles.ts';
import type { ServiceOrder } from './order-records.ts';

/**
 * What is done on a vehicle goes with it from the books of one outlet to those of the other, at what it cost there: it left
 * the shelf of the first. Where it is fetched, or comes off the bill, follows from that.
 */
export function takeGoodsAlong(
  context: RequestContext,
  order: ServiceOrder,
  { id: transferId, from_location_id, to_location_id: target }: Row<'service_order_transfers'>,
  at: string,
): void {
  const { database } = context;
  // Another phone may have moved it on before it heard of this.
  const from = order.location_id ?? from_location_id;
  if (from === target) return;
  const earlier = database.selectAll<{ id: string }>(
    `SELECT id FROM stock_movements WHERE ref_type = 'order_transfer'
       AND ref_id IN (SELECT id FROM service_order_transfers WHERE order_id = ? AND id <> ?)`,
    [order.id, transferId],
  );
  for (const { lineId, variantId, qtyMilli } of fittedGoods(database, order)) {
    // Two phones that move the order there before they have heard of each other write the same rows.
    const what = `order-goods|${lineId}|${variantId}|${from}|${target}`;
    const idOf = (side: string) => followingEntryId(`${what}|${side}`, earlier);
    moveGoods(context, { transferId, orderNumber: order.number, variantId, qtyMilli, from, target, at, idOf });
  }
}

/**
 * A phone that hadn't heard of a move may have handed the vehicle over where it stood before, or moved it elsewhere. Then its
 * goods go back from the books of an outlet that has never had it. One that has sent it on keeps what came off there.
 */
export function bringGoodsBack(context: RequestContext): void {
  const { database } = context;
  const stranded = database.selectAll<Omit<MovedGoods, 'at' | 'idOf'> & { orderId: string }>(
    `WITH moved AS (SELECT DISTINCT order_id FROM service_order_transfers WHERE received_at > ?)
     SELECT o.id AS orderId, o.number AS orderNumber, max(t.id) AS transferId, m.variant_id AS variantId,
       sum(m.qty_milli) AS qtyMilli, m.location_id AS "from", (
         SELECT from_location_id FROM service_order_transfers
         WHERE order_id = o.id AND to_location_id = m.location_id ORDER BY received_at DESC, id LIMIT 1) AS target
     FROM moved CROSS JOIN service_orders o ON o.id = moved.order_id
       CROSS JOIN service_order_transfers t ON t.order_id = o.id
       CROSS JOIN stock_movements m ON m.ref_type = 'order_transfer' AND m.ref_id = t.id
       LEFT JOIN sales s ON s.id = o.sale_id AND s.status = 'COMPLETED'
     WHERE m.location_id <> coalesce(s.location_id, o.location_id) AND NOT EXISTS (
       SELECT 1 FROM service_order_transfers
       WHERE order_id = o.id AND from_location_id = m.location_id AND received_at IS NOT NULL)
     GROUP BY o.id, m.variant_id, m.location_id HAVING qtyMilli > 0 AND target IS NOT NULL
     ORDER BY o.id, m.variant_id, m.location_id`,
    [watchedSince()],
  );
  runInTransaction(database, () => {
    for (const { orderId, ...goods } of stranded) {
      const idOf = (side: string) =>
        stableTextId(`order-goods-back|${orderId}|${goods.variantId}|${goods.from}|${side}`);
      moveGoods(context, { ...goods, at: nowIso(), idOf });
    }
  });
}

interface MovedGoods {
  transferId: string;
  orderNumber: string;
  variantId: string;
  qtyMilli: number;
  from: string;
  target: string;
  at: string;
  /** For the movement out of the books of one outlet, and for that into the other's. */
  idOf: (side: 'OUT' | 'IN') => string;
}

function moveGoods({ database, session }: RequestContext, moved: MovedGoods): void {
  const { transferId, orderNumber, variantId, qtyMilli, from, target, at, idOf } = moved;
  const nameOf = (locationId: string) => findLocation(database, locationId)?.name ?? '-';
  const movement = { variantId, refType: 'order_transfer', refId: transferId, userId: session.userId, at } as const;
  const { avgCost } = recordStockMovement(database, {
    ...movement,
    id: idOf('OUT'),
    locationId: from,
    type: 'TRANSFER_OUT',
    qtyMilli: -qtyMilli,
    reason: `Terpasang di kendaraan ${orderNumber}, pindah ke ${nameOf(target)}`,
  });
  recordStockMovement(database, {
    ...movement,
    id: idOf('IN'),
    locationId: target,
    type: 'TRANSFER_IN',
    qtyMilli,
    unitCost: avgCost,
    reason: `Terpasang di kendaraan ${orderNumber}, pindah dari ${nameOf(from)}`,
  });
}
