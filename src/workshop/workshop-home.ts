import { allOf, hasPermission, locationFilterSql } from '../core/access.ts';
import { currentLocationId } from '../core/location.ts';
import { hasMultipleStores } from '../core/outlets.ts';
import { periodTimes, selectPeriodPreset } from '../core/periods.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { UserSession } from '../core/session.ts';
import { salesSummary } from '../finance/sales-summary.ts';
import { isDeclinedSql } from '../service_orders/line-approvals.ts';
import { seesSeveralOutlets } from '../staff/outlet-access.ts';
import { loadWorkshopBoard } from './job-board.ts';
import { dueServiceReminders } from './service-reminders.ts';
import {
  awaitingApprovalCardCount,
  type BoardCard,
  boardCards,
  overdueCardCount,
  type WorkshopBoard,
} from './workshop-board.ts';

/** What the home menu tells of the workshop before anything is opened. */
export interface WorkshopHome {
  /** Null for those who don't lead the shop. */
  today: TodayFigures | null;
  /** Null for those who have nothing to do with orders. */
  jobs: JobCounts | null;
  arrivedParts: ArrivedParts[];
}

interface TodayFigures {
  revenue: number;
  /** The revenue is that of all outlets which the user may see; the vehicles are always those of this one. */
  isOfAllOutlets: boolean;
  receivedToday: number;
}

/** How many vehicles stand where, as the board has them. */
export interface JobCounts {
  all: number;
  queued: number;
  inProgress: number;
  awaitingApproval: number;
  waitingForParts: number;
  ready: number;
  overdue: number;
}

/** An order whose work can go on: all that was ordered for it is here. */
type ArrivedParts = Pick<BoardCard, 'id' | 'number' | 'plate'>;

export function loadWorkshopHome(context: RequestContext): WorkshopHome {
  const board = hasPermission(context, 'services.operate') ? loadWorkshopBoard(context) : null;
  return {
    today: canSeeTodayFigures(context.session) ? todayFigures(context) : null,
    jobs: board && jobCounts(board),
    arrivedParts: board ? arrivedPartsOrders(context, board) : [],
  };
}

const canSeeTodayFigures = ({ systemRole, permissions }: UserSession): boolean =>
  (systemRole === 'OWNER' || systemRole === 'ADMIN') && permissions.includes('reports.view');

/** Also for those who have nothing to do with orders: for them there are none. It takes a look at many past visits. */
export const countDueVehicles = (context: RequestContext): number =>
  hasPermission(context, 'services.operate') ? dueServiceReminders(context, { limit: 0 }).count : 0;

function todayFigures(context: RequestContext): TodayFigures {
  const { database } = context;
  const today = periodTimes(selectPeriodPreset('today'));
  const outlet = hasMultipleStores(database) ? currentLocationId(database) : null;
  const { sql, params } = allOf(
    { sql: 'received_at >= ? AND received_at <= ?', params: today },
    { sql: "+kind IN ('WORKSHOP', 'WARRANTY') AND +status <> 'CANCELLED'", params: [] },
    locationFilterSql('+location_id', outlet),
  );
  const { receivedToday } = database.selectOne(
    `SELECT count(*) AS receivedToday FROM service_orders WHERE ${sql}`,
    params,
  ) as { receivedToday: number };
  return {
    revenue: salesSummary(context, today).netAfterRefunds,
    isOfAllOutlets: seesSeveralOutlets(context),
    receivedToday,
  };
}

const jobCounts = (board: WorkshopBoard): JobCounts => ({
  all: boardCards(board).length,
  queued: board.queued.length,
  inProgress: board.inProgress.length,
  awaitingApproval: awaitingApprovalCardCount(board),
  waitingForParts: board.waitingForParts.length,
  ready: board.ready.length,
  overdue: overdueCardCount(board),
});

function arrivedPartsOrders({ database }: RequestContext, { waitingForParts }: WorkshopBoard): ArrivedParts[] {
  const complete = database.selectAll<{ id: string }>(
    `SELECT o.id FROM service_orders o JOIN service_order_lines l ON l.order_id = o.id AND l.special_order = 1
     WHERE o.id IN (SELECT value FROM json_each(?)) AND NOT ${isDeclinedSql}
     GROUP BY o.id HAVING count(l.part_arrived_at) = count(*)`,
    [JSON.stringify(waitingForParts.map(({ id }) => id))],
  );
  const ids = new Set(complete.map(({ id }) => id));
  return waitingForParts.filter(({ id }) => ids.has(id)).map(({ id, number, plate }) => ({ id, number, plate }));
}
