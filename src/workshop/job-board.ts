import { vehicleModeOfType } from '../core/config/vehicle-types.ts';
import { daysBetween, localDateOf, ymdText } from '../core/dates.ts';
import { groupBy } from '../core/group-by.ts';
import type { RequestContext } from '../core/request-context.ts';
import { compareText } from '../core/texts.ts';
import { splitLinesByApproval } from '../service_orders/bill/billable-lines.ts';
import { newWorkAmong } from '../service_orders/done-work.ts';
import { allAnswers } from '../service_orders/line-approvals.ts';
import { isAgreed, linesToAsk } from '../service_orders/lines-to-ask.ts';
import { listServiceOrders, type ServiceOrderListItem } from '../service_orders/order-list.ts';
import type { OrderListFilter } from '../service_orders/order-list-filters.ts';
import { linesOfOrders } from '../service_orders/order-records.ts';
import { mechanicOfLine } from '../service_orders/take-on-work.ts';
import { staffNames } from '../staff/staff-names.ts';
import { workshopBays, workshopSettings } from '../store/workshop-settings.ts';
import { answerText, lastMoves } from './customer-answer.ts';
import { queuedStatuses, queuePositions } from './queue.ts';
import { requestedParts } from './request-parts.ts';
import { type BayGroup, type BoardCard, isUnassigned, type WorkshopBoard } from './workshop-board.ts';

/** Every vehicle that is here. */
export const loadWorkshopBoard = (context: RequestContext): WorkshopBoard =>
  boardOf(buildBoardCards(context, listed(context, 'open', 'ready')));

interface MyBoard extends WorkshopBoard {
  /** How many vehicles wait for a mechanic to take them on. */
  unassignedCount: number;
}

/** What there is to do for who asks, or for everybody. */
export function loadMyBoard(context: RequestContext, showAll: boolean): MyBoard {
  const orders = listed(context, 'open');
  const cards = buildBoardCards(context, orders);
  const own = ordersOfUser(context, orders);
  return {
    ...boardOf(showAll ? cards : cards.filter(({ id }) => own.has(id))),
    unassignedCount: cards.filter(isUnassigned).length,
  };
}

function ordersOfUser(
  { database, session: { userId } }: RequestContext,
  orders: readonly ServiceOrderListItem[],
): Set<string> {
  const shared = database.selectAll<{ id: string }>(
    `SELECT order_id AS id FROM service_order_lines
     WHERE order_id IN (SELECT value FROM json_each(?)) AND staff_user_id = ?`,
    [JSON.stringify(orders.map(({ id }) => id)), userId],
  );
  const given = orders.filter(({ assigneeUserId }) => assigneeUserId === userId);
  return new Set([...shared, ...given].map(({ id }) => id));
}

/** The lifts in their order, then those that were since taken away but still have a job, then what needs none. */
export function groupOrdersByBay(context: RequestContext): BayGroup[] {
  const cardsOf = groupBy(buildBoardCards(context, listed(context, 'open', 'ready')), ({ bay }) => bay);
  const names = new Set([...workshopBays(workshopSettings(context.database)), ...cardsOf.keys()]);
  const lifts = [...names].filter((name) => name !== null);
  return [
    ...lifts.map((name) => ({ name, cards: cardsOf.get(name) ?? [] })),
    { name: 'Tanpa lift', cards: cardsOf.get(null) ?? [] },
  ];
}

const listed = (context: RequestContext, ...filters: OrderListFilter[]): ServiceOrderListItem[] =>
  filters.flatMap((filter) => listServiceOrders(context, { filter, limit: 500 }));

function boardOf(cards: readonly BoardCard[]): WorkshopBoard {
  const having = (...statuses: string[]) => cards.filter(({ status }) => statuses.includes(status));
  return {
    queued: having(...queuedStatuses),
    inProgress: having('IN_PROGRESS'),
    waitingForParts: having('WAITING_PARTS'),
    ready: having('READY'),
  };
}

/** In the order in which the vehicles came. All of them are looked up together. */
function buildBoardCards({ database }: RequestContext, orders: readonly ServiceOrderListItem[]): BoardCard[] {
  const ids = orders.map(({ id }) => id);
  const linesOf = linesOfOrders(database, ids);
  const approvalsOf = groupBy(allAnswers(database, ids), ({ order_id }) => order_id);
  const moves = lastMoves(database, ids);
  const names = staffNames(database);
  const positions = queuePositions(database);
  const requests = requestedParts(database);
  const { mode } = workshopSettings(database);
  const today = ymdText(new Date());

  const cards = orders.map((order): BoardCard => {
    const { id, number, kind, status, receivedAt, promisedAt, isOverdue, assigneeUserId } = order;
    const { plate, brand, model, complaint, queueNo, bay, vehicleType, untold } = order.details;
    const lines = linesOf.get(id) ?? [];
    const approvals = approvalsOf.get(id) ?? [];
    const { declined, unpriced } = splitLinesByApproval(kind, lines, approvals);
    const work = lines.filter((line) => !declined.includes(line.id));
    const mechanics = work.length > 0 ? work.map((line) => mechanicOfLine(line, assigneeUserId)) : [assigneeUserId];
    const staff = mechanics.flatMap((mechanic) => names.get(mechanic ?? '') ?? []);
    return {
      id,
      number,
      kind,
      status,
      receivedAt,
      promisedAt,
      isOverdue,
      plate,
      brand,
      model,
      complaint,
      queueNo,
      bay,
      vehicleClass: vehicleModeOfType(vehicleType, mode),
      lineSummary: work.map(({ description }) => description).join(', '),
      staffNames: [...new Set(staff)],
      daysIn: daysBetween(localDateOf(receivedAt), today),
      queuePosition: positions.get(id) ?? null,
      awaitingApprovalCount: linesToAsk(order, lines, approvals).length,
      needsPriceCount: unpriced.length,
      requestedParts: requests.get(id) ?? null,
      answer: answerText({ kind, status, movedAt: moves.get(id) }, lines, approvals),
      isAgreed: isAgreed(order, lines, approvals),
      newWork: newWorkAmong(kind, lines, approvals).map(({ description }) => description),
      isUntold: status === 'READY' && untold,
    };
  });
  return cards.sort((a, b) => compareText(a.receivedAt, b.receivedAt) || compareText(a.id, b.id));
}
