import type { AppDatabase } from '../../core/database/database.ts';
import { groupBy } from '../../core/group-by.ts';
import { currentLocationIdOrNull } from '../../core/location.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { readMetaList, writeMeta } from '../../core/settings.ts';
import { daysAgo } from '../../core/time.ts';
import { allAnswers } from '../../service_orders/line-approvals.ts';
import { linesToAsk } from '../../service_orders/lines-to-ask.ts';
import { getServiceOrderRow, serviceOrderLines } from '../../service_orders/order-records.ts';

/** What a customer has just answered on the page of an order. */
export interface ApprovalNotice {
  orderId: string;
  orderNumber: string;
  customerName: string | null;
  approved: number;
  declined: number;
  /** Lines about which the customer has said nothing yet. */
  waiting: number;
}

interface LinkAnswer {
  id: string;
  orderId: string;
  locationId: string | null;
  decision: string;
  customerName: string | null;
  at: string;
}

const metaKey = 'announced_link_approvals';
const daysAnnounced = 7;

/** Older ones nobody waits for any more. */
const recentAnswers = (database: AppDatabase): LinkAnswer[] =>
  database.selectAll(
    `SELECT a.id, a.order_id AS orderId, o.location_id AS locationId, a.decision, a.customer_name AS customerName, a.at
     FROM service_order_approvals a JOIN service_orders o ON o.id = a.order_id
     WHERE a.channel = 'LINK' AND a.deleted_at IS NULL AND a.at >= ? ORDER BY a.at, a.id`,
    [daysAgo(daysAnnounced)],
  );

/** The newest answer of which this device hasn't told anybody, by its id. Screens watch it. */
export function newestLinkAnswer({ database }: RequestContext): string | null {
  const announced = new Set(readMetaList(database, metaKey));
  return (
    recentAnswers(database)
      .filter(({ id }) => !announced.has(id))
      .at(-1)?.id ?? null
  );
}

/** Gives each answer to this outlet once, the oldest first. */
export function newLinkApprovalNotices({ database }: RequestContext): ApprovalNotice[] {
  const recent = recentAnswers(database);
  const announced = new Set(readMetaList(database, metaKey));
  const here = currentLocationIdOrNull(database);
  const news = recent.filter(
    ({ id, locationId }) => !announced.has(id) && (here === null || locationId === null || locationId === here),
  );
  writeMeta(database, metaKey, recent.map(({ id }) => id).join(','));
  return [...groupBy(news, ({ orderId, at }) => `${orderId} ${at}`).values()].map((answers) =>
    noticeOf(database, answers),
  );
}

/** What a customer sends in one go has one time. */
function noticeOf(database: AppDatabase, answers: readonly LinkAnswer[]): ApprovalNotice {
  const [{ orderId, customerName }] = answers as [LinkAnswer];
  const order = getServiceOrderRow(database, orderId);
  const count = (wanted: string) => answers.filter(({ decision }) => decision === wanted).length;
  return {
    orderId,
    orderNumber: order.number,
    customerName,
    approved: count('APPROVED'),
    declined: count('DECLINED'),
    waiting: linesToAsk(order, serviceOrderLines(database, orderId), allAnswers(database, [orderId])).length,
  };
}

/** "Siti menyetujui 2 dari 3 item (WO-12)" */
export function approvalNoticeText(notice: ApprovalNotice): string {
  const { customerName, approved, declined, waiting, orderNumber } = notice;
  const open = waiting > 0 ? ` · ${waiting} item masih menunggu` : '';
  return `${customerName || 'Pelanggan'} menyetujui ${approved} dari ${approved + declined} item (${orderNumber})${open}`;
}
