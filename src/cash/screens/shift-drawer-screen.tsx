/*
 * Picks what to show from the kind of page that was read: the daily drawer's screen, the figures
 * of an open shift, or the form that opens one. Opening a shift goes from the typed amount through
 * a check against colleagues' drawers to the call that stores it. An open shift gets a footer for
 * moving cash and for closing, the latter handled by the shared count dialogs. The figures
 * themselves arrive ready in a summary and are merely arranged here.
 */
import Box from '@mui/material/Box';
import Card from '@mui/material/Card';
import CardContent from '@mui/material/CardContent';
import Divider from '@mui/material/Divider';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { AmountRow, MaxWidthContainer, Screen, useNavigator } from 'kovani_mobile_ui';
import { useEffect } from 'react';
import { formatDayMonthTime } from '../../core/dates.ts';
import { AppError, hasCode } from '../../core/errors.ts';
import { amountFromField, formatRupiah } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import { MoneyField } from '../../screen_pieces/fields.tsx';
import { SaveButton } from '../../screen_pieces/save-button.tsx';
import { useSession } from '../../screen_pieces/session.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { readAgain, useRead } from '../../screen_pieces/use-read.ts';
import { expectedCashInDrawer, type ShiftSummary } from '../drawer-figures.ts';
import type { ColleaguesCash, ShiftPage } from '../drawer-screens.ts';
import { paymentMethodLabel } from '../payment-methods.ts';
import { CashModeButton } from './cash-mode-screen.tsx';
import { DailyDrawerScreen } from './daily-drawer-screen.tsx';
import { DrawerActions } from './drawer-actions.tsx';
import { useDrawerCounts } from './use-drawer-counts.tsx';

/** The drawer that the user answers for: an own shift, or the outlet's daily drawer where there are none. */
export function ShiftDrawerScreen() {
  const isOwner = useSession().systemRole === 'OWNER';
  const page = useRead(call.cash.loadShiftScreen);
  // Hooks must run in the same order on each render, so this one stands above the early returns
  // although just the open shift uses it.
  const { openOwnShiftClose } = useDrawerCounts();
  // The title too depends on what is read.
  if (!page) return <Screen title="" />;
  // The daily drawer has a whole screen of its own, with its own title, so it replaces this one
  // instead of filling it.
  if (page.kind === 'DAILY_DRAWER') return <DailyDrawerScreen />;
  // What remains after the two returns is OPEN_SHIFT or NO_OPEN_SHIFT. Keeping the test in a const
  // lets TypeScript narrow page wherever isOpen is checked, which is what makes page.shift and
  // page.summary accessible below.
  const isOpen = page.kind === 'OPEN_SHIFT';
  return (
    <Screen
      title={isOpen ? `Shift ${page.shift.number}` : 'Shift & kas'}
      actions={isOwner && <CashModeButton />}
      footer={isOpen && <DrawerActions countLabel="Tutup shift" onCount={openOwnShiftClose} />}
    >
      <MaxWidthContainer>
        {isOpen ? (
          <ShiftFigures openedAt={page.shift.opened_at} summary={page.summary} />
        ) : (
          <OpenShiftForm page={page} />
        )}
      </MaxWidthContainer>
    </Screen>
  );
}

function OpenShiftForm({ page }: { page: ShiftPage & { kind: 'NO_OPEN_SHIFT' } }) {
  // The suggestion is null when there is none, and the test is against null, so a suggested 0 is
  // still shown. It appears as a hint and is never filled in: the field starts empty and the
  // button stays disabled until an amount is typed.
  const { suggestedOpeningCash: suggestion, countAdvice, colleagues = [] } = page;
  const { showDialog } = useNavigator();
  // Nobody is asked about a colleague who has just closed theirs on another phone.
  useEffect(() => void call.sync.syncNow(), []);
  // Runs on submit. Throwing makes the submit fail, while returning normally counts as an opened
  // shift, so each way out below has to choose between the two.
  const open = async ({ openingCash }: { openingCash: string }) => {
    // The field holds text; the comparisons below and the call need the number.
    const counted = amountFromField(openingCash);
    // Who takes a drawer over too early counts what the colleague has sold, too. Floats are often alike.
    const isTakenOver = ({ cash, float }: ColleaguesCash) =>
      cash > float && counted !== float && 4 * Math.abs(counted - cash) <= cash;
    // The count must lie within a quarter of the colleague's cash. With a float of 100,000 and
    // cash of 500,000, a count of 400,000 differs by 100,000, and 4 × 100,000 is at most 500,000,
    // so it matches; 370,000 differs by 130,000 and doesn't. A colleague whose cash hasn't risen
    // above the float is passed over, as is a count equal to that float. The first match is the
    // one asked about.
    const colleague = colleagues.find(isTakenOver);
    // Just an explicit false, the answer "Tidak, uang lain", lets the opening go on. Confirming
    // means waiting for the colleague, and any other result is treated alike, so in doubt no shift
    // is opened.
    if (colleague && (await showDialog<boolean>(takeoverQuestion(colleague.name))) !== false) {
      // Thrown before openShift is called, so nothing has been stored at this point and the form
      // doesn't report the shift as opened.
      throw new AppError('CANCELLED', 'Dibatalkan');
    }
    // The shift being open already is the result the user wanted, so that one error ends as a
    // success after a new read. Any other error is passed on to the form.
    try {
      await call.cash.openShift(counted);
    } catch (error) {
      // A second tap came before the screen could show the shift, which it does now.
      if (!hasCode(error, 'SHIFT_ALREADY_OPEN')) throw error;
      await readAgain();
    }
  };
  const form = useForm({ openingCash: '' }, open, { savedText: 'Shift dibuka' });
  return (
    <Stack ref={form.ref} sx={{ gap: 2 }}>
      <Typography>Shift Anda belum dibuka. Buka shift sebelum menerima uang tunai (DP atau pembayaran).</Typography>
      <MoneyField
        label="Modal awal di laci"
        {...form.field(
          'openingCash',
          suggestion === null
            ? 'Uang kembalian yang ada di laci saat mulai'
            : `Disarankan ${formatRupiah(suggestion)} (sisa laci harian terakhir)`,
        )}
      />
      {countAdvice && <Typography sx={{ fontWeight: 600, whiteSpace: 'pre-line' }}>{countAdvice}</Typography>}
      <SaveButton size="large" busy={form.busy} disabled={form.values.openingCash === ''} onClick={() => form.submit()}>
        Buka shift
      </SaveButton>
    </Stack>
  );
}

/**
 * The confirming button is the one that stops the opening, the reverse of what a confirm dialog
 * usually does. Whoever changes the labels must keep the check in the submit handler in step.
 */
const takeoverQuestion = (name: string) => (
  <ConfirmDialog
    title={`Termasuk uang ${name}?`}
    text={`${name} tutup shift dulu, baru Anda buka dengan semua uang di laci.`}
    cancelLabel="Tidak, uang lain"
    confirmLabel="Ya, tunggu dulu"
  />
);

function ShiftFigures({ openedAt, summary }: { openedAt: string; summary: ShiftSummary }) {
  // The first card accounts for cash in the drawer, the second for the shift's sales by all ways
  // to pay, so their totals needn't agree. Outgoing amounts are held as positive numbers in the
  // summary and negated for display: a cashOut of 50,000 is formatted from -50,000. Rows for less
  // common events are left out when they are zero, while opening cash, sales, cash in and cash out
  // stay even then.
  const { receivablePayments, cashRefunds, completedDue, voidedCount, refundCount, refundedDebt } = summary;
  return (
    <Stack sx={{ gap: 2 }}>
      <Card>
        <CardContent>
          <AmountRow label="Dibuka" value={formatDayMonthTime(openedAt)} />
          <Divider sx={{ my: 1 }} />
          <AmountRow label="Modal awal" value={formatRupiah(summary.openingCash)} />
          <AmountRow label="Penjualan tunai" value={formatRupiah(summary.cashSales)} />
          <AmountRow label="Kas masuk (termasuk DP tunai)" value={formatRupiah(summary.cashIn)} />
          <AmountRow label="Kas keluar" value={formatRupiah(-summary.cashOut)} />
          {receivablePayments !== 0 && <AmountRow label="Pelunasan piutang" value={formatRupiah(receivablePayments)} />}
          {cashRefunds !== 0 && <AmountRow label="Retur dibayar tunai" value={formatRupiah(-cashRefunds)} />}
          <AmountRow strong label="Uang di laci seharusnya" value={formatRupiah(expectedCashInDrawer(summary))} />
        </CardContent>
      </Card>
      <Card>
        <CardContent>
          <AmountRow label={`Transaksi (${summary.completedCount})`} value={formatRupiah(summary.completedTotal)} />
          <Box sx={{ pl: 2 }}>
            {summary.paymentsByMethod.map(({ method, amount }) => (
              <AmountRow key={method} label={paymentMethodLabel(method)} value={formatRupiah(amount)} />
            ))}
          </Box>
          {completedDue > 0 && <AmountRow label="Belum dibayar (piutang)" value={formatRupiah(completedDue)} />}
          {voidedCount > 0 && (
            <AmountRow label={`Dibatalkan (${voidedCount})`} value={formatRupiah(summary.voidedTotal)} />
          )}
          {refundCount > 0 && <AmountRow label={`Retur (${refundCount})`} value={formatRupiah(-summary.refundTotal)} />}
          <Box sx={{ pl: 2 }}>
            {summary.refundsByMethod.map(({ method, total }) => (
              <AmountRow key={method} label={paymentMethodLabel(method)} value={formatRupiah(-total)} />
            ))}
            {refundedDebt !== 0 && <AmountRow label="Mengurangi piutang" value={formatRupiah(-refundedDebt)} />}
          </Box>
        </CardContent>
      </Card>
    </Stack>
  );
}
