import type { AppDatabase } from '../core/database/database.ts';
import type { RequestContext } from '../core/request-context.ts';
import { withPatience } from '../sync/claims.ts';
import { syncAfterCurrent } from '../sync/sync-run.ts';
import type { StatusChangeOutcome } from './change-status.ts';
import { getVisibleOrder } from './order-guards.ts';
import type { ServiceOrder } from './order-records.ts';
import { ensureTrackCode, orderTrackLink } from './track-link.ts';

/** Whether a message can lead its customer to the page of an order. */
export interface LinkStatus {
  hasLink: boolean;
  /** Why the page isn't there yet, or shows something else than this device; null when it is up to date. */
  message: string | null;
}

/** Browsers open a chat only within five seconds of the tap that asked for it. */
const patienceMs = 4000;

/** Sends the server first what it hasn't heard of the order. The message is for when that doesn't succeed at once. */
export async function bringPageUpToDate(
  context: RequestContext,
  order: ServiceOrder,
  message: string,
): Promise<LinkStatus> {
  const { database, services } = context;
  if (orderTrackLink(context, ensureTrackCode(database, order)) === null) return { hasLink: false, message: null };
  if (hasUnsyncedOrderChanges(database, order)) await withPatience(syncAfterCurrent(services), patienceMs);
  return { hasLink: true, message: hasUnsyncedOrderChanges(database, order) ? message : null };
}

/** Customers may open the page from the message that their vehicle is ready: it goes to the server beside that. */
export const showOnPage =
  <Args extends unknown[]>(change: (context: RequestContext, ...args: Args) => StatusChangeOutcome) =>
  (context: RequestContext, ...args: Args): StatusChangeOutcome => {
    const outcome = change(context, ...args);
    // What can't be sent now goes with the next run.
    if (outcome.notice !== null) syncAfterCurrent(context.services).catch(() => undefined);
    return outcome;
  };

/** The same for a code that is being printed: who scans it finds the order, and the printer waits for nobody. */
export function showPrintedOnPage({ database, services }: RequestContext, order: ServiceOrder): void {
  if (hasUnsyncedOrderChanges(database, order)) syncAfterCurrent(services).catch(() => undefined);
}

/** For a message that only says where the page is. */
export const trackLinkStatus = (context: RequestContext, orderId: string): Promise<LinkStatus> =>
  bringPageUpToDate(
    context,
    getVisibleOrder(context, orderId),
    'Order ini belum terkirim ke server. Pelanggan baru bisa membuka tautannya setelah HP ini online.',
  );

/** Of all that the page shows, and of the phone number with which the customer answers there. */
const hasUnsyncedOrderChanges = (database: AppDatabase, { id, customer_id }: ServiceOrder): boolean =>
  database.selectOne(
    `SELECT 1 FROM sync_outbox WHERE (table_name, row_id) IN (
       VALUES ('service_orders', ?1), ('customers', ?2)
       UNION ALL SELECT 'service_order_lines', id FROM service_order_lines WHERE order_id = ?1
       UNION ALL SELECT 'service_order_approvals', id FROM service_order_approvals WHERE order_id = ?1
     ) LIMIT 1`,
    [id, customer_id],
  ) !== null;
