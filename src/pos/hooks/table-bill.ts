import { compareText } from '../../core/texts.ts';

/** The bill of a table whose guests pay in several rounds, as their own phones read it. */
export interface TableBill extends BillSums {
  /** When it was last written. */
  at: string;
  paid: boolean;
  couponCode: string | null;
  lines: BillLine[];
  receipts: BillReceipt[];
  /** What nobody has paid yet. */
  open: BillRound | null;
  voidedReceipts?: VoidedReceipt[];
}

interface BillSums {
  subtotal: number;
  discount: number;
  serviceCharge: number;
  tax: number;
  rounding: number;
  total: number;
  discounts: { label: string; amount: number }[];
}

interface BillRound extends BillSums {
  lines: BillLine[];
}

interface BillReceipt extends BillRound {
  saleId: string;
  number: string;
  couponCode: string | null;
}

interface BillLine {
  id: string;
  unitPrice: number;
  qtyMilli: number;
  discount: number;
  total: number;
  paid?: true;
}

interface VoidedReceipt {
  saleId: string;
  number: string;
  total: number;
  voidedAt: string;
}

/** The bill when the payment of one of its rounds was voided; null when it holds no such payment. */
export function withoutVoidedReceipt(bill: TableBill, saleId: string, at: string): TableBill | null {
  const voided = bill.receipts?.find((receipt) => receipt.saleId === saleId);
  if (!voided) return null;
  const receipts = bill.receipts.filter((receipt) => receipt.saleId !== saleId);
  const open = bill.open ?? null;
  const rounds = open ? [...receipts, open] : receipts;
  const codes = new Set(receipts.map(({ couponCode }) => couponCode).filter((code) => code));
  const { number, total } = voided;
  const earlierVoided = (bill.voidedReceipts ?? []).filter((receipt) => receipt.saleId !== saleId);
  return {
    at,
    ...sumRounds(rounds),
    paid: open === null && receipts.length > 0,
    couponCode: [...codes].join(', ') || null,
    lines: mergeLines(rounds.flatMap(({ lines }) => lines)),
    receipts,
    open,
    voidedReceipts: [...earlierVoided, { saleId, number, total, voidedAt: at }],
  };
}

function sumRounds(rounds: readonly BillRound[]): BillSums {
  const sumOf = (part: Exclude<keyof BillSums, 'discounts'>) =>
    rounds.reduce((sum, round) => sum + (round[part] ?? 0), 0);
  const discounts = new Map<string, number>();
  for (const { label, amount } of rounds.flatMap((round) => round.discounts ?? [])) {
    discounts.set(label, (discounts.get(label) ?? 0) + amount);
  }
  return {
    subtotal: sumOf('subtotal'),
    discount: sumOf('discount'),
    serviceCharge: sumOf('serviceCharge'),
    tax: sumOf('tax'),
    rounding: sumOf('rounding'),
    total: sumOf('total'),
    discounts: [...discounts]
      .map(([label, amount]) => ({ label, amount }))
      .sort((a, b) => b.amount - a.amount || compareLabels(a.label, b.label)),
  };
}

const compareLabels = (a: string, b: string): number =>
  compareText(a.toLowerCase(), b.toLowerCase()) || compareText(a, b);

/** One line for each thing that was ordered, however many rounds paid for it. */
function mergeLines(lines: readonly BillLine[]): BillLine[] {
  const merged = new Map<string, BillLine>();
  for (const line of lines) {
    const earlier = merged.get(line.id);
    merged.set(line.id, earlier ? joinLines(earlier, line) : line);
  }
  return [...merged.values()];
}

const joinLines = (earlier: BillLine, line: BillLine): BillLine => ({
  id: earlier.id,
  unitPrice: earlier.unitPrice,
  qtyMilli: earlier.qtyMilli + line.qtyMilli,
  discount: earlier.discount + line.discount,
  total: earlier.total + line.total,
  ...(earlier.paid && line.paid && { paid: true }),
});
