import { formatQtyMilli, formatRupiah } from '../core/formats.ts';
import { formatNumericDate } from '../printing/receipt-lines.ts';
import type { ApprovalSummary } from '../service_orders/bill/billable-lines.ts';
import { lineTotal } from '../service_orders/bill/line-totals.ts';
import type { FormerPrice } from '../service_orders/former-prices.ts';
import { answerChannelTexts, type LineApproval } from '../service_orders/line-approvals.ts';
import type { OrderLine } from '../service_orders/order-records.ts';
import { serviceDueText } from '../service_orders/service-due-text.ts';
import { mechanicOfLine } from '../service_orders/take-on-work.ts';

/** What a panel knows of the whole order when it shows its lines. */
export interface OrderLineFacts {
  /** Mechanics see no prices. */
  mayTakeMoney: boolean;
  summary: ApprovalSummary;
  /** The decision that counts, by line. */
  latest: ReadonlyMap<string, LineApproval>;
  /** As `agreedBeforeRefusal` gives it. */
  agreedBefore: ReadonlyMap<string, FormerPrice>;
  /** The lines that wait for a decision. */
  awaiting: ReadonlySet<string>;
  staffNames: ReadonlyMap<string, string>;
  /** Of the order. */
  mechanicId: string | null;
}

interface Remark {
  text: string;
  tone: 'error' | 'warning' | 'success' | 'info';
}

/** A line at a glance: what it is, who does it, where the customer's decision and the part stand. */
export interface OrderLineRow {
  line: OrderLine;
  /** Names the row on the screen, also among several of one description. */
  key: string;
  /** The description is struck through. */
  isDeclined: boolean;
  /** "2 × Rp50.000 · Mekanik: Budi" */
  work: string;
  decision: Remark | null;
  /** What the customer had agreed to pay before they refused a higher price. */
  formerTotal: number | null;
  part: Remark | null;
  warranty: string | null;
  amount: string | null;
}

export function orderLineRows(lines: readonly OrderLine[], facts: OrderLineFacts): OrderLineRow[] {
  const seen = new Map<string, number>();
  return lines.map((line) => {
    const count = (seen.get(line.description) ?? 0) + 1;
    seen.set(line.description, count);
    return { key: `wo-line-${line.description}${count > 1 ? `#${count}` : ''}`, ...orderLineRow(line, facts) };
  });
}

function orderLineRow(line: OrderLine, facts: OrderLineFacts): Omit<OrderLineRow, 'key'> {
  const isDeclined = facts.summary.declined.includes(line.id);
  const warranty = serviceDueText(line.warranty_until_date, line.warranty_until_km);
  const before = facts.mayTakeMoney && facts.agreedBefore.get(line.id);
  const hasAmount = facts.mayTakeMoney && !facts.summary.unpriced.includes(line.id);
  return {
    line: facts.mayTakeMoney ? line : { ...line, unit_price: 0 },
    isDeclined,
    work: [quantityText(line, hasAmount), mechanicText(line, facts)].filter(Boolean).join(' · '),
    decision: decisionRemark(line, facts),
    formerTotal: before ? lineTotal(before) : null,
    part: line.special_order === 1 ? partRemark(line) : null,
    warranty: warranty === '' ? null : `Garansi s.d. ${warranty}`,
    amount: hasAmount ? (isDeclined ? '-' : formatRupiah(lineTotal(line))) : null,
  };
}

function quantityText({ qty_milli, unit_price }: OrderLine, withPrice: boolean): string {
  const quantity = `${formatQtyMilli(qty_milli)} ×`;
  if (withPrice) return `${quantity} ${formatRupiah(unit_price)}`;
  return qty_milli === 1000 ? '' : quantity;
}

const mechanicText = (line: OrderLine, { staffNames, mechanicId }: OrderLineFacts): string =>
  `Mekanik: ${staffNames.get(mechanicOfLine(line, mechanicId) ?? '') ?? 'belum ditentukan'}`;

function decisionRemark({ id }: OrderLine, { summary, awaiting, latest }: OrderLineFacts): Remark | null {
  if (summary.unpriced.includes(id)) return { text: 'Perlu harga', tone: 'error' };
  if (awaiting.has(id)) return { text: 'Menunggu keputusan', tone: 'warning' };
  const decided = latest.get(id);
  if (!decided) return null;
  if (decided.channel === 'DONE') return { text: 'Sudah dikerjakan', tone: 'success' };
  const channel = answerChannelTexts[decided.channel] ?? '';
  return decided.decision === 'DECLINED'
    ? { text: `Ditolak · ${channel}`, tone: 'error' }
    : { text: `Disetujui · ${channel}`, tone: 'success' };
}

function partRemark({ part_arrived_at, part_eta, supplier_id }: OrderLine): Remark {
  if (part_arrived_at !== null) return { text: 'Part sudah datang', tone: 'success' };
  const when = part_eta && `perkiraan ${formatNumericDate(part_eta)}`;
  if (!supplier_id) return { text: ['Supplier belum dipilih', when].filter(Boolean).join(' · '), tone: 'warning' };
  return { text: when ? `Dipesan · ${when}` : 'Part dipesan ke supplier', tone: 'info' };
}
