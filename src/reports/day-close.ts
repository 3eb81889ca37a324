import { paymentMethodLabel } from '../cash/payment-methods.ts';
import { locationScopeFor } from '../core/access.ts';
import { type DayKey, formatDayMonthTime, longDateText } from '../core/dates.ts';
import { formatQtyMilli, groupThousands } from '../core/formats.ts';
import type { Steps } from '../core/long-work.ts';
import { hasMultipleStores } from '../core/outlets.ts';
import type { RequestContext } from '../core/request-context.ts';
import { requireBusinessProfile } from '../core/settings.ts';
import { nowIso } from '../core/time.ts';
import { type MethodTotal, refundsByMethod } from '../finance/payment-totals.ts';
import { type ReadyDocument, readyDocument } from '../printing/ready-document.ts';
import {
  type ReceiptLayout,
  type ReceiptLine,
  receiptHeading,
  receiptLayout,
  receiptLine,
} from '../printing/receipt-lines.ts';
import { type DailyFigures, dailyReportFigures, timesOfDay } from './daily-figures.ts';
import { type PaidInAdvance, paidInAdvance, paidInAdvanceLabel, paidInAdvanceTitle } from './paid-in-advance.ts';
import { isCashierShift, type ShiftReportRow, shiftReport } from './shift-report.ts';

/** All that an owner looks at before going home. */
export interface DayClose {
  figures: DailyFigures;
  refunds: MethodTotal[];
  paidInAdvance: PaidInAdvance[];
  shifts: ShiftReportRow[];
  hasSeveralOutlets: boolean;
}

export function* loadDayClose(context: RequestContext, day: DayKey): Steps<DayClose> {
  const { database, session } = context;
  const times = timesOfDay(day);
  return {
    figures: dailyReportFigures(context, day),
    refunds: refundsByMethod(context, times),
    paidInAdvance: paidInAdvance(context, times),
    shifts: yield* shiftReport(context, times, locationScopeFor(database, session.userId, null)),
    hasSeveralOutlets: hasMultipleStores(database),
  };
}

/** A cashier has gone home without closing the shift, or is still at it. */
export const isStillOpen = (shift: ShiftReportRow): boolean => shift.closedAt === null && isCashierShift(shift);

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
        ...aboutShifts(layout, dayClose.shifts),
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
    ...money('Omzet (penjualan neto)', figures.netSales, { bold: true }),
    ...money('Total tertagih', figures.totalBilled),
  ];
  if (unpaid !== 0) lines.push(...money('Belum dibayar (piutang)', unpaid));
  if (refundCount !== 0) lines.push(...money(`Retur (${refundCount})`, -figures.refunds));
  if (voidCount !== 0) lines.push(...money(`Dibatalkan (${voidCount})`, figures.voidTotal));
  return lines;
}

function aboutPayments({ money, paragraph }: ReceiptLayout, dayClose: DayClose): ReceiptLine[] {
  const { figures, refunds } = dayClose;
  const { toCheck } = figures;
  const received = moneyReceived(figures);
  const lines = [receiptHeading('Pembayaran')];
  if (received.length === 0) lines.push(receiptLine('  belum ada'));
  for (const { label, count, amount } of received) lines.push(...money(`  ${label} (${count})`, amount));
  if (toCheck !== 0) lines.push(...money('  Perlu dicek', toCheck));
  if (dayClose.paidInAdvance.length > 0) lines.push(...paragraph(`  ${paidInAdvanceTitle}:`));
  for (const paid of dayClose.paidInAdvance) lines.push(...money(`    ${paidInAdvanceLabel(paid)}`, paid.amount));
  for (const { method, count, amount } of refunds) {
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

function aboutCash({ pair, paragraph, money }: ReceiptLayout, figures: DailyFigures): ReceiptLine[] {
  const { cashIn, cashOut, shiftCashDiff, openShifts } = figures;
  const lines = [receiptHeading('Kas'), ...money('  Penjualan tunai', figures.cashSales)];
  if (cashIn !== 0) lines.push(...money('  Kas masuk', cashIn));
  if (cashOut !== 0) lines.push(...money('  Kas keluar', -cashOut));
  lines.push(
    ...money(`  Pengeluaran (${figures.expensesCount})`, figures.expensesTotal),
    ...pair('  Selisih kas', cashDiffText(shiftCashDiff, groupThousands)),
  );
  const warning = openShifts === 0 ? [] : paragraph(`PERHATIAN: ${openShifts} shift belum ditutup`);
  return [...lines, ...warning.map(({ text }) => receiptHeading(text))];
}

/** "tidak ada", "kurang 5.000" or "lebih 5.000" */
export function cashDiffText(difference: number, amountText: (amount: number) => string): string {
  if (difference === 0) return 'tidak ada';
  return `${difference < 0 ? 'kurang' : 'lebih'} ${amountText(Math.abs(difference))}`;
}

function aboutShifts({ dashes, pair, money }: ReceiptLayout, shifts: readonly ShiftReportRow[]): ReceiptLine[] {
  if (shifts.length === 0) return [];
  return [
    dashes,
    receiptHeading('Shift'),
    ...shifts.flatMap((shift) => {
      const label = `  ${shift.number} ${shift.userName}`;
      return isStillOpen(shift) ? pair(label, 'masih buka') : money(label, shift.salesTotal);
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
