import type { AppDatabase } from '../core/database/database.ts';
import { fail, notFoundError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { requireBusinessProfile } from '../core/settings.ts';
import { isAutoDailyDrawer } from '../core/shift-kinds.ts';
import { type ReadyDocument, readyDocument } from '../printing/ready-document.ts';
import {
  emptyReceiptLine,
  formatNumericDateTime,
  type ReceiptLayout,
  type ReceiptLine,
  receiptHeading,
  receiptLayout,
  receiptLine,
} from '../printing/receipt-lines.ts';
import { firstCashReason } from './drawer-chain.ts';
import { expectedAtClose, type ShiftSummary } from './drawer-figures.ts';
import { shiftDifference } from './late-cash.ts';
import { isGivenBackSql } from './money-given-back.ts';
import { paymentMethodLabel } from './payment-methods.ts';
import { summarizeShift } from './shift-summary.ts';

type RecappedShift = Row<'shifts'> & { userName: string | null };

/** What a cashier signs at the end of a shift, or keeps of a day of the drawer. */
export function loadShiftRecap(context: RequestContext, shiftId: string): ReadyDocument {
  const { database } = context;
  const shift =
    database.selectOne<RecappedShift>(
      'SELECT s.*, u.name AS userName FROM shifts s LEFT JOIN users u ON u.id = s.user_id WHERE s.id = ?',
      [shiftId],
    ) ?? fail(notFoundError('Shift'));
  const { name } = requireBusinessProfile(context);
  const summary = summarizeShift(database, shift);
  const title = isAutoDailyDrawer(shift) ? 'Rekap laci harian' : 'Rekap shift';
  return readyDocument(context, title, (columns) => {
    const layout = receiptLayout(columns);
    const { centered, dashes, paragraph, signatures } = layout;
    return [
      ...centered(name, true),
      ...centered(title.toUpperCase(), true, true),
      dashes,
      ...aboutShift(layout, shift),
      dashes,
      ...aboutSales(layout, summary),
      dashes,
      ...aboutPayments(layout, summary, unseenPayments(database, shiftId)),
      dashes,
      ...aboutDrawer(layout, shift, summary, shiftDifference(database, shiftId)),
      ...aboutMovements(layout, database, shiftId),
      ...(shift.note === null ? [] : paragraph(`Catatan: ${shift.note}`)),
      emptyReceiptLine,
      ...signatures({ title: 'Kasir' }, { title: 'Supervisor' }),
    ];
  });
}

const aboutShift = ({ pair }: ReceiptLayout, shift: RecappedShift): ReceiptLine[] => [
  ...pair('No', shift.number),
  ...pair(isAutoDailyDrawer(shift) ? 'Dibuka oleh' : 'Kasir', shift.userName ?? '-'),
  ...pair('Buka', formatNumericDateTime(shift.opened_at)),
  ...pair('Tutup', shift.closed_at === null ? 'masih buka' : formatNumericDateTime(shift.closed_at)),
];

function aboutSales({ pair, money }: ReceiptLayout, summary: ShiftSummary): ReceiptLine[] {
  const { completedDiscount, completedDue, voidedCount, refundCount } = summary;
  const lines = [
    ...pair('Jumlah transaksi', `${summary.completedCount}`),
    ...money('Total penjualan', summary.completedTotal),
  ];
  if (completedDiscount > 0) lines.push(...money('Total diskon', completedDiscount));
  if (completedDue > 0) lines.push(...money('Belum dibayar', completedDue));
  return [
    ...lines,
    ...money(`Void (${voidedCount})`, summary.voidedTotal),
    ...money(`Refund (${refundCount})`, summary.refundTotal),
  ];
}

interface UnseenPayments {
  count: number;
  amount: number;
}

/** Payments that nobody has seen arrive, and the sales that they are for. */
const unseenPayments = (database: AppDatabase, shiftId: string): UnseenPayments =>
  database.selectOne<UnseenPayments>(
    `SELECT count(DISTINCT s.id) AS count, coalesce(sum(p.amount), 0) AS amount
     FROM sales s JOIN payments p ON p.sale_id = s.id
     WHERE s.shift_id = ? AND s.status = 'COMPLETED' AND p.verification_status = 'PENDING' AND NOT ${isGivenBackSql}`,
    [shiftId],
  ) as UnseenPayments;

function aboutPayments(
  { money }: ReceiptLayout,
  { paymentsByMethod, refundCount, refundsByMethod, refundedDebt }: ShiftSummary,
  unseen: UnseenPayments,
): ReceiptLine[] {
  const lines = [receiptHeading('Per metode bayar')];
  if (paymentsByMethod.length === 0) lines.push(receiptLine('  -'));
  for (const { method, amount } of paymentsByMethod) {
    lines.push(...money(`  ${paymentMethodLabel(method)}`, amount));
  }
  if (refundCount > 0) lines.push(receiptHeading('Refund per metode'));
  for (const { method, count, total } of refundsByMethod) {
    lines.push(...money(`  ${paymentMethodLabel(method)} (${count})`, -total));
  }
  if (refundedDebt !== 0) lines.push(...money('  Mengurangi piutang', -refundedDebt));
  if (unseen.count > 0) {
    lines.push(receiptHeading('Belum terverifikasi'), ...money(`  Perlu cek (${unseen.count})`, unseen.amount));
  }
  return lines;
}

function aboutDrawer(
  { money }: ReceiptLayout,
  shift: RecappedShift,
  summary: ShiftSummary,
  differenceToday: number | null,
): ReceiptLine[] {
  const { receivablePayments } = summary;
  const isDay = isAutoDailyDrawer(shift);
  const lines = [
    receiptHeading('Kas laci'),
    ...money(isDay ? '  Sisa kemarin' : '  Modal awal', summary.openingCash),
    ...money('  Penjualan tunai', summary.cashSales),
  ];
  if (receivablePayments !== 0) lines.push(...money('  Pelunasan piutang', receivablePayments));
  const expected = expectedAtClose(shift, summary);
  lines.push(
    ...money('  Kas masuk', summary.cashIn),
    ...money('  Kas keluar', -summary.cashOut),
    ...money('  Refund tunai', -summary.cashRefunds),
    ...money('Seharusnya', expected, { bold: true }),
  );
  // The counts of a daily drawer are among its movements.
  if (isDay || shift.counted_cash === null) return lines;
  const difference = shift.cash_diff ?? shift.counted_cash - expected;
  const kind = difference === 0 ? '' : difference < 0 ? ' (kurang)' : ' (lebih)';
  return [
    ...lines,
    ...money('Dihitung', shift.counted_cash, { bold: true }),
    ...money(`Selisih${kind}`, difference, { bold: true }),
    // What has been heard since of the time before the count.
    ...(differenceToday === difference ? [] : money('Selisih disesuaikan', differenceToday ?? 0)),
  ];
}

function aboutMovements({ dashes, money }: ReceiptLayout, database: AppDatabase, shiftId: string): ReceiptLine[] {
  const movements = database.selectAll<Pick<Row<'cash_movements'>, 'type' | 'amount' | 'reason'>>(
    'SELECT type, amount, reason FROM cash_movements WHERE shift_id = ? AND reason IS NOT ? ORDER BY at, rowid',
    [shiftId, firstCashReason],
  );
  if (movements.length === 0) return [];
  return [
    dashes,
    receiptHeading('Kas masuk/keluar'),
    ...movements.flatMap(({ type, amount, reason }) => money(`  ${type === 'IN' ? '+' : '-'} ${reason ?? ''}`, amount)),
  ];
}
