import { useNavigator } from 'kovani_mobile_ui';
import { call } from '../../core/screens/call.ts';
import { ConfirmDialog } from '../../core/screens/confirm-dialog.tsx';
import { useAction } from '../../core/screens/use-action.ts';
import { ShiftDrawerScreen } from './shift-drawer-screen.tsx';

/** `if (await ensureCanTakeCash())`: false when the user was told what must be done first. */
export function useCashCheck(): () => Promise<boolean> {
  const { showDialog, push } = useNavigator();
  const check = useAction(call.cash.canTakeCash);
  return async () => {
    const mayTake = await check.run();
    if (mayTake === false && (await showDialog<boolean>(shiftQuestion))) {
      await push(<ShiftDrawerScreen />);
    }
    return mayTake === true;
  };
}

const shiftQuestion = (
  <ConfirmDialog
    title="Shift belum dibuka"
    text="Buka shift dulu sebelum menerima pembayaran."
    cancelLabel="Nanti"
    confirmLabel="Buka shift"
  />
);
