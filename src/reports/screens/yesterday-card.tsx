import Typography from '@mui/material/Typography';
import { AmountRow } from 'kovani_mobile_ui';
import { dayBefore, longDateText } from '../../core/dates.ts';
import { formatRupiah } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { useReadOrRefusal } from '../../screen_pieces/use-read.ts';
import { dayCashDiffText } from '../day-close.ts';
import { ReportCard } from './report-card.tsx';

/** What the mail of this morning was about, for who opens the app first. */
export function YesterdayCard() {
  const { answer: figures } = useReadOrRefusal(call.reports.dailyReportFigures, dayBefore(new Date()));
  if (!figures) return null;
  const { day, netAfterRefunds, transactions, expensesTotal, openShifts } = figures;
  return (
    <ReportCard id="yesterday-report" title={`Laporan kemarin · ${longDateText(day)}`}>
      <Typography variant="h5" component="p" sx={{ fontWeight: 700 }}>
        {formatRupiah(netAfterRefunds)}
      </Typography>
      <AmountRow label="Transaksi" value={`${transactions}`} />
      <AmountRow label="Pengeluaran" value={formatRupiah(expensesTotal)} />
      <AmountRow label="Selisih kas" value={dayCashDiffText(figures, formatRupiah)} />
      {openShifts > 0 && <AmountRow label="Shift belum ditutup" value={`${openShifts}`} color="error.main" />}
    </ReportCard>
  );
}
