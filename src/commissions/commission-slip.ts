import { businessInfoFor } from '../core/business-info.ts';
import { localDateOf } from '../core/dates.ts';
import { fail, notFoundError } from '../core/errors.ts';
import { formatRupiah } from '../core/formats.ts';
import type { RequestContext } from '../core/request-context.ts';
import { sumOf } from '../core/sum-of.ts';
import { type ReadyDocument, readyDocument } from '../printing/ready-document.ts';
import {
  formatNumericDate,
  formatNumericDateTime,
  type ReceiptLayout,
  type ReceiptLine,
  receiptHeading,
  receiptLayout,
  receiptLine,
} from '../printing/receipt-lines.ts';
import { type CommissionLine, commissionSaleItems, earnedWith } from './commission-lines.ts';
import { type TipLine, tipsOfPayout } from './other-trades/tips.ts';
import { type CommissionPayout, paidWork, workSoldBefore } from './payout-records.ts';

type SlipPayout = CommissionPayout & { staffName: string; accountName: string; payerName: string };

/** What somebody signs for a commission. Its lines are as they count now, with all returns since; the money is what was paid. */
export function loadCommissionSlip(context: RequestContext, payoutId: string): ReadyDocument {
  const { database } = context;
  const payout =
    database.selectOne<SlipPayout>(
      `SELECT p.*, coalesce(staff.name, '-') AS staffName, coalesce(a.name, '-') AS accountName,
         coalesce(payer.name, '-') AS payerName
       FROM commission_payouts p LEFT JOIN users staff ON staff.id = p.staff_user_id
         LEFT JOIN cash_accounts a ON a.id = p.account_id LEFT JOIN users payer ON payer.id = p.user_id
       WHERE p.id = ?`,
      [payoutId],
    ) ?? fail(notFoundError('Pembayaran komisi'));
  const { number, staffName, payerName, amount } = payout;
  const business = businessInfoFor(database, null);
  const { period_from, period_to, staff_user_id } = payout;
  const isPaid = paidWork(payout, workSoldBefore(database, period_from, period_to));
  const lines = commissionSaleItems(context, period_from, period_to, staff_user_id).filter(isPaid);
  const tips = tipsOfPayout(context, payoutId);
  return readyDocument(context, `Slip komisi ${number}`, (columns) => {
    const layout = receiptLayout(columns);
    const { centered, dashes, pair, signatures } = layout;
    return [
      ...centered(business.name, true, true),
      ...centered(business.address),
      dashes,
      ...centered('SLIP KOMISI', true),
      receiptLine(number, { align: 'center', bold: true }),
      dashes,
      ...aboutPayout(layout, payout),
      dashes,
      ...lines.flatMap((line) => aboutLine(layout, line)),
      ...(lines.length > 0 ? [dashes] : []),
      ...pair('Komisi dihitung', formatRupiah(earnedWith(lines))),
      ...aboutMoney(layout, amount, tips),
      ...(payout.voided_at === null ? [] : aboutVoid(layout, payout)),
      dashes,
      ...signatures({ title: 'Diterima,', name: staffName }, { title: 'Dibayar,', name: payerName }),
    ];
  });
}

function aboutPayout({ pair }: ReceiptLayout, payout: SlipPayout): ReceiptLine[] {
  const [from, to] = [payout.period_from, payout.period_to].map((bound) => formatNumericDate(localDateOf(bound)));
  return [
    ...pair('Mekanik', payout.staffName, { bold: true }),
    ...pair('Periode', `${from} - ${to}`),
    ...pair('Dibayar', formatNumericDateTime(payout.paid_at)),
    ...pair('Dari', payout.accountName),
  ];
}

const aboutLine = (
  { pair, paragraph }: ReceiptLayout,
  { saleNumber, itemName, base, ruleText, commission }: CommissionLine,
): ReceiptLine[] => [
  ...paragraph(`${saleNumber} ${itemName}`),
  ...pair(`  ${[formatRupiah(base), ruleText].filter(Boolean).join(' x ')}`, formatRupiah(commission)),
];

function aboutMoney({ pair, dashes }: ReceiptLayout, amount: number, tips: readonly TipLine[]): ReceiptLine[] {
  if (tips.length === 0) return [...pair('DIBAYAR', formatRupiah(amount), { bold: true })];
  const tipTotal = sumOf(tips.map(({ amount }) => amount));
  return [
    ...pair('Komisi dibayar', formatRupiah(amount)),
    dashes,
    receiptHeading('Tip'),
    ...tips.flatMap((tip) => [
      receiptLine(tip.saleNumber),
      ...pair(tip.method === 'RETURN' ? '  Tip, transaksi batal' : '  Tip', formatRupiah(tip.amount)),
    ]),
    ...pair('Tip diserahkan', formatRupiah(tipTotal)),
    dashes,
    ...pair('DITERIMA', formatRupiah(amount + tipTotal), { bold: true }),
  ];
}

const aboutVoid = ({ centered, dashes }: ReceiptLayout, { void_reason }: CommissionPayout): ReceiptLine[] => [
  dashes,
  ...centered('*** DIBATALKAN ***', true),
  ...centered(`Alasan: ${void_reason ?? '-'}`),
];
