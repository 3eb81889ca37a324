import Build from '@mui/icons-material/BuildOutlined';
import Ready from '@mui/icons-material/CheckCircleOutlined';
import Compare from '@mui/icons-material/CompareArrows';
import Waiting from '@mui/icons-material/HourglassEmptyOutlined';
import Drawer from '@mui/icons-material/PointOfSaleOutlined';
import Late from '@mui/icons-material/ScheduleOutlined';
import Table from '@mui/icons-material/TableChartOutlined';
import Box from '@mui/material/Box';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { AmountRow, MaxWidthContainer, Screen, useNavigator } from 'kovani_mobile_ui';
import { useState } from 'react';
import { paymentMethodLabel } from '../../cash/payment-methods.ts';
import { formatQtyMilliText, formatRupiah } from '../../core/formats.ts';
import { type PeriodSelection, periodLabel, selectPeriodPreset } from '../../core/periods.ts';
import { call } from '../../screen_pieces/call.ts';
import { TextAndAmount } from '../../screen_pieces/list-row.tsx';
import { MenuButton } from '../../screen_pieces/menu-button.tsx';
import { PeriodPicker } from '../../screen_pieces/period-picker.tsx';
import { RefreshableScroll } from '../../screen_pieces/refreshable-scroll.tsx';
import { RefusedScreen } from '../../screen_pieces/refused-screen.tsx';
import { RevenueCard } from '../../screen_pieces/revenue-card.tsx';
import { useReadOrRefusal } from '../../screen_pieces/use-read.ts';
import { useShareFile } from '../../screen_pieces/use-share-file.ts';
import { BoardCounts } from '../../workshop/screens/board-counts.tsx';
import { averageTimeText, type WorkshopReportMechanic } from '../mechanic-work.ts';
import type { SoldWork, VehicleGroup } from '../picked-up-work.ts';
import type { WorkshopReport } from '../workshop-report.ts';
import { BranchComparisonScreen } from './branch-comparison-screen.tsx';
import { DrawerRecapScreen } from './drawer-recap-screen.tsx';
import { ReportCard } from './report-card.tsx';
import { YesterdayCard } from './yesterday-card.tsx';

const title = 'Laporan bengkel';

/** What the workshop earned, by whom and with what. */
export function WorkshopReportScreen() {
  const [period, setPeriod] = useState(selectPeriodPreset('today'));
  const { answer: report, refusal } = useReadOrRefusal(call.reports.buildWorkshopReport, period);
  if (refusal) return <RefusedScreen title={title} refusal={refusal} />;
  return (
    <Screen title={title} fixed actions={<Actions period={period} hasSeveralOutlets={report?.hasSeveralOutlets} />}>
      <RefreshableScroll>
        <MaxWidthContainer maxWidth={900}>
          <Stack sx={{ gap: 2 }}>
            <PeriodPicker period={period} onChanged={setPeriod} />
            {report && <Report report={report} />}
            {report && <YesterdayCard />}
          </Stack>
        </MaxWidthContainer>
      </RefreshableScroll>
    </Screen>
  );
}

function Actions({ period, hasSeveralOutlets }: { period: PeriodSelection; hasSeveralOutlets: boolean | undefined }) {
  const { push } = useNavigator();
  const file = useShareFile(call.reports.exportWorkshopReport);
  const compare = {
    id: 'report-branches',
    label: 'Bandingkan cabang',
    icon: Compare,
    answer: () => void push(<BranchComparisonScreen period={period} />),
  };
  return (
    <MenuButton
      id="report-menu"
      title="Laporan"
      choices={[
        ...(hasSeveralOutlets ? [compare] : []),
        {
          id: 'open-shift-recap',
          label: 'Uang laci',
          icon: Drawer,
          answer: () => void push(<DrawerRecapScreen branch={null} />),
        },
        { id: 'report-export', label: 'Ekspor Excel', icon: Table, answer: () => void file.run(period) },
      ]}
    />
  );
}

function Report({ report }: { report: WorkshopReport }) {
  const { jobs, received, pickedUp, cancelled, partRevenue, partCost, declinedWork, warranty } = report;
  return (
    <>
      <RevenueCard
        id="report-revenue"
        title={periodLabel(report.period)}
        amount={formatRupiah(report.netAfterRefunds)}
        isOfAllOutlets={report.isOfAllOutlets}
        figures={[
          { label: 'Masuk', value: `${received}` },
          { label: 'Diambil', value: `${pickedUp}` },
          { label: 'Batal', value: `${cancelled}` },
        ]}
      />
      <WorkNow jobs={report.jobs} />
      {jobs.awaitingApproval > 0 && (
        <AmountRow label="Menunggu persetujuan pelanggan" value={`${jobs.awaitingApproval}`} />
      )}
      {report.paymentMethods.length > 0 && (
        <ReportCard title={`Per cara bayar${report.isOfAllOutlets ? ' · semua cabang' : ''}`}>
          {report.paymentMethods.map(({ method, count, amount }) => (
            <AmountRow key={method} label={`${paymentMethodLabel(method)} (${count}×)`} value={formatRupiah(amount)} />
          ))}
          <Typography variant="body2" color="textSecondary">
            Retur belum dikurangi, piutang tidak termasuk.
          </Typography>
        </ReportCard>
      )}
      <ReportCard title="Jasa vs part">
        <AmountRow id="report-labour" label="Omzet jasa" value={formatRupiah(report.serviceRevenue)} />
        <AmountRow id="report-parts" label="Omzet part" value={formatRupiah(partRevenue)} />
        {partCost !== null && (
          <AmountRow id="report-parts-profit" label="Laba part" value={formatRupiah(partRevenue - partCost)} />
        )}
        <Typography variant="body2" color="textSecondary">
          Dari kendaraan yang diambil. Part yang dijual lewat "Jual sparepart" tidak termasuk.
          {partCost !== null && ' Part yang ditulis sendiri dihitung tanpa modal.'}
        </Typography>
      </ReportCard>
      <Mechanics mechanics={report.mechanics} />
      <SoldCard title="Part terlaris di order servis" things={report.topParts} empty="Belum ada part terjual" />
      <SoldCard title="Jasa terlaris" things={report.topServices} />
      {report.lowStock.length > 0 && (
        <ReportCard title="Part menipis">
          {report.lowStock.map(({ variantId, name, onHandMilli, minStockMilli }) => (
            <AmountRow
              key={variantId}
              label={name}
              value={`sisa ${formatQtyMilliText(onHandMilli)} (min. ${formatQtyMilliText(minStockMilli)})`}
            />
          ))}
        </ReportCard>
      )}
      <VehiclesCard title="Per jenis kendaraan" groups={report.vehicleTypes} />
      <VehiclesCard title="Per merek" groups={report.brands} />
      <ReportCard title="Pekerjaan ditolak pelanggan" empty={declinedWork.length === 0 && 'Tidak ada'}>
        {declinedWork.map(({ lineId, plate, description, value }) => (
          <AmountRow key={lineId} label={`${plate} · ${description}`} value={formatRupiah(value)} />
        ))}
      </ReportCard>
      <ReportCard title="Biaya garansi">
        <AmountRow label="Klaim garansi" value={`${warranty.claimedOrders}×`} />
        <AmountRow id="report-warranty" label="Nilai yang digratiskan" value={formatRupiah(warranty.totalValue)} />
        <Box sx={{ pl: 2 }}>
          {warranty.perStaff.map(({ staffUserId, name, count, value }) => (
            <AmountRow key={staffUserId} label={`${name} (${count} item)`} value={formatRupiah(value)} />
          ))}
        </Box>
      </ReportCard>
      <ReportCard title="Jatuh tempo servis">
        <AmountRow label="Kendaraan lewat / segera servis" value={`${report.serviceDue}`} />
      </ReportCard>
    </>
  );
}

/** What is being done at this moment, and a tap shows it. */
const WorkNow = ({ jobs: { inProgress, waitingForParts, ready, overdue } }: Pick<WorkshopReport, 'jobs'>) => (
  <BoardCounts
    counts={[
      { id: 'report-working', label: 'Dikerjakan', icon: Build, count: inProgress, opened: 'working' },
      { id: 'report-waiting', label: 'Menunggu part', icon: Waiting, count: waitingForParts, opened: 'parts' },
      { id: 'report-ready', label: 'Siap diambil', icon: Ready, count: ready, opened: 'ready' },
      { id: 'report-late', label: 'Terlambat', icon: Late, count: overdue, opened: 'late', isUrgent: true },
    ]}
  />
);

const Mechanics = ({ mechanics }: { mechanics: readonly WorkshopReportMechanic[] }) => (
  <ReportCard title="Per mekanik" empty={mechanics.length === 0 && 'Belum ada pekerjaan dengan mekanik'}>
    {mechanics.map((mechanic) => (
      <Box key={mechanic.id} data-testid={`report-mech-${mechanic.name}`} sx={{ py: 0.5 }}>
        <TextAndAmount amount={formatRupiah(mechanic.commission)}>
          <Typography sx={{ fontWeight: 600 }}>{mechanic.name}</Typography>
          <Typography variant="body2" color="textSecondary">
            {mechanic.vehicles} kendaraan · jasa {formatRupiah(mechanic.serviceRevenue)} · rata-rata{' '}
            {averageTimeText(mechanic)}
          </Typography>
        </TextAndAmount>
      </Box>
    ))}
  </ReportCard>
);

interface SoldCardProps {
  title: string;
  things: readonly SoldWork[];
  empty?: string;
}

const SoldCard = ({ title: name, things, empty }: SoldCardProps) => (
  <ReportCard title={name} empty={things.length === 0 && empty}>
    {things.map(({ id, label, qtyMilli, revenue }) => (
      <AmountRow key={id} label={`${label} × ${formatQtyMilliText(qtyMilli)}`} value={formatRupiah(revenue)} />
    ))}
  </ReportCard>
);

const VehiclesCard = ({ title: name, groups }: { title: string; groups: readonly VehicleGroup[] }) =>
  groups.length > 0 && (
    <ReportCard title={name}>
      {groups.map(({ id, label, count, revenue }) => (
        <AmountRow key={id} label={`${label} · ${count}`} value={formatRupiah(revenue)} />
      ))}
    </ReportCard>
  );
