import { formatRupiah } from '../core/formats.ts';
import { type CountedDrawer, type DrawerSummary, paidOut, type ShiftSummary, takenIn } from './drawer-figures.ts';

type DrawerDay = CountedDrawer & Pick<DrawerSummary, 'lastCountAt'> & { shift: { status: string } };

/** A day of the drawer in two lines. */
export function drawerDayText(day: DrawerDay): [string, string] {
  const { shift, summary, countDiffIn, countDiffOut, lastCountAt } = day;
  const [incoming, outgoing] = [takenIn(day), paidOut(day)].map(formatRupiah);
  const difference = countDiffIn === countDiffOut ? 'pas' : formatRupiah(countDiffIn - countDiffOut);
  const count = lastCountAt === null ? 'Tidak dihitung' : `Selisih ${difference} · dihitung`;
  return [
    `Sisa kemarin ${formatRupiah(summary.openingCash)} · masuk ${incoming} · keluar ${outgoing}`,
    shift.status === 'OPEN' ? `${count} · masih terbuka` : count,
  ];
}

/** The day that is going on, in a line. */
export function drawerTodayText(day: CountedDrawer & { summary: Pick<ShiftSummary, 'completedCount'> }): string {
  const { completedCount } = day.summary;
  // Deposits and paid debts bring money without one.
  const sales = completedCount > 0 ? ` dari ${completedCount} transaksi` : '';
  return `Hari ini masuk ${formatRupiah(takenIn(day))}${sales} · keluar ${formatRupiah(paidOut(day))}`;
}
