import { useNavigator } from 'kovani_mobile_ui';
import { formatRupiah } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';

/** For the form that has just added somebody to the staff: offers shifts to the owner once they are worth it. */
export function useStaffShiftOffer() {
  const { showDialog } = useNavigator();
  const { showMessage } = useFeedback();
  return useAction(async (newUserId: string) => {
    const offer = await call.cash.staffShiftOffer(newUserId);
    if (!offer) return;
    const wantsShifts = await showDialog<boolean>(
      <ConfirmDialog
        title={offer.title}
        text={offer.text}
        cancelLabel="Tetap tanpa shift"
        confirmLabel="Pakai shift"
        ids={{ text: 'cash-staff-offer', cancel: 'cash-staff-offer-keep', confirm: 'cash-staff-offer-shift' }}
      />,
    );
    if (!wantsShifts) return;
    const change = await call.cash.changeCashMode('SHIFT');
    const suggested = (change.result === 'OK' && change.suggestedOpening) || 0;
    showMessage(
      `Sekarang Dengan shift. Kasir buka shift sebelum menerima uang. Modal awal yang disarankan ${formatRupiah(suggested)}.`,
    );
  });
}
