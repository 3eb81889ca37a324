import { formatRupiah } from '../core/formats.ts';
import type { DrawerCash, DrawerSummary } from './drawer-figures.ts';

type CountedDrawer = Pick<DrawerSummary, 'countDiffIn' | 'countDiffOut'> & { summary: DrawerCash };
type DrawerDay = CountedDrawer & Pick<DrawerSummary, 'lastCountAt'> & { shift: { status: string } };

/** Money that only a count found or missed is neither in nor out. */
const takenIn = ({ summary, countDiffIn }: CountedDrawer): string =>
  formatRupiah(summary.cashSales + summary.receivablePayments + summary.cashIn - countDiffIn);
const paidOut = ({ summary, countDiffOut }: CountedDrawer): string =>
  formatRupiah(summary.cashOut + summary.cashRefunds - countDiffOut);

/** A day of the drawer in two lines. */
export function drawerDayText(day: DrawerDay): [string, string] {
  const { shift, summary, countDiffIn, countDiffOut, lastCountAt } = day;
  const difference = countDiffIn === countDiffOut ? 'pas' : formatRupiah(countDiffIn - countDiffOut);
  const count = lastCountAt === null ? 'Tidak dihitung' : `Selisih ${difference} · dihitung`;
  return [
    `Sisa kemarin ${formatRupiah(summary.openingCash)} · masuk ${takenIn(day)} · keluar ${paidOut(day)}`,
    shift.status === 'OPEN' ? `${count} · masih terbuka` : count,
  ];
}

/** The day that is going on, in a line. */
export const drawerTodayText = (day: DrawerSummary): string =>
  `Hari ini masuk ${takenIn(day)} dari ${day.summary.completedCount} transaksi · keluar ${paidOut(day)}`;
