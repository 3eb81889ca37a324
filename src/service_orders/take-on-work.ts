import { ownWorkOf } from '../core/access.ts';
import { updateWhere } from '../core/database/rows.ts';
import type { RequestContext } from '../core/request-context.ts';
import { addServiceOrderEvent, type OrderLine, type ServiceOrder, serviceOrderLines } from './order-records.ts';

/**
 * A mechanic who works on an order is credited with all of it that nobody has yet. What was taken from its mechanic stays
 * nobody's, unless the order has none any more.
 */
export function takeOnWork(context: RequestContext, order: ServiceOrder, at: string): void {
  const { database, session } = context;
  const { id, assignee_user_id } = order;
  const mechanicId = ownWorkOf(session);
  const lines = serviceOrderLines(database, id);
  const isFree = ({ staff_user_id, no_mechanic }: OrderLine) =>
    staff_user_id === null && (assignee_user_id === null || no_mechanic === 0);
  const free = lines.filter(isFree);
  if (mechanicId === null || (free.length === 0 && mechanicOf(order, lines) !== null)) return;
  for (const line of free) {
    const taken = { staff_user_id: mechanicId, no_mechanic: false };
    updateWhere(database, 'service_order_lines', taken, 'id = ?', [line.id]);
  }
  updateWhere(database, 'service_orders', { assignee_user_id: assignee_user_id ?? mechanicId }, 'id = ?', [id]);
  addServiceOrderEvent(context, id, { at, note: `Dikerjakan oleh ${session.name}` });
}

/** Who does what is added to an order, unless somebody says otherwise. */
export const mechanicOf = ({ assignee_user_id }: ServiceOrder, lines: readonly OrderLine[]): string | null =>
  assignee_user_id ?? lines.find(({ staff_user_id }) => staff_user_id !== null)?.staff_user_id ?? null;

/**
 * Who is credited with a line. What names nobody is done by the mechanic of its order: the counter may have added it before
 * it heard of that one.
 */
export const mechanicOfLine = ({ staff_user_id, no_mechanic }: OrderLine, ofOrder: string | null): string | null =>
  staff_user_id ?? (no_mechanic === 1 ? null : ofOrder);

/** The same for queries on the lines "l" of orders "o". */
export const mechanicOfLineSql = 'coalesce(l.staff_user_id, iif(l.no_mechanic, NULL, o.assignee_user_id))';
