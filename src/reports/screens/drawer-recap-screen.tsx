import CalendarMonth from '@mui/icons-material/CalendarMonthOutlined';
import Print from '@mui/icons-material/PrintOutlined';
import List from '@mui/material/List';
import ListItem from '@mui/material/ListItem';
import ListItemText from '@mui/material/ListItemText';
import Typography from '@mui/material/Typography';
import { AmountRow, MaxWidthContainer, Screen, SectionHeader, useNavigator } from 'kovani_mobile_ui';
import { useState } from 'react';
import { formatShortDateTime } from '../../cash/business-day.ts';
import { CashDayTile } from '../../cash/screens/cash-day-tile.tsx';
import { formatRupiah } from '../../core/formats.ts';
import { selectPeriodPreset } from '../../core/periods.ts';
import { capitalized } from '../../core/texts.ts';
import { usePrintOrShare } from '../../printing/screens/use-print-or-share.ts';
import { call } from '../../screen_pieces/call.ts';
import { ExportButton } from '../../screen_pieces/export-button.tsx';
import { CardList, RowList, TextAndAmount } from '../../screen_pieces/list-row.tsx';
import { MenuButton } from '../../screen_pieces/menu-button.tsx';
import { PeriodPicker } from '../../screen_pieces/period-picker.tsx';
import { RefreshableScroll } from '../../screen_pieces/refreshable-scroll.tsx';
import { useReadOrRefusal } from '../../screen_pieces/use-read.ts';
import { BranchFilter } from '../../store/screens/branch-filter.tsx';
import { type CountedCash, cashDiffText, countedCashOf } from '../cash-difference.ts';
import type { DrawerRecap, DrawerRecapSearch } from '../drawer-recap.ts';
import type { ShiftReportRow, ShiftUserTotals } from '../shift-report.ts';
import { DayCloseScreen } from './day-close-screen.tsx';
import { ReportCard } from './report-card.tsx';

/** The drawers of some days: what each began with, took in and paid out, and what cashiers counted. */
export function DrawerRecapScreen({ branch: firstBranch }: { branch: string | null }) {
  const [wanted, setWanted] = useState<DrawerRecapSearch>({
    period: selectPeriodPreset('today'),
    branch: firstBranch,
  });
  const { answer: recap, refusal } = useReadOrRefusal(call.reports.loadDrawerRecap, wanted);
  const paper = usePrintOrShare(call.reports.printDrawerRecap);
  const { push } = useNavigator();
  const isEmpty = recap?.dailyDrawers.length === 0 && recap.shifts.length === 0;
  return (
    <Screen
      title="Uang laci"
      fixed
      actions={
        <>
          <BranchFilter value={wanted.branch} onChange={(branch) => setWanted({ ...wanted, branch })} />
          <ExportButton makeFile={call.reports.exportDrawerRecap} wanted={wanted} formats={['xlsx', 'csv']} />
          <MenuButton
            id="recap-menu"
            title="Uang laci"
            choices={[
              ...(recap && !isEmpty
                ? [{ label: 'Cetak / bagikan', icon: Print, answer: () => void paper.run(wanted) }]
                : []),
              { label: 'Tutup hari', icon: CalendarMonth, answer: () => void push(<DayCloseScreen />) },
            ]}
          />
        </>
      }
    >
      <RefreshableScroll>
        <MaxWidthContainer>
          <PeriodPicker period={wanted.period} onChanged={(period) => setWanted({ ...wanted, period })} />
          {refusal && (
            <Typography color="error" sx={{ mt: 2 }}>
              {refusal}
            </Typography>
          )}
          {isEmpty && (
            <Typography color="textSecondary" sx={{ mt: 2 }}>
              Tidak ada catatan uang laci pada periode ini
            </Typography>
          )}
          {recap && recap.dailyDrawers.length > 0 && <DailyDrawers {...recap} />}
          {recap && recap.shifts.length > 0 && <Shifts {...recap} />}
        </MaxWidthContainer>
      </RefreshableScroll>
    </Screen>
  );
}

function DailyDrawers({ dailyDrawers, hasSeveralOutlets }: DrawerRecap) {
  const recap = usePrintOrShare(call.cash.loadShiftRecap);
  return (
    <>
      <SectionHeader title="Laci harian" />
      <RowList>
        {dailyDrawers.map(({ day, locationName }) => (
          <CashDayTile
            key={day.shift.id}
            day={day}
            extraLabel={hasSeveralOutlets ? locationName : undefined}
            onClick={() => recap.run(day.shift.id)}
          />
        ))}
      </RowList>
    </>
  );
}

function Shifts({ shifts, cashiers, hasSeveralOutlets }: DrawerRecap) {
  const withOutlet = (text: string, { locationName }: { locationName: string }) =>
    hasSeveralOutlets ? `${text} · ${locationName}` : text;
  return (
    <>
      <SectionHeader title="Per kasir" />
      <CardList gap={1.5}>
        {cashiers.map((cashier) => (
          <CashierCard
            key={`${cashier.locationId}|${cashier.userId}`}
            title={withOutlet(cashier.userName, cashier)}
            cashier={cashier}
          />
        ))}
      </CardList>
      <SectionHeader title="Tiap shift" />
      <List disablePadding>
        {shifts.map((shift) => (
          <ShiftItem key={shift.id} title={withOutlet(`${shift.number} · ${shift.userName}`, shift)} shift={shift} />
        ))}
      </List>
    </>
  );
}

const CashierCard = ({ title, cashier }: { title: string; cashier: ShiftUserTotals }) => (
  <ReportCard title={title}>
    <AmountRow label="Shift" value={`${cashier.shifts}`} />
    <AmountRow label="Transaksi" value={`${cashier.transactions}`} />
    <AmountRow label="Penjualan" value={formatRupiah(cashier.salesTotal)} />
    <AmountRow label="Retur" value={formatRupiah(cashier.refunds)} />
    <AmountRow label="Void" value={`${cashier.voids}`} />
    <AmountRow label="Selisih kas" {...countResult(cashier)} />
  </ReportCard>
);

function ShiftItem({ title, shift }: { title: string; shift: ShiftReportRow }) {
  const { openedAt, closedAt, transactions, salesTotal, expectedCash, cashDiff } = shift;
  const end = closedAt === null ? ' · masih buka' : ` – ${formatShortDateTime(closedAt)}`;
  const figures = `${transactions} transaksi · ${formatRupiah(salesTotal)} · kas seharusnya ${formatRupiah(expectedCash)}`;
  const counted = cashDiff === null ? null : countResult(countedCashOf([cashDiff]));
  return (
    <ListItem divider>
      <TextAndAmount
        amount={
          counted && (
            <Typography component="span" color={counted.color} sx={{ fontWeight: 700 }}>
              {counted.value}
            </Typography>
          )
        }
      >
        <ListItemText
          primary={title}
          secondary={`${formatShortDateTime(openedAt)}${end}\n${figures}`}
          slotProps={{ secondary: { sx: { whiteSpace: 'pre-line' } } }}
        />
      </TextAndAmount>
    </ListItem>
  );
}

const countResult = (counted: CountedCash): { value: string; color?: string } => ({
  value: capitalized(cashDiffText(counted, formatRupiah, 'pas')),
  color: counted.cashShort > 0 ? 'error.main' : undefined,
});
