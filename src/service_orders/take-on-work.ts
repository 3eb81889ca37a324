import { ownWorkOf } from '../core/access.ts';
import { updateWhere } from '../core/database/rows.ts';
import type { RequestContext } from '../core/request-context.ts';
import { addServiceOrderEvent, type OrderLine, type ServiceOrder, serviceOrderLines } from './order-records.ts';

/** A mechanic who works on an order is credited with all of it that nobody has yet. */
export function takeOnWork(context: RequestContext, order: ServiceOrder, at: string): void {
  const { database, session } = context;
  const { id, assignee_user_id } = order;
  const mechanicId = ownWorkOf(session);
  const lines = serviceOrderLines(database, id);
  const isTaken = mechanicOf(order, lines) !== null && lines.every(({ staff_user_id }) => staff_user_id !== null);
  if (mechanicId === null || isTaken) return;
  const nobodys = 'order_id = ? AND staff_user_id IS NULL';
  updateWhere(database, 'service_order_lines', { staff_user_id: mechanicId }, nobodys, [id]);
  updateWhere(database, 'service_orders', { assignee_user_id: assignee_user_id ?? mechanicId }, 'id = ?', [id]);
  addServiceOrderEvent(context, id, { at, note: `Dikerjakan oleh ${session.name}` });
}

/** Who does what is added to an order, unless somebody says otherwise. */
export const mechanicOf = ({ assignee_user_id }: ServiceOrder, lines: readonly OrderLine[]): string | null =>
  assignee_user_id ?? lines.find(({ staff_user_id }) => staff_user_id !== null)?.staff_user_id ?? null;
