import { ownWorkOf } from '../core/access.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { updateWhere } from '../core/database/rows.ts';
import type { RequestContext } from '../core/request-context.ts';
import { watchedSince } from '../sales/settle-voided-sales.ts';
import { isDeclinedSql } from './line-approvals.ts';
import { addServiceOrderEvent, type OrderLine, type ServiceOrder, serviceOrderLines } from './order-records.ts';
import { partsAmong } from './parts-among.ts';

/**
 * A mechanic who works on an order is credited with all of it that nobody has yet. What was taken from its mechanic stays
 * nobody's, unless the order has none any more. Where two share an order, it takes somebody who knows to say whose the rest is.
 */
export function takeOnWork(context: RequestContext, order: ServiceOrder, at: string): void {
  const { database, session } = context;
  const { id, assignee_user_id } = order;
  const mechanicId = ownWorkOf(session);
  const lines = serviceOrderLines(database, id);
  const isFree = ({ staff_user_id, no_mechanic }: OrderLine) =>
    staff_user_id === null && (assignee_user_id === null || no_mechanic === 0);
  const free = lines.filter(isFree);
  const isTheirs = assignee_user_id === null && isShared(database, order);
  if (mechanicId === null || isTheirs || (free.length === 0 && mechanicOf(database, order) !== null)) return;
  for (const line of free) {
    const taken = { staff_user_id: mechanicId, no_mechanic: false };
    updateWhere(database, 'service_order_lines', taken, 'id = ?', [line.id]);
  }
  updateWhere(database, 'service_orders', { assignee_user_id: assignee_user_id ?? mechanicId }, 'id = ?', [id]);
  addServiceOrderEvent(context, id, { at, note: `Dikerjakan oleh ${session.name}` });
}

/** Who does what is added to an order, unless somebody says otherwise. */
export function mechanicOf(database: AppDatabase, order: ServiceOrder): string | null {
  const [mechanicId = null, ...others] = mechanicsOn(database, order);
  return order.assignee_user_id ?? (others.length > 0 ? null : mechanicId);
}

/** Two work on it, and nobody knows which of them does what else there is. */
export const isShared = (database: AppDatabase, order: ServiceOrder): boolean =>
  mechanicsOn(database, order).length > 1;

/** Whom the lines name. Who has only found what the customer then declined does nothing there. */
const mechanicsOn = (database: AppDatabase, { id }: ServiceOrder): string[] =>
  database
    .selectAll<{ staffUserId: string }>(
      `SELECT DISTINCT l.staff_user_id AS staffUserId FROM service_order_lines l JOIN service_orders o ON o.id = l.order_id
       WHERE o.id = ? AND l.staff_user_id IS NOT NULL AND NOT ${isDeclinedSql}`,
      [id],
    )
    .map(({ staffUserId }) => staffUserId);

/** An order that two share is nobody's. What was its mechanic's without naming one stays so. */
export function leaveToBoth(database: AppDatabase, { id, assignee_user_id }: ServiceOrder): void {
  if (assignee_user_id === null) return;
  const unnamed = 'order_id = ? AND staff_user_id IS NULL AND no_mechanic = 0';
  updateWhere(database, 'service_order_lines', { staff_user_id: assignee_user_id }, unnamed, [id]);
  updateWhere(database, 'service_orders', { assignee_user_id: null }, 'id = ?', [id]);
}

/**
 * Who is credited with a line. What names nobody is done by the mechanic of its order: the counter may have added it before
 * it heard of that one.
 */
export const mechanicOfLine = ({ staff_user_id, no_mechanic }: OrderLine, ofOrder: string | null): string | null =>
  staff_user_id ?? (no_mechanic === 1 ? null : ofOrder);

/**
 * Parts that name nobody are by whoever does all of the work that a workshop's customer wants: at the check-in only work gets
 * a mechanic.
 */
export function withMechanicOfParts(
  database: AppDatabase,
  { kind, assignee_user_id }: ServiceOrder,
  lines: readonly OrderLine[],
  wanted = lines,
): readonly OrderLine[] {
  if (kind !== 'WORKSHOP') return lines;
  const parts = partsAmong(database, lines);
  const work = wanted.filter(({ id }) => !parts.has(id));
  const [mechanicId = null, ...others] = new Set(work.map((line) => mechanicOfLine(line, assignee_user_id)));
  if (others.length > 0) return lines;
  return lines.map((line) =>
    parts.has(line.id) ? { ...line, staff_user_id: mechanicOfLine(line, mechanicId) } : line,
  );
}

type EarningWorkHook = (database: AppDatabase, lines: readonly OrderLine[]) => OrderLine[];

let registered: EarningWorkHook = () => [];

/** For the room that knows with which work staff earn a share. */
export function registerEarningWork(hook: EarningWorkHook): void {
  registered = hook;
}

export const earningWork: EarningWorkHook = (database, lines) => registered(database, lines);

/** The same for queries on the lines "l" of orders "o". */
export const mechanicOfLineSql = 'coalesce(l.staff_user_id, iif(l.no_mechanic, NULL, o.assignee_user_id))';

/**
 * The counter may take the money before it hears who has done the work. A sale doesn't say which of the order's lines it
 * sold, so all of them have to name the same mechanic.
 */
export function creditLateMechanics(database: AppDatabase): void {
  const unnamed = 'SELECT 1 FROM sale_items WHERE sale_id = s.id AND staff_user_id IS NULL';
  // The plus keeps SQLite from reading all sales that the store ever had.
  const late = database.selectAll<{ saleId: string; mechanicId: string }>(
    `SELECT s.id AS saleId, min(${mechanicOfLineSql}) AS mechanicId
     FROM sales s CROSS JOIN service_orders o ON o.id = s.service_order_id
       CROSS JOIN service_order_lines l ON l.order_id = o.id
     WHERE s.service_order_id IS NOT NULL AND s.status = 'COMPLETED' AND s.at > ? AND EXISTS (${unnamed})
     GROUP BY +s.id HAVING count(${mechanicOfLineSql}) = count(*) AND mechanicId = max(${mechanicOfLineSql})`,
    [watchedSince()],
  );
  for (const { saleId, mechanicId } of late) {
    updateWhere(database, 'sale_items', { staff_user_id: mechanicId }, 'sale_id = ? AND staff_user_id IS NULL', [
      saleId,
    ]);
  }
}
