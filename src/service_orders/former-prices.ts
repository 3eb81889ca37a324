import { formatRupiah } from '../core/formats.ts';
import { lineTotal } from './bill/line-totals.ts';
import { agreedLines, type LineApproval, latestApprovalsByLine } from './line-approvals.ts';
import type { OrderLine, ServiceOrder } from './order-records.ts';

type Customer = Pick<ServiceOrder, 'customer_id'>;

/** Without those of a customer whose order it turned out not to be. */
const ownAnswers = ({ customer_id }: Customer, answers: readonly LineApproval[]): LineApproval[] =>
  answers.filter((answer) => (answer.customer_id ?? customer_id) === customer_id);

/** What the customer said last, by line, also about another price than it has now. Takes answers in their order. */
export const formerAnswers = (order: Customer, answers: readonly LineApproval[]): Map<string, LineApproval> =>
  new Map(ownAnswers(order, answers).map((answer) => [answer.line_id, answer]));

/** What is new since the customer last answered. Answers of earlier versions don't say to which price. */
export function priceChangeText(line: OrderLine, { unit_price }: LineApproval): string {
  if (!unit_price) return 'harga baru';
  if (unit_price === line.unit_price) return 'jumlah diubah';
  return `semula ${formatRupiah(lineTotal({ ...line, unit_price }))}`;
}

export type FormerPrice = Pick<OrderLine, 'unit_price' | 'qty_milli'>;

/**
 * To what the customer had agreed before they refused a higher price, by line: only the shop knows whether it was done by
 * then. Half of a line that two mechanics share was never agreed to as a whole.
 */
export function agreedBeforeRefusal(
  order: Customer,
  lines: readonly OrderLine[],
  answers: readonly LineApproval[],
): Map<string, FormerPrice> {
  const latest = latestApprovalsByLine(answers);
  const agreed = agreedLines(ownAnswers(order, answers));
  const former = new Map<string, FormerPrice>();
  for (const line of lines) {
    const refused = latest.get(line.id);
    const { unit_price, qty_milli } = agreed.get(line.id) ?? {};
    // Answers of earlier versions don't say to which price.
    if (refused?.decision !== 'DECLINED' || !refused.unit_price || !unit_price || !qty_milli) continue;
    const price = { unit_price, qty_milli: Math.min(qty_milli, line.qty_milli) };
    if (lineTotal(price) < lineTotal({ ...line, unit_price: refused.unit_price })) former.set(line.id, price);
  }
  return former;
}

export const agreedBeforeText = (total: number): string => `Sebelumnya setuju ${formatRupiah(total)}`;
