import type { AppDatabase } from '../core/database/database.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { invalidError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import { namesIn, plainName } from '../core/texts.ts';
import { billableServiceOrderLines } from '../service_orders/bill/billable-lines.ts';
import { changeOrderLines } from '../service_orders/change-order-lines.ts';
import { changeServiceOrderStatus } from '../service_orders/change-status.ts';
import { isDeclinedSql } from '../service_orders/line-approvals.ts';
import { getServiceOrderRow, type ServiceOrder, serviceOrderLines } from '../service_orders/order-records.ts';
import { partOrdered } from './parts/special-parts.ts';
import { findingLine } from './record-finding.ts';

const request = 'Minta part: ';

/**
 * The mechanic can't go on, and says what is missing, one part a line. What isn't on the order yet is a finding: it is fitted
 * when it comes, and the cashier gives it a price. A claim costs the customer nothing.
 */
export function requestPartsForOrder(context: RequestContext, orderId: string, typedParts: string): void {
  const parts = typedParts.trim();
  if (parts.length < 3) throw invalidError('Tulis part yang dibutuhkan', 'parts');
  const { database } = context;
  runInTransaction(database, () => {
    const order = getServiceOrderRow(database, orderId);
    const missing = order.kind === 'WORKSHOP' ? partsToAdd(database, order, parts.split('\n')) : [];
    if (missing.length > 0) {
      changeOrderLines(context, orderId, { add: missing.map((part) => findingLine(context, part)) });
    }
    changeServiceOrderStatus(context, orderId, 'WAITING_PARTS', request + parts);
  });
}

/** What the customer has declined is on no bill. */
function partsToAdd(database: AppDatabase, order: ServiceOrder, typed: readonly string[]): string[] {
  const { declined } = billableServiceOrderLines(database, order).summary;
  const wanted = serviceOrderLines(database, order.id).filter(({ id }) => !declined.includes(id));
  const known = new Set(['', ...wanted.map(({ description }) => plainName(description))]);
  return typed.flatMap((part) => {
    const name = plainName(part);
    if (known.has(name)) return [];
    known.add(name);
    return part.trim();
  });
}

/**
 * By order, what keeps it waiting. Those that wait for parts that were ordered aren't among them. Who orders a part may call it
 * by another name: so a request stays whole until as many were ordered as it names.
 */
export function requestedParts(database: AppDatabase): Map<string, string> {
  const waits = database.selectAll<Wait>(
    `SELECT e.order_id AS orderId, e.id, e.note FROM service_orders o JOIN service_order_events e ON e.order_id = o.id
     WHERE o.status = 'WAITING_PARTS' AND e.status = 'WAITING_PARTS' ORDER BY e.at, e.rowid`,
  );
  const last = new Map(waits.map((wait) => [wait.orderId, wait]));
  return new Map(
    [...last.values()].flatMap(({ orderId, id, note }) => {
      const parts = note?.startsWith(request) ? note.slice(request.length) : '';
      const asked = parts.split('\n').filter((part) => part.trim() !== '');
      return asked.length > 0 && isStillMissing(asked, orderedSince(database, id), settledSince(database, id))
        ? [[orderId, parts]]
        : [];
    }),
  );
}

interface Wait {
  orderId: string;
  id: string;
  note: string | null;
}

/** Another part that was on the order all along isn't what the mechanic lacks. */
function isStillMissing(
  asked: readonly string[],
  ordered: readonly OrderedPart[],
  settled: readonly string[],
): boolean {
  const older = ordered.filter(({ isOlder }) => isOlder).map(({ description }) => wordsOf(description));
  const hasWords = (name: string) => older.some((words) => wordsOf(name).every((word) => words.includes(word)));
  const others = asked.filter((part) => !settled.includes(plainName(part)) && !namesIn(part).every(hasWords));
  return ordered.length < asked.length || ordered.length - older.length < others.length;
}

const wordsOf = (text: string): string[] => text.toLowerCase().match(/[\p{L}\d]+/gu) ?? [];

interface OrderedPart {
  description: string;
  /** It stood on the order before the request. */
  isOlder: boolean;
}

/**
 * The parts that were ordered since a request. A claim goes on without what was ordered before: of that time only the history
 * tells. Behind the whole name stands where it was ordered, or when it comes.
 */
const orderedSince = (database: AppDatabase, requestId: string): OrderedPart[] =>
  database.selectAll(
    `SELECT l.description, l.created_at < e.at AS isOlder
     FROM service_order_events e JOIN service_orders o ON o.id = e.order_id JOIN service_order_lines l ON l.order_id = o.id
     WHERE e.id = ? AND l.special_order = 1 AND NOT ${isDeclinedSql} AND EXISTS (
       SELECT 1 FROM service_order_events WHERE order_id = o.id AND (at, id) > (e.at, e.id)
         AND (instr(note || ' (', '${partOrdered}' || l.description || ' (') = 1
           OR instr(note, '${partOrdered}' || l.description || ' ke ') = 1))`,
    [requestId],
  );

/**
 * The findings of which the cashier has said since what they are: that part is on its way, or had stood there by its own name
 * already, and the finding was taken off. Only the log knows what they were called.
 */
const settledSince = (database: AppDatabase, requestId: string): string[] =>
  database
    .selectAll<{ name: string }>(
      `SELECT line.value ->> 'description' AS name
       FROM service_order_events e CROSS JOIN audit_logs a CROSS JOIN json_each(a.before_json, '$.lines') line
         LEFT JOIN service_order_lines l ON l.id = line.value ->> 'id'
       WHERE e.id = ? AND a.entity = 'service_orders' AND a.entity_id = e.order_id AND a.at >= e.at
         AND line.value ->> 'needs_price' = 1 AND coalesce(l.special_order, 1) = 1`,
      [requestId],
    )
    .map(({ name }) => plainName(name));
