import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogContentText from '@mui/material/DialogContentText';
import DialogTitle from '@mui/material/DialogTitle';
import { useClose, useNavigator } from 'kovani_mobile_ui';
import { call } from '../../core/screens/call.ts';
import { useAction } from '../../core/screens/use-action.ts';
import type { UserSession } from '../../core/session.ts';
import { ShiftDrawerScreen } from './shift-drawer-screen.tsx';

/** `if (await ensureCanTakeCash())`: false when the user was told what must be done first. */
export function useCashCheck(session: UserSession): () => Promise<boolean> {
  const { showDialog, push } = useNavigator();
  const check = useAction(call.canTakeCash);
  return async () => {
    const mayTake = await check.run();
    if (mayTake === false && (await showDialog<boolean>(<ShiftNeededDialog />))) {
      await push(<ShiftDrawerScreen session={session} />);
    }
    return mayTake === true;
  };
}

function ShiftNeededDialog() {
  const close = useClose<boolean>();
  return (
    <>
      <DialogTitle>Shift belum dibuka</DialogTitle>
      <DialogContent>
        <DialogContentText>Buka shift dulu sebelum menerima pembayaran.</DialogContentText>
      </DialogContent>
      <DialogActions>
        <Button onClick={() => close(false)}>Nanti</Button>
        <Button variant="contained" onClick={() => close(true)}>
          Buka shift
        </Button>
      </DialogActions>
    </>
  );
}
