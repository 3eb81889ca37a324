import Alert from '@mui/material/Alert';
import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import CardActionArea from '@mui/material/CardActionArea';
import CardActions from '@mui/material/CardActions';
import CardContent from '@mui/material/CardContent';
import Typography from '@mui/material/Typography';
import { useNavigator } from 'kovani_mobile_ui';
import { formatRupiah } from '../../core/formats.ts';
import { call } from '../../core/screens/call.ts';
import { useMay } from '../../core/screens/session.tsx';
import { useAction } from '../../core/screens/use-action.ts';
import { useRead } from '../../core/screens/use-read.ts';
import { drawerTodayText } from '../drawer-day-text.ts';
import type { DrawerNotices } from '../drawer-notices.ts';
import type { DrawerToday } from '../drawer-screens.ts';
import { CashMoveDialog } from './cash-move-dialog.tsx';
import { ShiftDrawerScreen } from './shift-drawer-screen.tsx';
import { useDrawerCounts } from './use-drawer-counts.tsx';

interface DrawerCardsProps {
  notices: DrawerNotices;
}

/** Keeps the drawer in view on the home screen. */
export function DrawerCards({ notices }: DrawerCardsProps) {
  const { modeChange, isCountDue, usesDailyDrawer } = notices;
  return (
    <>
      {modeChange && <ModeChangeNotice text={modeChange} />}
      {(isCountDue || usesDailyDrawer) && <DailyDrawerCards notices={notices} />}
    </>
  );
}

function ModeChangeNotice({ text }: { text: string }) {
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

function DailyDrawerCards({ notices: { isCountDue, usesDailyDrawer } }: DrawerCardsProps) {
  const drawer = useRead(call.cash.loadDrawerToday);
  const { openDailyDrawerCount } = useDrawerCounts();
  const cash = drawer ? formatRupiah(drawer.cashInDrawer) : '…';
  return (
    <>
      {isCountDue && <CountReminder cash={cash} onCount={openDailyDrawerCount} />}
      {usesDailyDrawer && <DrawerCard drawer={drawer} cash={cash} onCount={openDailyDrawerCount} />}
    </>
  );
}

function CountReminder({ cash, onCount }: { cash: string; onCount: () => void }) {
  const skip = useAction(call.cash.skipCloseStoreReminderToday);
  return (
    <Card elevation={1}>
      <CardContent>
        <Typography>Tutup toko? Hitung uang laci supaya selisih ketahuan. Uang di laci seharusnya {cash}.</Typography>
      </CardContent>
      <CardActions sx={{ justifyContent: 'flex-end' }}>
        <Button disabled={skip.busy} onClick={() => skip.run()}>
          Lewati hari ini
        </Button>
        <Button variant="contained" onClick={onCount}>
          Hitung sekarang
        </Button>
      </CardActions>
    </Card>
  );
}

interface DrawerCardProps {
  drawer: DrawerToday | undefined;
  cash: string;
  onCount: () => void;
}

function DrawerCard({ drawer, cash, onCount }: DrawerCardProps) {
  const { push, showDialog } = useNavigator();
  const mayCount = useMay('shift.manage');
  return (
    <Card elevation={1}>
      <CardActionArea onClick={() => push(<ShiftDrawerScreen />)}>
        <CardContent sx={{ pb: 1 }}>
          <Typography>Uang di laci</Typography>
          <Typography variant="h5" component="p" sx={{ fontWeight: 700 }}>
            {cash}
          </Typography>
          <Typography variant="body2" color="textSecondary" sx={{ minHeight: { xs: '3em', sm: '1.5em' } }}>
            {drawer && (drawer.current ? drawerTodayText(drawer.current) : 'Belum ada uang hari ini.')}
          </Typography>
        </CardContent>
      </CardActionArea>
      {mayCount && (
        <CardActions sx={{ pt: 0 }}>
          <Button onClick={onCount}>Hitung uang laci</Button>
          <Button onClick={() => showDialog(<CashMoveDialog direction="OUT" />)}>Kas keluar</Button>
        </CardActions>
      )}
    </Card>
  );
}
