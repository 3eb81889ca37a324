/*
 * Supplies a function to call before taking cash, which resolves to true when cash may be taken.
 * Otherwise it may offer the way to the screen where a shift is opened.
 */
import { useNavigator } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { ShiftDrawerScreen } from './shift-drawer-screen.tsx';

/** `if (await ensureCanTakeCash())`: false when the user was told what must be done first. */
export function useCashCheck(text = 'Buka shift dulu sebelum menerima pembayaran.'): () => Promise<boolean> {
  const { showDialog, push } = useNavigator();
  const check = useAction(call.cash.canTakeCash);
  return async () => {
    const mayTake = await check.run();
    // A check that yields neither true nor false raises no question about a shift, yet doesn't
    // permit cash either.
    if (mayTake === false && (await showDialog<boolean>(shiftQuestion(text)))) {
      await push(<ShiftDrawerScreen />);
    }
    // Stays false even after the user went to open a shift, so the caller has to ask anew.
    return mayTake === true;
  };
}

const shiftQuestion = (text: string) => (
  <ConfirmDialog title="Shift belum dibuka" text={text} cancelLabel="Nanti" confirmLabel="Buka shift" />
);
