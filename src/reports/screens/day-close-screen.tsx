import CalendarMonth from '@mui/icons-material/CalendarMonthOutlined';
import Print from '@mui/icons-material/PrintOutlined';
import Share from '@mui/icons-material/ShareOutlined';
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import IconButton from '@mui/material/IconButton';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { AmountRow, MaxWidthContainer, Screen, useWideLayout } from 'kovani_mobile_ui';
import { Fragment, useState } from 'react';
import { paymentMethodLabel } from '../../cash/payment-methods.ts';
import { useDrawerCounts } from '../../cash/screens/use-drawer-counts.tsx';
import { type DayKey, dayBefore, longDateText, ymdText } from '../../core/dates.ts';
import { formatQtyMilli, formatRupiah } from '../../core/formats.ts';
import { capitalized } from '../../core/texts.ts';
import { usePrintOrShare } from '../../printing/screens/use-print-or-share.ts';
import { call } from '../../screen_pieces/call.ts';
import { useDatePicker } from '../../screen_pieces/date-picker.tsx';
import { ChipRow, ChoiceChip } from '../../screen_pieces/filters.tsx';
import { RefreshableScroll } from '../../screen_pieces/refreshable-scroll.tsx';
import { RefusedScreen } from '../../screen_pieces/refused-screen.tsx';
import { useSession } from '../../screen_pieces/session.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useReadOrRefusal } from '../../screen_pieces/use-read.ts';
import type { DailyFigures } from '../daily-figures.ts';
import {
  cashDiffLabel,
  cashMoved,
  type DayClose,
  dayCashDiffText,
  drawersLabel,
  isStillOpen,
  moneyReceived,
  shiftNames,
  turnover,
} from '../day-close.ts';
import { type PaidInAdvance, paidInAdvanceLabel, paidInAdvanceTitle } from '../paid-in-advance.ts';
import type { ShiftReportRow } from '../shift-report.ts';
import { ReportCard } from './report-card.tsx';

const title = 'Tutup hari';

/** One day on one page: what was sold, how it was paid, and whether the cash is right. */
export function DayCloseScreen() {
  const [day, setDay] = useState(ymdText(new Date()));
  const { answer: dayClose, refusal } = useReadOrRefusal(call.reports.loadDayClose, day);
  const recap = usePrintOrShare(call.reports.printDayClose);
  if (refusal) return <RefusedScreen title={title} refusal={refusal} />;
  return (
    <Screen
      title={title}
      fixed
      actions={
        <>
          <IconButton aria-label="Cetak / bagikan" disabled={recap.busy} onClick={() => recap.run(day)}>
            <Print />
          </IconButton>
          <IconButton aria-label="Bagikan" disabled={recap.busy} onClick={() => recap.share(day)}>
            <Share />
          </IconButton>
        </>
      }
    >
      <RefreshableScroll>
        <MaxWidthContainer maxWidth={1100}>
          <Stack sx={{ gap: 2 }}>
            <DayChips day={day} onChange={setDay} />
            {dayClose && <DayOnOnePage {...dayClose} />}
          </Stack>
        </MaxWidthContainer>
      </RefreshableScroll>
    </Screen>
  );
}

function DayChips({ day, onChange }: { day: DayKey; onChange: (day: DayKey) => void }) {
  const { pickDate } = useDatePicker();
  const now = new Date();
  const [today, yesterday] = [ymdText(now), dayBefore(now)];
  const isOther = day !== today && day !== yesterday;
  const pickDay = async () => {
    const first = `${now.getFullYear() - 5}-01-01`;
    const picked = await pickDate({ title: 'Tanggal tutup hari', initial: day, first, last: today });
    if (picked) onChange(picked);
  };
  return (
    <ChipRow>
      <ChoiceChip label="Hari ini" selected={day === today} onClick={() => onChange(today)} />
      <ChoiceChip label="Kemarin" selected={day === yesterday} onClick={() => onChange(yesterday)} />
      <ChoiceChip
        icon={<CalendarMonth />}
        label={isOther ? longDateText(day) : 'Pilih tanggal'}
        selected={isOther}
        onClick={pickDay}
      />
    </ChipRow>
  );
}

function DayOnOnePage({ figures, paidInAdvance, shifts, isOfAllOutlets }: DayClose) {
  const isWide = useWideLayout();
  const sales = <SalesCard figures={figures} />;
  const payments = <PaymentsCard figures={figures} paidInAdvance={paidInAdvance} />;
  const cash = <CashCard figures={figures} />;
  const worked = <ShiftsCard title={drawersLabel(figures)} shifts={shifts} />;
  const topItems = <TopItemsCard items={figures.topItems} />;
  return (
    <>
      <Typography variant="h6" component="p">
        {longDateText(figures.day)}
        {isOfAllOutlets && ' · semua cabang'}
      </Typography>
      {isWide ? (
        <Stack direction="row" sx={{ gap: 2, alignItems: 'flex-start' }}>
          <Stack sx={{ flex: 1, gap: 2 }}>
            {sales}
            {payments}
            {topItems}
          </Stack>
          <Stack sx={{ flex: 1, gap: 2 }}>
            {cash}
            {worked}
          </Stack>
        </Stack>
      ) : (
        <>
          {sales}
          {payments}
          {cash}
          {worked}
          {topItems}
        </>
      )}
    </>
  );
}

function SalesCard({ figures }: { figures: DailyFigures }) {
  const { transactions, totalBilled, unpaid, refundCount, refunds, voidCount, voidTotal } = figures;
  return (
    <ReportCard title="Penjualan">
      <AmountRow label="Transaksi" value={`${transactions}`} />
      {turnover(figures).map(({ label, amount, isNet }) => (
        <AmountRow key={label} strong={isNet} label={label} value={formatRupiah(amount)} />
      ))}
      <AmountRow label="Total tertagih" value={formatRupiah(totalBilled)} />
      {unpaid !== 0 && <AmountRow label="Belum dibayar (piutang)" value={formatRupiah(unpaid)} />}
      {refundCount !== 0 && (
        <AmountRow label={`Retur (${refundCount})`} value={`−${formatRupiah(refunds)}`} color="error.main" />
      )}
      {voidCount !== 0 && <AmountRow label={`Dibatalkan (${voidCount})`} value={formatRupiah(voidTotal)} />}
    </ReportCard>
  );
}

function PaymentsCard({ figures, paidInAdvance }: Pick<DayClose, 'figures' | 'paidInAdvance'>) {
  const { toCheck, refundsByMethod } = figures;
  const received = moneyReceived(figures);
  return (
    <ReportCard title="Pembayaran" empty={received.length === 0 && 'Belum ada pembayaran'}>
      {received.map(({ label, count, amount }) => (
        <AmountRow key={label} label={`${label} (${count}×)`} value={formatRupiah(amount)} />
      ))}
      {toCheck !== 0 && (
        <AmountRow label="Perlu dicek (transfer/QRIS)" value={formatRupiah(toCheck)} color="error.main" />
      )}
      <PaidInAdvanceRows paid={paidInAdvance} />
      {refundsByMethod.map(({ method, count, amount }) => (
        <AmountRow
          key={method}
          label={`Retur ${paymentMethodLabel(method)} (${count})`}
          value={`−${formatRupiah(amount)}`}
        />
      ))}
    </ReportCard>
  );
}

function PaidInAdvanceRows({ paid }: { paid: readonly PaidInAdvance[] }) {
  if (paid.length === 0) return null;
  return (
    <Box data-testid="paid-in-advance" sx={{ mt: 1 }}>
      <Typography variant="body2" color="textSecondary">
        {paidInAdvanceTitle}
      </Typography>
      {paid.map((entry) => (
        <AmountRow key={entry.id} label={paidInAdvanceLabel(entry)} value={formatRupiah(entry.amount)} />
      ))}
    </Box>
  );
}

function CashCard({ figures }: { figures: DailyFigures }) {
  const { expensesCount, expensesTotal, cashShort, openShifts } = figures;
  return (
    <ReportCard title="Kas & pengeluaran">
      {cashMoved(figures).map(({ label, amount }) => (
        <AmountRow key={label} label={label} value={minusKept(formatRupiah(amount))} />
      ))}
      <AmountRow label={`Pengeluaran (${expensesCount} catatan)`} value={formatRupiah(expensesTotal)} />
      <AmountRow
        label={cashDiffLabel(figures)}
        value={capitalized(dayCashDiffText(figures, formatRupiah))}
        color={cashShort > 0 ? 'error.main' : undefined}
      />
      {openShifts !== 0 && <OpenShifts count={openShifts} />}
    </ReportCard>
  );
}

/** Leads the owner to the count of the oldest one. */
function OpenShifts({ count }: { count: number }) {
  const isOwner = useSession().systemRole === 'OWNER';
  const { openOwnerShiftClose } = useDrawerCounts();
  const closeOldest = useAction(async () => {
    const [oldest] = (await call.cash.loadCashModeScreen()).openShifts;
    if (oldest) await openOwnerShiftClose(oldest);
  });
  const text = `${count} shift belum ditutup`;
  return isOwner ? (
    <Button color="error" disabled={closeOldest.busy} sx={{ ml: -1 }} onClick={() => closeOldest.run()}>
      {text}
    </Button>
  ) : (
    <Typography color="error" sx={{ mt: 1, fontWeight: 600 }}>
      {text}
    </Typography>
  );
}

/** A line may end after a hyphen, but not after a minus. */
const minusKept = (amount: string): string => amount.replace('-', '−');

const ShiftsCard = ({ title: name, shifts }: { title: string; shifts: readonly ShiftReportRow[] }) => (
  <ReportCard title={`${name} (${shifts.length})`} empty={shifts.length === 0 && `Tidak ada ${name.toLowerCase()}`}>
    {shifts.map((shift) => (
      <Fragment key={shift.id}>
        <AmountRow label={shiftNames(shift).join(' · ')} value={shiftText(shift)} />
        {shift.note && (
          <Typography variant="body2" color="textSecondary" sx={{ mb: 1, whiteSpace: 'pre-line' }}>
            {shift.note}
          </Typography>
        )}
      </Fragment>
    ))}
  </ReportCard>
);

function shiftText(shift: ShiftReportRow): string {
  if (isStillOpen(shift)) return 'masih buka';
  const { salesTotal, cashDiff } = shift;
  if (!cashDiff) return formatRupiah(salesTotal);
  return `${formatRupiah(salesTotal)} · selisih ${minusKept(formatRupiah(cashDiff))}`;
}

const TopItemsCard = ({ items }: { items: DailyFigures['topItems'] }) => (
  <ReportCard title="Terlaris" empty={items.length === 0 && 'Belum ada penjualan'}>
    {items.map(({ variantId, name, qtyMilli }) => (
      <AmountRow key={variantId} label={name} value={formatQtyMilli(qtyMilli)} />
    ))}
  </ReportCard>
);
