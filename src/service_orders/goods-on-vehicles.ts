import { scaleMilli } from '../catalog/quantities.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { hasTable } from '../core/database/rows.ts';
import { groupBy } from '../core/group-by.ts';
import { nowIso } from '../core/time.ts';
import { componentCostLines } from '../inventory/ledger.ts';
import type { TakenGoods } from '../inventory/shelf-stock.ts';
import { splitLinesByApproval } from './bill/billable-lines.ts';
import { doneWhenReady, recalledLines, wasReadyWith } from './done-work.ts';
import { keptLines } from './kept-lines.ts';
import { allAnswers, isAskedAgain } from './line-approvals.ts';
import { linesOfOrders, type OrderLine, type ServiceOrder } from './order-records.ts';
import { readyTimesAt, timesOfBecomingReady } from './ready-times.ts';

/**
 * What an order needs goes on the vehicle while somebody works on it, and is there once that stands ready; the books take it
 * when its owner pays. What was ordered for it follows when it comes, and is put aside where the owner has paid by then.
 */
export function goodsOnVehicles(database: AppDatabase, locationId: string, since: string): TakenGoods[] {
  // Not every trade has orders about whose lines customers decide.
  if (!hasTable(database, 'service_order_approvals')) return [];
  // Somebody may have counted before a vehicle went to another outlet, or its order was cancelled.
  const orders = database.selectAll<ServiceOrder>(
    `WITH gone AS (SELECT order_id FROM service_order_transfers WHERE from_location_id = ?2 AND received_at > ?1)
     SELECT * FROM service_orders
     WHERE (status IN ('IN_PROGRESS', 'WAITING_PARTS', 'READY') OR picked_up_at > ?1 OR id IN gone
         OR (status = 'CANCELLED' AND updated_at > ?1) OR (+status = 'PICKED_UP' AND id IN (
           SELECT order_id FROM service_order_lines WHERE part_owed = 1 AND coalesce(part_arrived_at, '~') > ?1)))
       AND (coalesce(location_id, ?2) = ?2 OR id IN gone) AND prepaid_sale_id IS NULL`,
    [since, locationId],
  );
  const lines = linesForVehicles(database, orders);
  const readyTimes = readyTimesAt(database, locationId, orders);
  // For what was given back instead, the books are right again.
  const owed = keptLines(
    database,
    lines.filter(isOwed).map(({ line }) => line),
  );
  const now = nowIso();
  /** What is known lies behind, also when a clock that was ahead has dated it. */
  const happened = (at: string | null) => (at && at > now ? '' : at);
  const latest = (...times: (string | null)[]) =>
    times
      .map((at) => happened(at) ?? '')
      .sort()
      .at(-1) ?? '';

  const taken = lines.flatMap((vehicleLine) => {
    const { order, line, neededMilli, doneMilli, leftMilli, wantedAt } = vehicleLine;
    const arrivedAt = line.part_arrived_at;
    const isHere = (order.location_id ?? locationId) === locationId;
    if (isOwed(vehicleLine)) {
      if (!isHere || !owed.includes(line)) return [];
      const takenAt = arrivedAt && latest(order.ready_at, arrivedAt);
      return { line, qtyMilli: line.qty_milli, takenAt, bookedAt: happened(order.picked_up_at), isInWork: false };
    }
    const isWorkedOn = order.status === 'IN_PROGRESS' || order.status === 'WAITING_PARTS';
    const inWorkMilli = isWorkedOn ? neededMilli : order.status === 'READY' ? leftMilli : 0;
    const ready = (readyTimes.get(order.id) ?? []).map(({ from, until }) => ({
      line,
      qtyMilli: doneMilli,
      takenAt: latest(from, wantedAt, arrivedAt),
      bookedAt: happened(until),
      isInWork: false,
    }));
    return [
      ...ready.filter(({ takenAt, bookedAt }) => !bookedAt || takenAt < bookedAt),
      ...(isHere && inWorkMilli > 0
        ? [{ line, qtyMilli: inWorkMilli, takenAt: null, bookedAt: null, isInWork: true }]
        : []),
    ];
  });
  return inParts(database, taken);
}

/** What a vehicle takes along when it goes to another outlet, with the line that each belongs to. */
export function fittedGoods(database: AppDatabase, order: ServiceOrder) {
  const wasReady = order.status === 'READY' || order.ready_at !== null;
  // What was paid beforehand has left the books already.
  if (!wasReady || order.prepaid_sale_id !== null) return [];
  const done = linesForVehicles(database, [order]).filter(({ doneMilli }) => doneMilli > 0);
  const goods = inParts(
    database,
    done.map(({ line, doneMilli }) => ({ line, lineId: line.id, qtyMilli: doneMilli })),
  );
  const stocked = database.selectAll<{ id: string }>(
    `SELECT v.id FROM item_variants v JOIN items i ON i.id = v.item_id
     WHERE i.item_type = 'STOCKED_GOOD' AND v.id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(goods.map(({ variantId }) => variantId))],
  );
  return goods.filter(({ variantId }) => stocked.some(({ id }) => id === variantId));
}

interface VehicleLine {
  order: ServiceOrder;
  line: OrderLine;
  /** How much of it may be on the vehicle while somebody works on that: all but a part that hasn't come. */
  neededMilli: number;
  /** How much is there once it stands ready: what was noted as done, or the whole bill where nothing was. */
  doneMilli: number;
  /** How much may be there then, too: a new price was waiting for its answer, and nobody has said that it is done. */
  leftMilli: number;
  /** Since when the customer wants it. */
  wantedAt: string;
}

/** What somebody has fitted, or may be fitting: also what the customer is asked about again, at another price. */
function linesForVehicles(database: AppDatabase, orders: readonly ServiceOrder[]): VehicleLine[] {
  const ids = orders.map(({ id }) => id);
  const linesOf = linesOfOrders(database, ids);
  const answersOf = groupBy(allAnswers(database, ids), ({ order_id }) => order_id);
  const becameReady = timesOfBecomingReady(database, ids);
  return orders.flatMap((order) => {
    const lines = linesOf.get(order.id) ?? [];
    const answers = answersOf.get(order.id) ?? [];
    const { billed, declined } = splitLinesByApproval(order.kind, lines, answers);
    const timesReady = becameReady.get(order.id) ?? (order.ready_at === null ? [] : [{ at: order.ready_at }]);
    const readyWith = timesReady.map(({ at }) => ({ at, done: doneWhenReady(order.kind, lines, answers, at) }));
    return recalledLines(order.kind, lines, answers, order.ready_at).flatMap((line) => {
      const { id, qty_milli, done_milli, created_at, special_order, part_arrived_at } = line;
      const yes = answers.filter(({ line_id, decision }) => line_id === id && decision === 'APPROVED');
      let agreed = yes[0];
      // What was left, as its yes no longer held, is there since the next one.
      for (const { at, done } of readyWith) {
        if (done.includes(id)) break;
        agreed = yes.find((answer) => answer.at > at) ?? agreed;
      }
      if (declined.includes(id) || !(billed.includes(id) || done_milli || agreed)) return [];
      // Of what was fetched with earlier versions nobody may have said that it came.
      const isAwaited = special_order === 1 && part_arrived_at === null && order.picked_up_at === null;
      const neededMilli = isAwaited ? 0 : qty_milli;
      const doneMilli = Math.min(done_milli ?? 0, qty_milli);
      const leftMilli = wasReadyWith(line) && isAskedAgain(answers, line) ? neededMilli - doneMilli : 0;
      // Until somebody first asked the customer, all of the bill was wanted.
      const wantedAt = agreed && agreed.at !== answers[0]?.at ? agreed.at : created_at;
      return { order, line, neededMilli, doneMilli, leftMilli, wantedAt };
    });
  });
}

/** The books took it, though it hadn't come. */
const isOwed = ({ order, line }: VehicleLine): boolean => line.part_owed === 1 && order.picked_up_at !== null;

/** Packages go by what is in them. */
function inParts<Goods extends { line: OrderLine; qtyMilli: number }>(database: AppDatabase, goods: readonly Goods[]) {
  const variantIds = new Set(goods.flatMap(({ line }) => line.variant_id ?? []));
  const packages = componentCostLines(database, [...variantIds]);
  return goods.flatMap(({ line, qtyMilli, ...rest }) => {
    const variantId = String(line.variant_id);
    const parts = packages.get(variantId) ?? [{ variantId, qtyMilli: 1000 }];
    return parts.map((part) => ({ ...rest, variantId: part.variantId, qtyMilli: scaleMilli(part.qtyMilli, qtyMilli) }));
  });
}
