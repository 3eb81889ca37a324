import type { AppDatabase } from '../core/database/database.ts';
import { updateWhere } from '../core/database/rows.ts';
import type { Row } from '../core/schema/contract.ts';
import type { OrderLine } from './order-records.ts';

/** What a customer said about a line of the estimate. Whoever changes their mind decides once more. */
export type LineApproval = Row<'service_order_approvals'>;

/** What the customer has said and still stands, the oldest first. */
export const standingAnswers = (database: AppDatabase, orderId: string): LineApproval[] =>
  allAnswers(database, [orderId]).filter(({ deleted_at }) => deleted_at === null);

/** Also what was withdrawn, as it was about another price than the line has now: who was once asked is asked about all. */
export const allAnswers = (database: AppDatabase, orderIds: readonly string[]): LineApproval[] =>
  database.selectAll(
    'SELECT * FROM service_order_approvals WHERE order_id IN (SELECT value FROM json_each(?)) ORDER BY at, id',
    [JSON.stringify(orderIds)],
  );

/** Asks the customer once more: what they agreed to was something else. */
export const withdrawApprovals = (database: AppDatabase, lineId: string, at: string): void =>
  updateWhere(database, 'service_order_approvals', { deleted_at: at }, 'line_id = ? AND deleted_at IS NULL', [lineId]);

/** The decision that counts, by line. Of two at the same time every device takes the same one. */
export function latestApprovalsByLine(approvals: readonly LineApproval[]): Map<string, LineApproval> {
  const latest = new Map<string, LineApproval>();
  for (const approval of approvals) {
    if (approval.deleted_at !== null) continue;
    const known = latest.get(approval.line_id);
    const isNewer = !known || approval.at > known.at || (approval.at === known.at && approval.id > known.id);
    if (isNewer) latest.set(approval.line_id, approval);
  }
  return latest;
}

/** To what the customer has agreed last, by line, also where that has another price now. Takes answers in their order. */
export const agreedLines = (answers: readonly LineApproval[]): Map<string, LineApproval> =>
  new Map(answers.filter(({ decision }) => decision === 'APPROVED').map((answer) => [answer.line_id, answer]));

/** The customer had agreed to the line before it got another price, or became more. */
export const isAskedAgain = (answers: readonly LineApproval[], { id }: Pick<OrderLine, 'id'>): boolean =>
  answers.some((answer) => answer.line_id === id && answer.decision === 'APPROVED' && answer.deleted_at !== null);

/**
 * The same rule for queries on the lines "l" of orders "o": the customer wants no such work. Few lines were ever declined,
 * and an index tells which.
 */
export const isDeclinedSql = `(EXISTS (SELECT 1 FROM service_order_approvals
    WHERE order_id = o.id AND line_id = l.id AND decision = 'DECLINED')
  AND (SELECT a.decision FROM service_order_approvals a
    WHERE a.order_id = o.id AND a.line_id = l.id AND a.deleted_at IS NULL ORDER BY a.at DESC, a.id DESC LIMIT 1) IS 'DECLINED')`;

/** How a customer answered, by the channel that is stored. Answers on the order's page come from the server. */
export const answerChannelTexts: Readonly<Record<string, string>> = {
  IN_STORE: 'di tempat',
  PHONE: 'telepon',
  LINK: 'lewat tautan',
};

/** What a customer has said at once, in a line. Nobody has said what `yesToDone` brings along. */
export function answerSummary(noted: readonly Pick<LineApproval, 'decision' | 'channel'>[]): string {
  const answers = noted.filter(({ channel }) => channel !== 'DONE');
  const approved = answers.filter(({ decision }) => decision === 'APPROVED').length;
  const channel = answerChannelTexts[answers.at(-1)?.channel ?? ''];
  return `Keputusan pelanggan (${channel}): ${approved} setuju, ${answers.length - approved} tolak`;
}

type PricedLine = Pick<OrderLine, 'unit_price' | 'needs_price'>;

/** Customers decide about what costs them something, once they can be told how much. */
export const isApprovableLine = (kind: string, { unit_price, needs_price }: PricedLine): boolean =>
  kind === 'WORKSHOP' && unit_price > 0 && needs_price !== 1;

/** Of all other orders no customer is asked anything. For queries on the lines "l" of orders "o": `linesToAsk` decides. */
export const mayBeAskedSql = `(o.kind = 'WORKSHOP' AND l.unit_price > 0 AND l.needs_price IS NOT 1 AND NOT EXISTS (
  SELECT 1 FROM service_order_approvals WHERE order_id = o.id AND line_id = l.id AND deleted_at IS NULL))`;
