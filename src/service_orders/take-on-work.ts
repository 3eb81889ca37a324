import { ownWorkOf } from '../core/access.ts';
import { updateWhere } from '../core/database/rows.ts';
import type { RequestContext } from '../core/request-context.ts';
import { addServiceOrderEvent, type OrderLine, type ServiceOrder, serviceOrderLines } from './order-records.ts';

/**
 * A mechanic who works on an order is credited with all of it that nobody has yet. What was taken from its mechanic since
 * stays nobody's.
 */
export function takeOnWork(context: RequestContext, order: ServiceOrder, at: string): void {
  const { database, session } = context;
  const { id, assignee_user_id } = order;
  const mechanicId = ownWorkOf(session);
  const lines = serviceOrderLines(database, id);
  const isNamed = ({ staff_user_id }: OrderLine) => staff_user_id !== null;
  const isTaken = lines.every(isNamed) || (assignee_user_id !== null && lines.some(isNamed));
  if (mechanicId === null || (mechanicOf(order, lines) !== null && isTaken)) return;
  const nobodys = 'order_id = ? AND staff_user_id IS NULL';
  updateWhere(database, 'service_order_lines', { staff_user_id: mechanicId }, nobodys, [id]);
  updateWhere(database, 'service_orders', { assignee_user_id: assignee_user_id ?? mechanicId }, 'id = ?', [id]);
  addServiceOrderEvent(context, id, { at, note: `Dikerjakan oleh ${session.name}` });
}

/** Who does what is added to an order, unless somebody says otherwise. */
export const mechanicOf = ({ assignee_user_id }: ServiceOrder, lines: readonly OrderLine[]): string | null =>
  assignee_user_id ?? lines.find(({ staff_user_id }) => staff_user_id !== null)?.staff_user_id ?? null;

/** Who is credited with lines that name nobody. Among others that name somebody, nobody is meant. */
export const mechanicOfNobodys = ({ assignee_user_id }: ServiceOrder, lines: readonly OrderLine[]): string | null =>
  lines.some(({ staff_user_id }) => staff_user_id !== null) ? null : assignee_user_id;
