import { isDeclinedSql } from '../../service_orders/line-approvals.ts';
import { closedStatuses, statusesSql } from '../../service_orders/order-statuses.ts';

/**
 * For queries on the lines "l" of orders "o": a part that was ordered for a customer and hasn't come. What the customer has
 * declined needn't come any more.
 */
export const isWaitedForSql = `l.special_order = 1 AND l.part_arrived_at IS NULL
  AND o.status NOT IN ${statusesSql(closedStatuses)} AND NOT ${isDeclinedSql}`;
