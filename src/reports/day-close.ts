import { paymentMethodLabel } from '../cash/payment-methods.ts';
import { locationScopeFor } from '../core/access.ts';
import { type DayKey, formatDayMonthTime, longDateText } from '../core/dates.ts';
import { formatQtyMilli, groupThousands } from '../core/formats.ts';
import type { Steps } from '../core/long-work.ts';
import type { RequestContext } from '../core/request-context.ts';
import { requireBusinessProfile } from '../core/settings.ts';
import { nowIso } from '../core/time.ts';
import { type ReadyDocument, readyDocument } from '../printing/ready-document.ts';
import {
  type ReceiptLayout,
  type ReceiptLine,
  receiptHeading,
  receiptLayout,
  receiptLine,
} from '../printing/receipt-lines.ts';
import { seesSeveralOutlets } from '../staff/outlet-access.ts';
import { cashDiffText } from './cash-difference.ts';
import { type DailyFigures, dailyReportFigures, timesOfDay } from './daily-figures.ts';
import { type PaidInAdvance, paidInAdvance, paidInAdvanceLabel, paidInAdvanceTitle } from './paid-in-advance.ts';
import { isCashierShift, type ShiftReportRow, shiftReport } from './shift-report.ts';

/** All that an owner looks at before going home. */
export interface DayClose {
  figures: DailyFigures;
  paidInAdvance: PaidInAdvance[];
  shifts: ShiftReportRow[];
  isOfAllOutlets: boolean;
}

export function* loadDayClose(context: RequestContext, day: DayKey): Steps<DayClose> {
  const { database, session } = context;
  const times = timesOfDay(day);
  return {
    figures: dailyReportFigures(context, day),
    paidInAdvance: paidInAdvance(context, times),
    shifts: yield* shiftReport(context, times, locationScopeFor(database, session.userId, null)),
    isOfAllOutlets: seesSeveralOutlets(context),
  };
}

/** A cashier has gone home without closing the shift, or is still at it. */
export const isStillOpen = (shift: ShiftReportRow): boolean => shift.closedAt === null && isCashierShift(shift);

/** Several people take money into a daily drawer, so nobody's name stands beside what is missing there. */
export const shiftNames = (shift: ShiftReportRow): string[] =>
  isCashierShift(shift) ? [shift.number, shift.userName] : [shift.number];

/** The same for the receipt printer, or to be sent to somebody. */
export function* printDayClose(context: RequestContext, day: DayKey): Steps<ReadyDocument> {
  const { name } = requireBusinessProfile(context);
  const dayClose = yield* loadDayClose(context, day);
  const date = longDateText(day);
  return readyDocument(
    context,
    `Tutup hari ${date}`,
    (columns) => {
      const layout = receiptLayout(columns);
      const { centered, dashes } = layout;
      return [
        ...centered(name, true),
        ...centered('TUTUP HARI', true, true),
        ...centered(date),
        dashes,
        ...aboutSales(layout, dayClose.figures),
        dashes,
        ...aboutPayments(layout, dayClose),
        dashes,
        ...aboutCash(layout, dayClose.figures),
        ...aboutShifts(layout, dayClose),
        ...aboutTopItems(layout, dayClose.figures),
        dashes,
        ...centered(`Dicetak ${formatDayMonthTime(nowIso())}`),
      ];
    },
    { name: 'Laporan tutup hari' },
  );
}

function aboutSales({ pair, money }: ReceiptLayout, figures: DailyFigures): ReceiptLine[] {
  const { unpaid, refundCount, voidCount } = figures;
  const lines = [
    ...pair('Transaksi', `${figures.transactions}`),
    ...turnover(figures).flatMap(({ label, amount, isNet }) => money(label, amount, { bold: isNet })),
    ...money('Total tertagih', figures.totalBilled),
  ];
  if (unpaid !== 0) lines.push(...money('Belum dibayar (piutang)', unpaid));
  if (refundCount !== 0) lines.push(...money(`Retur (${refundCount})`, -figures.refunds));
  if (voidCount !== 0) lines.push(...money(`Dibatalkan (${voidCount})`, figures.voidTotal));
  return lines;
}

/** What was sold, where some of it came back that day, and what is left: the turnover that all screens show. */
export const turnover = ({ netSales, netAfterRefunds }: DailyFigures) => [
  ...(netSales === netAfterRefunds ? [] : [{ label: 'Penjualan', amount: netSales, isNet: false }]),
  { label: 'Omzet (penjualan neto)', amount: netAfterRefunds, isNet: true },
];

function aboutPayments({ money, paragraph }: ReceiptLayout, dayClose: DayClose): ReceiptLine[] {
  const { figures } = dayClose;
  const { toCheck, refundsByMethod } = figures;
  const received = moneyReceived(figures);
  const lines = [receiptHeading('Pembayaran')];
  if (received.length === 0) lines.push(receiptLine('  belum ada'));
  for (const { label, count, amount } of received) lines.push(...money(`  ${label} (${count})`, amount));
  if (toCheck !== 0) lines.push(...money('  Perlu dicek', toCheck));
  if (dayClose.paidInAdvance.length > 0) lines.push(...paragraph(`  ${paidInAdvanceTitle}:`));
  for (const paid of dayClose.paidInAdvance) lines.push(...money(`    ${paidInAdvanceLabel(paid)}`, paid.amount));
  for (const { method, count, amount } of refundsByMethod) {
    lines.push(...money(`  Retur ${paymentMethodLabel(method)} (${count})`, -amount));
  }
  return lines;
}

/** What customers paid: for the sales of the day, for debts, and in advance. */
export const moneyReceived = (figures: DailyFigures): { label: string; amount: number; count: number }[] =>
  [
    ...figures.byMethod.map(({ method, amount, count }) => ({ label: paymentMethodLabel(method), amount, count })),
    { label: 'Pelunasan piutang', amount: figures.debtPayments, count: figures.debtPaymentCount },
    { label: 'Top up & DP', amount: figures.prepayments, count: figures.prepaymentCount },
  ].filter(({ count }) => count > 0);

/** All that came to the drawers that day or left them: by their sum the cash in them has changed. */
export function cashMoved(figures: DailyFigures): { label: string; amount: number }[] {
  const { cashSales, debtCash, cashIn, paidToSuppliers, cashOut, cashRefunds } = figures;
  const besides = [
    { label: 'Pelunasan piutang tunai', amount: debtCash },
    { label: 'Kas masuk', amount: cashIn },
    { label: 'Bayar supplier tunai', amount: -paidToSuppliers },
    { label: paidToSuppliers === 0 ? 'Kas keluar' : 'Kas keluar lain', amount: paidToSuppliers - cashOut },
    { label: 'Retur tunai', amount: -cashRefunds },
  ];
  return [{ label: 'Penjualan tunai', amount: cashSales }, ...besides.filter(({ amount }) => amount !== 0)];
}

function aboutCash({ pair, paragraph, money }: ReceiptLayout, figures: DailyFigures): ReceiptLine[] {
  const { openShifts } = figures;
  const lines = [
    receiptHeading('Kas'),
    ...cashMoved(figures).flatMap(({ label, amount }) => money(`  ${label}`, amount)),
    ...money(`  Pengeluaran (${figures.expensesCount})`, figures.expensesTotal),
    ...pair('  Selisih kas', dayCashDiffText(figures, groupThousands)),
  ];
  const warning = openShifts === 0 ? [] : paragraph(`PERHATIAN: ${openShifts} shift belum ditutup`);
  return [...lines, ...warning.map(({ text }) => receiptHeading(text))];
}

/** Where nobody has shifts, nothing is called so. */
export const drawersLabel = ({ hasShifts }: DailyFigures): string => (hasShifts ? 'Shift' : 'Penjualan per laci');
export const cashDiffLabel = ({ hasShifts }: DailyFigures): string =>
  hasShifts ? 'Selisih kas saat tutup shift' : 'Selisih hitung laci';

/** Where no cash has moved, nobody needs to count. */
export const dayCashDiffText = (figures: DailyFigures, amountText: (amount: number) => string): string =>
  cashDiffText(
    { ...figures, isCounted: figures.isCounted || cashMoved(figures).every(({ amount }) => amount === 0) },
    amountText,
  );

function aboutShifts({ dashes, pair, money, paragraph }: ReceiptLayout, { shifts, figures }: DayClose): ReceiptLine[] {
  if (shifts.length === 0) return [];
  return [
    dashes,
    receiptHeading(drawersLabel(figures)),
    ...shifts.flatMap((shift) => {
      const label = `  ${shiftNames(shift).join(' ')}`;
      return [
        ...(isStillOpen(shift) ? pair(label, 'masih buka') : money(label, shift.salesTotal)),
        ...(shift.note?.split('\n') ?? []).flatMap((line) => paragraph(`    ${line}`)),
      ];
    }),
  ];
}

function aboutTopItems({ dashes, pair }: ReceiptLayout, { topItems }: DailyFigures): ReceiptLine[] {
  if (topItems.length === 0) return [];
  return [
    dashes,
    receiptHeading('Terlaris'),
    ...topItems.flatMap(({ name, qtyMilli }) => pair(`  ${name}`, formatQtyMilli(qtyMilli))),
  ];
}
