/*
 * Shows the drawer's state on the home screen as up to two cards, chosen from the notices passed
 * in. The notice of a changed mode stands above the daily drawer card, and both may appear
 * together. The drawer card reads its own figures and leads to the drawer screen, to the count,
 * and either to skipping the reminder or to paying cash out. Users without the right to manage
 * shifts see the amount but get no buttons.
 */
import Alert from '@mui/material/Alert';
import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import CardActionArea from '@mui/material/CardActionArea';
import CardActions from '@mui/material/CardActions';
import Typography from '@mui/material/Typography';
import { AmountRow, useNavigator } from 'kovani_mobile_ui';
import { formatRupiah } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { useMay } from '../../screen_pieces/session.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import { drawerTodayText } from '../drawer-day-text.ts';
import type { DrawerNotices } from '../drawer-notices.ts';
import { CashMoveDialog } from './cash-move-dialog.tsx';
import { ShiftDrawerScreen } from './shift-drawer-screen.tsx';
import { useDrawerCounts } from './use-drawer-counts.tsx';

interface DrawerCardsProps {
  notices: DrawerNotices;
}

/** Keeps the drawer in view on the home screen. */
export function DrawerCards({ notices }: DrawerCardsProps) {
  // A due count brings up the drawer card even where usesDailyDrawer is false; with both flags
  // false and no modeChange nothing is rendered.
  const { modeChange, isCountDue, usesDailyDrawer } = notices;
  return (
    <>
      {modeChange && <ModeChangeNotice text={modeChange} />}
      {(isCountDue || usesDailyDrawer) && <DailyDrawerCard isCountDue={isCountDue} />}
    </>
  );
}

function ModeChangeNotice({ text }: { text: string }) {
  // The button stays disabled while the call runs, so a second tap can't send it twice. The card
  // itself holds no hidden state: it goes when the notices no longer carry a text.
  const dismiss = useAction(call.cash.markCashModeChangeSeen);
  return (
    <Alert
      severity="info"
      sx={{ alignItems: 'center', '& .MuiAlert-action': { pt: 0 } }}
      action={
        <Button color="inherit" disabled={dismiss.busy} onClick={() => dismiss.run()}>
          Tutup
        </Button>
      }
    >
      {text}
    </Alert>
  );
}

/** What should be in the drawer, told once: after closing time it asks for a count in the same place. */
function DailyDrawerCard({ isCountDue }: { isCountDue: boolean }) {
  const drawer = useRead(call.cash.loadDrawerToday);
  const { openDailyDrawerCount } = useDrawerCounts();
  const { push, showDialog } = useNavigator();
  // Gates the whole row of actions, cash out included. The bottom padding of the tappable area
  // depends on it too, because without that row the text would sit on the card's edge.
  const mayCount = useMay('shift.manage');
  const skip = useAction(call.cash.skipCloseStoreReminderToday);
  // Stays empty until the drawer is read, while the amount shows "…". A drawer that was read but
  // has no current day gets the sentence about no money yet. The fixed minimum height of the text
  // line keeps the card from jumping when this arrives or when the reminder replaces it.
  const today = drawer && (drawer.current ? drawerTodayText(drawer.current) : 'Belum ada uang hari ini.');
  return (
    <Card>
      <CardActionArea onClick={() => push(<ShiftDrawerScreen />)} sx={{ px: 2, pt: 1, pb: mayCount ? 0 : 1 }}>
        <AmountRow
          label="Uang di laci"
          value={
            <span style={{ fontSize: '1.25rem', fontWeight: 700 }}>
              {drawer ? formatRupiah(drawer.cashInDrawer) : '…'}
            </span>
          }
        />
        <Typography variant="body2" color="textSecondary" sx={{ minHeight: { xs: '3em', sm: '1.5em' } }}>
          {isCountDue ? 'Tutup toko? Hitung uang laci supaya selisih ketahuan.' : today}
        </Typography>
      </CardActionArea>
      {mayCount && (
        <CardActions sx={{ py: 0 }}>
          <Button onClick={openDailyDrawerCount}>Hitung uang laci</Button>
          {isCountDue ? (
            <Button disabled={skip.busy} onClick={() => skip.run()}>
              Lewati hari ini
            </Button>
          ) : (
            <Button onClick={() => showDialog(<CashMoveDialog direction="OUT" />)}>Kas keluar</Button>
          )}
        </CardActions>
      )}
    </Card>
  );
}
