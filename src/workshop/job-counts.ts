import type { AppDatabase } from '../core/database/database.ts';
import { isOverdueSql, type OrderStatus, openStatuses, statusesSql } from '../core/order-statuses.ts';
import { nowIso } from '../core/time.ts';
import { isAwaitingApprovalSql } from '../service_orders/line-approvals.ts';
import { ordersHere } from '../service_orders/order-list.ts';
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
  const having = (...statuses: OrderStatus[]) => `count(*) FILTER (WHERE o.status IN ${statusesSql(statuses)})`;
  return database.selectOne<JobCounts>(
    `SELECT count(*) AS "all", ${having(...queuedStatuses)} AS queued, ${having('IN_PROGRESS')} AS inProgress,
       count(*) FILTER (WHERE EXISTS (
         SELECT 1 FROM service_order_lines l WHERE l.order_id = o.id AND ${isAwaitingApprovalSql})) AS awaitingApproval,
       ${having('WAITING_PARTS')} AS waitingForParts, ${having('READY')} AS ready,
       count(*) FILTER (WHERE ${isOverdueSql}) AS overdue
     FROM service_orders o WHERE ${sql}`,
    [nowIso(), ...params],
  ) as JobCounts;
}
