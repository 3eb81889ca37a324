import * as v from 'valibot';
import { openObject, orNull, orUndefined } from '../../core/json.ts';
import { sumOf } from '../../core/sum-of.ts';
import { compareText } from '../../core/texts.ts';

const amount = v.fallback(v.number(), 0);

const lineShape = openObject({
  id: v.string(),
  unitPrice: amount,
  qtyMilli: amount,
  discount: amount,
  total: amount,
  paid: orUndefined(v.literal(true)),
});

const sums = {
  subtotal: amount,
  discount: amount,
  serviceCharge: amount,
  tax: amount,
  rounding: amount,
  total: amount,
  discounts: v.fallback(v.array(v.object({ label: v.string(), amount: v.number() })), []),
};
const round = { ...sums, lines: v.array(lineShape) };
const roundShape = openObject(round);

/** The bill of a table whose guests pay in several rounds, as their own phones read it. */
export const tableBillShape = v.object({
  receipts: v.optional(
    v.array(openObject({ ...round, saleId: v.string(), number: v.string(), couponCode: orNull(v.string()) })),
    [],
  ),
  /** What nobody has paid yet. */
  open: orNull(roundShape),
  voidedReceipts: v.fallback(
    v.array(v.object({ saleId: v.string(), number: v.string(), total: v.number(), voidedAt: v.string() })),
    [],
  ),
});

export type StoredBill = v.InferOutput<typeof tableBillShape>;
export type BillRound = v.InferOutput<typeof roundShape>;
type BillLine = v.InferOutput<typeof lineShape>;
type BillSums = Omit<BillRound, 'lines'>;

/** What the guests' phones read besides. */
interface TableBill extends StoredBill, BillSums {
  /** When it was last written. */
  at: string;
  paid: boolean;
  couponCode: string | null;
  lines: BillLine[];
}

/** Sums up all rounds of a table. */
export function tableBill(stored: StoredBill, at: string): TableBill {
  const { receipts, open } = stored;
  const rounds = open ? [...receipts, open] : receipts;
  const codes = new Set(receipts.map(({ couponCode }) => couponCode).filter((code) => code));
  return {
    at,
    ...sumRounds(rounds),
    paid: open === null && receipts.length > 0,
    couponCode: [...codes].join(', ') || null,
    lines: mergeLines(rounds.flatMap(({ lines }) => lines)),
    ...stored,
  };
}

/** The bill when the payment of one of its rounds was voided; null when it holds no such payment. */
export function withoutVoidedReceipt(stored: StoredBill, saleId: string, at: string): StoredBill | null {
  const voided = stored.receipts.find((receipt) => receipt.saleId === saleId);
  if (!voided) return null;
  const { number, total } = voided;
  return {
    ...stored,
    receipts: stored.receipts.filter((receipt) => receipt.saleId !== saleId),
    voidedReceipts: [
      ...stored.voidedReceipts.filter((receipt) => receipt.saleId !== saleId),
      { saleId, number, total, voidedAt: at },
    ],
  };
}

function sumRounds(rounds: readonly BillRound[]): BillSums {
  const totalOf = (part: Exclude<keyof BillSums, 'discounts'>) => sumOf(rounds.map((round) => round[part]));
  return {
    subtotal: totalOf('subtotal'),
    discount: totalOf('discount'),
    serviceCharge: totalOf('serviceCharge'),
    tax: totalOf('tax'),
    rounding: totalOf('rounding'),
    total: totalOf('total'),
    discounts: sumDiscounts(rounds.flatMap(({ discounts }) => discounts)),
  };
}

/** By their labels, the largest first. */
export function sumDiscounts(discounts: BillSums['discounts']): BillSums['discounts'] {
  const sums = new Map<string, number>();
  for (const { label, amount } of discounts) sums.set(label, (sums.get(label) ?? 0) + amount);
  return [...sums]
    .map(([label, amount]) => ({ label, amount }))
    .filter(({ amount }) => amount > 0)
    .sort((a, b) => b.amount - a.amount || compareLabels(a.label, b.label));
}

const compareLabels = (a: string, b: string): number =>
  compareText(a.toLowerCase(), b.toLowerCase()) || compareText(a, b);

/** One line for each thing that was ordered, however many rounds paid for it. */
export function mergeLines(lines: readonly BillLine[]): BillLine[] {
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
