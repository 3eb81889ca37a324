import type { AppDatabase } from '../core/database/database.ts';
import { groupBy } from '../core/group-by.ts';
import { isOverdueSql, type OrderStatus, openStatuses, statusesSql } from '../core/order-statuses.ts';
import { nowIso } from '../core/time.ts';
import { allAnswers, mayBeAskedSql } from '../service_orders/line-approvals.ts';
import { linesToAsk } from '../service_orders/lines-to-ask.ts';
import { ordersHere } from '../service_orders/order-list.ts';
import { linesOfOrders, type ServiceOrder } from '../service_orders/order-records.ts';
import { queuedStatuses } from './queue.ts';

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

export function countJobs(database: AppDatabase): JobCounts {
  const { sql, params } = ordersHere(database, openStatuses);
  const asked = database.selectAll<ServiceOrder>(
    `SELECT o.* FROM service_orders o
     WHERE ${sql} AND EXISTS (SELECT 1 FROM service_order_lines l WHERE l.order_id = o.id AND ${mayBeAskedSql})`,
    params,
  );
  const having = (...statuses: OrderStatus[]) => `count(*) FILTER (WHERE o.status IN ${statusesSql(statuses)})`;
  const counts = database.selectOne<Omit<JobCounts, 'awaitingApproval'>>(
    `SELECT count(*) AS "all", ${having(...queuedStatuses)} AS queued, ${having('IN_PROGRESS')} AS inProgress,
       ${having('WAITING_PARTS')} AS waitingForParts, ${having('READY')} AS ready,
       count(*) FILTER (WHERE ${isOverdueSql}) AS overdue
     FROM service_orders o WHERE ${sql}`,
    [nowIso(), ...params],
  ) as Omit<JobCounts, 'awaitingApproval'>;
  return { ...counts, awaitingApproval: countAsked(database, asked) };
}

function countAsked(database: AppDatabase, orders: readonly ServiceOrder[]): number {
  const ids = orders.map(({ id }) => id);
  const linesOf = linesOfOrders(database, ids);
  const answersOf = groupBy(allAnswers(database, ids), ({ order_id }) => order_id);
  const isAsked = (order: ServiceOrder) =>
    linesToAsk(order, linesOf.get(order.id) ?? [], answersOf.get(order.id) ?? []).length > 0;
  return orders.filter(isAsked).length;
}
