import Print from '@mui/icons-material/PrintOutlined';
import Card from '@mui/material/Card';
import CardContent from '@mui/material/CardContent';
import IconButton from '@mui/material/IconButton';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { AmountRow, MaxWidthContainer, Screen, SectionHeader } from 'kovani_mobile_ui';
import { formatRupiah } from '../../core/formats.ts';
import { usePrintOrShare } from '../../printing/screens/use-print-or-share.ts';
import { call } from '../../screen_pieces/call.ts';
import { RowList } from '../../screen_pieces/list-row.tsx';
import { OneLine } from '../../screen_pieces/one-line.tsx';
import { useMay } from '../../screen_pieces/session.tsx';
import { useRead } from '../../screen_pieces/use-read.ts';
import { formatShortDateTime } from '../business-day.ts';
import { drawerTodayText } from '../drawer-day-text.ts';
import { type DrawerSummary, expectedCashInDrawer } from '../drawer-figures.ts';
import type { NonCashDeposit } from '../non-cash-deposits.ts';
import { paymentMethodLabel } from '../payment-methods.ts';
import { CashDayTile } from './cash-day-tile.tsx';
import { CashModeButton } from './cash-mode-screen.tsx';
import { DrawerActions } from './drawer-actions.tsx';
import { FirstCashCard } from './first-cash-question.tsx';
import { useDrawerCounts } from './use-drawer-counts.tsx';

/** The outlet's drawer where cash is taken without shifts: today, and the days before. */
export function DailyDrawerScreen() {
  const mayCount = useMay('shift.manage');
  const page = useRead(call.cash.loadDailyDrawerScreen);
  const { openDailyDrawerCount } = useDrawerCounts();
  const recap = usePrintOrShare(call.cash.loadShiftRecap);
  const today = page?.current?.shift.id;
  return (
    <Screen
      title="Uang laci"
      actions={
        <>
          {today && (
            <IconButton aria-label="Cetak rekap hari ini" disabled={recap.busy} onClick={() => recap.run(today)}>
              <Print />
            </IconButton>
          )}
          <CashModeButton />
        </>
      }
      footer={mayCount && <DrawerActions countLabel="Hitung uang laci" onCount={openDailyDrawerCount} />}
    >
      {page && (
        <MaxWidthContainer>
          <Stack sx={{ gap: 2 }}>
            {page.firstCashToConfirm !== null && (
              <FirstCashCard expected={page.firstCashToConfirm} hasBegun={page.current !== null} />
            )}
            <Card>
              <CardContent>
                <Typography>Uang di laci</Typography>
                <OneLine text={formatRupiah(page.cashInDrawer)} size={34} />
                <Typography color="textSecondary">
                  {page.current
                    ? drawerTodayText(page.current)
                    : 'Laci hari ini terbuka sendiri saat uang pertama dicatat.'}
                </Typography>
                {page.current?.lastCountAt && (
                  <Typography color="textSecondary">
                    Terakhir dihitung {formatShortDateTime(page.current.lastCountAt)}
                  </Typography>
                )}
              </CardContent>
            </Card>
          </Stack>
          {page.current && <TodayInDetail day={page.current} />}
          <NonCashToday payments={page.current?.summary.paymentsByMethod ?? []} deposits={page.nonCashDeposits} />
          <SectionHeader title="Hari sebelumnya" />
          {page.recent.length === 0 && (
            <Typography color="textSecondary">Belum ada catatan hari sebelumnya.</Typography>
          )}
          <RowList>
            {page.recent.map((day) => (
              <CashDayTile key={day.shift.id} day={day} onClick={() => recap.run(day.shift.id)} />
            ))}
          </RowList>
        </MaxWidthContainer>
      )}
    </Screen>
  );
}

/** What counts found or missed stands apart from what the books say should be there. */
function TodayInDetail({ day: { summary, countDiffIn, countDiffOut, lastCountAt } }: { day: DrawerSummary }) {
  const difference = countDiffIn - countDiffOut;
  const expected = expectedCashInDrawer(summary);
  return (
    <>
      <SectionHeader title="Rincian hari ini" />
      <Card sx={{ px: 2, py: 1 }}>
        <AmountRow label="Sisa kemarin" value={formatRupiah(summary.openingCash)} />
        <AmountRow label="Penjualan tunai" value={formatRupiah(summary.cashSales)} />
        <AmountRow label="Kas masuk (termasuk DP tunai)" value={formatRupiah(summary.cashIn - countDiffIn)} />
        <AmountRow label="Kas keluar" value={formatRupiah(countDiffOut - summary.cashOut)} />
        <AmountRow label="Pelunasan piutang" value={formatRupiah(summary.receivablePayments)} />
        <AmountRow label="Retur tunai" value={formatRupiah(-summary.cashRefunds)} />
        <AmountRow strong label="Uang di laci seharusnya" value={formatRupiah(expected - difference)} />
        {lastCountAt && (
          <AmountRow
            label="Selisih hitung"
            value={formatRupiah(difference)}
            color={difference === 0 ? 'success.main' : 'error.main'}
          />
        )}
        <AmountRow strong label="Uang di laci" value={formatRupiah(expected)} />
      </Card>
    </>
  );
}

interface NonCashTodayProps {
  payments: DrawerSummary['summary']['paymentsByMethod'];
  deposits: readonly NonCashDeposit[];
}

function NonCashToday({ payments, deposits }: NonCashTodayProps) {
  const nonCash = payments.filter(({ method }) => method !== 'CASH');
  if (nonCash.length + deposits.length === 0) return null;
  return (
    <>
      <SectionHeader title="Non-tunai hari ini" />
      <Card sx={{ px: 2, py: 1 }}>
        {nonCash.map(({ method, amount }) => (
          <AmountRow key={method} label={paymentMethodLabel(method)} value={formatRupiah(amount)} />
        ))}
        {deposits.map(({ accountId, accountName, amount }) => (
          <AmountRow key={accountId} label={`Uang muka non-tunai · ${accountName}`} value={formatRupiah(amount)} />
        ))}
      </Card>
    </>
  );
}
