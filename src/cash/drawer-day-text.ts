import { formatRupiah } from '../core/formats.ts';
import type { DrawerCash, DrawerSummary } from './drawer-figures.ts';

type DrawerDay = Pick<DrawerSummary, 'countDiffIn' | 'countDiffOut' | 'lastCountAt'> & {
  shift: { status: string };
  summary: DrawerCash;
};

/** A day of the drawer in two lines. Money that only a count found or missed is neither in nor out. */
export function drawerDayText({ shift, summary, countDiffIn, countDiffOut, lastCountAt }: DrawerDay): [string, string] {
  const cashIn = summary.cashSales + summary.receivablePayments + summary.cashIn - countDiffIn;
  const cashOut = summary.cashOut + summary.cashRefunds - countDiffOut;
  const difference = countDiffIn === countDiffOut ? 'pas' : formatRupiah(countDiffIn - countDiffOut);
  const count = lastCountAt === null ? 'Tidak dihitung' : `Selisih ${difference} · dihitung`;
  return [
    `Sisa kemarin ${formatRupiah(summary.openingCash)} · masuk ${formatRupiah(cashIn)} · keluar ${formatRupiah(cashOut)}`,
    shift.status === 'OPEN' ? `${count} · masih terbuka` : count,
  ];
}
