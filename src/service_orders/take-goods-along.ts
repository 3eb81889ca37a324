import { followingEntryId } from '../core/ids.ts';
import { findLocation } from '../core/outlets.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { recordStockMovement } from '../inventory/ledger.ts';
import { fittedGoods } from './goods-on-vehicles.ts';
import type { ServiceOrder } from './order-records.ts';

/**
 * What is done on a vehicle goes with it from the books of one outlet to those of the other, at what it cost there: it left
 * the shelf of the first. Where it is fetched, or comes off the bill, follows from that.
 */
export function takeGoodsAlong(
  { database, session }: RequestContext,
  order: ServiceOrder,
  { id: transferId, from_location_id, to_location_id: target }: Row<'service_order_transfers'>,
  at: string,
): void {
  // Another phone may have moved it on before it heard of this.
  const from = order.location_id ?? from_location_id;
  if (from === target) return;
  const earlier = database.selectAll<{ id: string }>(
    `SELECT id FROM stock_movements WHERE ref_type = 'order_transfer'
       AND ref_id IN (SELECT id FROM service_order_transfers WHERE order_id = ? AND id <> ?)`,
    [order.id, transferId],
  );
  const nameOf = (locationId: string) => findLocation(database, locationId)?.name ?? '-';
  for (const { lineId, variantId, qtyMilli } of fittedGoods(database, order)) {
    // Two phones that move the order there before they have heard of each other write the same rows.
    const what = `order-goods|${lineId}|${variantId}|${from}|${target}`;
    const movement = { variantId, refType: 'order_transfer', refId: transferId, userId: session.userId, at } as const;
    const { avgCost } = recordStockMovement(database, {
      ...movement,
      id: followingEntryId(`${what}|OUT`, earlier),
      locationId: from,
      type: 'TRANSFER_OUT',
      qtyMilli: -qtyMilli,
      reason: `Terpasang di kendaraan ${order.number}, pindah ke ${nameOf(target)}`,
    });
    recordStockMovement(database, {
      ...movement,
      id: followingEntryId(`${what}|IN`, earlier),
      locationId: target,
      type: 'TRANSFER_IN',
      qtyMilli,
      unitCost: avgCost,
      reason: `Terpasang di kendaraan ${order.number}, pindah dari ${nameOf(from)}`,
    });
  }
}
