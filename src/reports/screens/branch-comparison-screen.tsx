import Table from '@mui/icons-material/TableChartOutlined';
import IconButton from '@mui/material/IconButton';
import Stack from '@mui/material/Stack';
import { AmountRow, CenteredNotice, MaxWidthContainer, Screen } from 'kovani_mobile_ui';
import { useState } from 'react';
import { formatRupiah, roundHalfAwayFromZero } from '../../core/formats.ts';
import { type PeriodSelection, selectPeriodPreset } from '../../core/periods.ts';
import { sumOf } from '../../core/sum-of.ts';
import { call } from '../../screen_pieces/call.ts';
import { PeriodPicker } from '../../screen_pieces/period-picker.tsx';
import { RefreshableScroll } from '../../screen_pieces/refreshable-scroll.tsx';
import { useRead } from '../../screen_pieces/use-read.ts';
import { useShareFile } from '../../screen_pieces/use-share-file.ts';
import { type BranchFigures, pickedUpLabel } from '../branch-comparison.ts';
import { ReportCard } from './report-card.tsx';

/** The outlets side by side. Begins with the days that its user was just looking at. */
export function BranchComparisonScreen({ period: firstPeriod }: { period?: PeriodSelection }) {
  const [period, setPeriod] = useState(firstPeriod ?? selectPeriodPreset('today'));
  const branches = useRead(call.reports.compareBranches, period);
  const file = useShareFile(call.reports.exportBranchComparison);
  const turnovers = (branches ?? []).map(({ netTurnover }) => netTurnover);
  const total = sumOf(turnovers);
  // Where returns have eaten up an outlet's day, the others would have more than everything.
  const hasShares = total > 0 && turnovers.every((turnover) => turnover >= 0);
  return (
    <Screen
      title="Perbandingan cabang"
      fixed
      actions={
        <IconButton aria-label="Ekspor Excel" disabled={file.busy} onClick={() => file.run(period)}>
          <Table />
        </IconButton>
      }
    >
      <RefreshableScroll>
        <MaxWidthContainer maxWidth={900}>
          <Stack sx={{ gap: 2 }}>
            <PeriodPicker period={period} onChanged={setPeriod} />
            {branches?.length === 0 && <CenteredNotice>Belum ada cabang yang bisa dibandingkan</CenteredNotice>}
            {branches?.map((branch) => (
              <BranchCard key={branch.id} branch={branch} total={hasShares ? total : null} />
            ))}
          </Stack>
        </MaxWidthContainer>
      </RefreshableScroll>
    </Screen>
  );
}

function BranchCard({ branch, total }: { branch: BranchFigures; total: number | null }) {
  const { name, netTurnover, transactions, averageBasket, returns, voids, expenses, pickedUp } = branch;
  const { hasShifts, shiftCashDiff } = branch;
  const share = total === null ? undefined : `${roundHalfAwayFromZero((netTurnover * 100) / total)}% omzet`;
  return (
    <ReportCard title={name} trailing={share}>
      <AmountRow strong label="Omzet neto" value={formatRupiah(netTurnover)} />
      <AmountRow label={pickedUpLabel} value={`${pickedUp}`} />
      <AmountRow label="Transaksi · rata-rata" value={`${transactions} · ${formatRupiah(averageBasket)}`} />
      {returns > 0 && <AmountRow label="Retur" value={formatRupiah(returns)} />}
      {voids > 0 && <AmountRow label="Void" value={formatRupiah(voids)} />}
      {expenses !== null && <AmountRow label="Pengeluaran" value={formatRupiah(expenses)} />}
      <AmountRow
        label={hasShifts ? 'Selisih kas shift' : 'Selisih kas'}
        value={shiftCashDiff === 0 ? 'tidak ada' : formatRupiah(shiftCashDiff)}
        color={shiftCashDiff < 0 ? 'error.main' : undefined}
      />
    </ReportCard>
  );
}
