import type { AppDatabase } from '../core/database/database.ts';
import { isInEstimate } from '../core/order-statuses.ts';
import { type LineApproval, latestApprovalsByLine } from '../service_orders/line-approvals.ts';
import { isAgreed } from '../service_orders/lines-to-ask.ts';
import type { OrderLine } from '../service_orders/order-records.ts';

interface AnsweredOrder {
  kind: string;
  status: string;
  /** When it last moved on, if that is known. */
  movedAt: string | undefined;
}

/**
 * What the customer has said since the order last moved on, and what there is to do now: "Pelanggan sudah menjawab: 2
 * setuju, 1 tolak. Kerjakan yang disetujui saja." Whoever moves the order on has heard it.
 */
export function answerText(
  order: AnsweredOrder,
  lines: readonly OrderLine[],
  allAnswers: readonly LineApproval[],
): string | null {
  const { status, movedAt = '' } = order;
  const isEstimate = isInEstimate(status);
  if (!isEstimate && status !== 'IN_PROGRESS' && status !== 'WAITING_PARTS') return null;
  const latest = latestApprovalsByLine(allAnswers);
  // The server's clock needn't agree with that of the phone that sent the estimate.
  const isNews = ({ at, channel }: LineApproval) => channel !== 'DONE' && (isEstimate || at > movedAt);
  const answers = [...latest.values()].filter(isNews);
  if (answers.length === 0) return null;
  const approved = answers.filter(({ decision }) => decision === 'APPROVED').length;
  const declined = answers.length - approved;
  const counts = [approved > 0 && `${approved} setuju`, declined > 0 && `${declined} tolak`].filter(Boolean).join(', ');
  const said = `Pelanggan sudah menjawab: ${counts}`;
  if (isAgreed(order, lines, allAnswers))
    return `${said}. ${declined > 0 ? 'Kerjakan yang disetujui saja' : 'Boleh dikerjakan'}.`;
  const isRefused = lines.every(({ id }) => latest.get(id)?.decision === 'DECLINED');
  return isRefused ? `${said}. Hubungi pelanggan atau batalkan order.` : said;
}

/** When each order last moved on, by its id. */
export function lastMoves(database: AppDatabase, orderIds: readonly string[]): Map<string, string> {
  const moves = database.selectAll<{ id: string; at: string }>(
    `SELECT order_id AS id, max(at) AS at FROM service_order_events
     WHERE order_id IN (SELECT value FROM json_each(?)) AND status IS NOT NULL GROUP BY order_id`,
    [JSON.stringify(orderIds)],
  );
  return new Map(moves.map(({ id, at }) => [id, at]));
}
