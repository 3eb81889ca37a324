import { longDateText } from '../core/dates.ts';
import { formatQtyMilli, formatRupiah, prefixRupiah } from '../core/formats.ts';
import type { DailyFigures } from './daily-figures.ts';
import { cashDiffLabel, cashMoved, dayCashDiffText, moneyReceived, turnover } from './day-close.ts';

export interface DailyMail {
  subject: string;
  body: string;
}

/** A day as the owner reads it over breakfast. */
export function dailyReportText(figures: DailyFigures, storeName: string): DailyMail {
  const date = longDateText(figures.day);
  const report = hasHappened(figures)
    ? [...aboutSales(figures), ...aboutPayments(figures), ...aboutCash(figures), ...aboutTopItems(figures)]
    : ['Tidak ada transaksi, order, atau pengeluaran pada hari ini.'];
  const body = [
    `Laporan harian ${storeName}`,
    date,
    '',
    ...report,
    '',
    'Rincian lengkap: aplikasi Kovani → Tutup hari.',
    'E-mail ini dikirim otomatis. Ubah atau matikan di Pengaturan → Laporan Harian.',
  ].join('\n');
  return { subject: `Laporan ${date} — ${storeName}`, body };
}

/** Money that is missing from a drawer is news, also on a day without sales. */
const hasHappened = (figures: DailyFigures): boolean =>
  [
    figures.transactions,
    figures.refundCount,
    figures.voidCount,
    figures.ordersIn,
    figures.ordersPickedUp,
    figures.expensesCount,
    figures.debtPaymentCount,
    figures.prepaymentCount,
    figures.cashIn,
    figures.cashOut,
    figures.cashShort,
    figures.cashOver,
  ].some((figure) => figure !== 0);

function aboutSales(figures: DailyFigures): string[] {
  const { unpaid, refundCount, refunds, voidCount, voidTotal, ordersIn, ordersPickedUp } = figures;
  const lines = [
    ...turnover(figures).map(({ label, amount }) => `${label}: ${formatRupiah(amount)}`),
    `Jumlah transaksi: ${figures.transactions}`,
  ];
  if (unpaid !== 0) lines.push(`Belum dibayar (piutang): ${prefixRupiah(unpaid)}`);
  if (refundCount !== 0) lines.push(`Refund: ${refundCount}× · ${prefixRupiah(refunds)}`);
  if (voidCount !== 0) lines.push(`Dibatalkan (void): ${voidCount}× · ${prefixRupiah(voidTotal)}`);
  if (ordersIn + ordersPickedUp > 0) lines.push(`Order masuk: ${ordersIn} · order diambil: ${ordersPickedUp}`);
  return lines;
}

function aboutPayments(figures: DailyFigures): string[] {
  const { toCheck } = figures;
  const received = moneyReceived(figures);
  const lines = ['', 'Pembayaran'];
  if (received.length === 0) lines.push('- belum ada');
  for (const { label, amount, count } of received) lines.push(`- ${label}: ${prefixRupiah(amount)} (${count}×)`);
  if (toCheck !== 0) lines.push(`Perlu dicek (transfer/QRIS belum diverifikasi): ${prefixRupiah(toCheck)}`);
  return lines;
}

function aboutCash(figures: DailyFigures): string[] {
  const { expensesTotal, expensesCount, openShifts } = figures;
  const lines = [
    '',
    'Kas & pengeluaran',
    // What left the drawer says so by its name.
    ...cashMoved(figures).map(({ label, amount }) => `- ${label}: ${prefixRupiah(Math.abs(amount))}`),
    `- Pengeluaran: ${prefixRupiah(expensesTotal)} (${expensesCount} catatan)`,
    `- ${cashDiffLabel(figures)}: ${dayCashDiffText(figures, prefixRupiah)}`,
  ];
  if (openShifts !== 0) lines.push(`PERHATIAN: ${openShifts} shift belum ditutup.`);
  return lines;
}

function aboutTopItems({ topItems }: DailyFigures): string[] {
  if (topItems.length === 0) return [];
  return ['', 'Terlaris', ...topItems.map(({ name, qtyMilli }) => `- ${name}: ${formatQtyMilli(qtyMilli)}`)];
}
